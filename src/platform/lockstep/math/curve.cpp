/*
 * Evaluates a cubic curve that passes through its keys with the given slopes.
 */
#include "platform/lockstep/math/curve.h"

#include <algorithm>

#include "platform/core/fields.h"

namespace game::lockstep {

void FPCurveKey::Visit(Fields& fields) {
  fields("time", time);
  fields("value", value);
  fields("inTangent", inTangent);
  fields("outTangent", outTangent);
}

void FPCurve::Visit(Fields& fields) { fields("keys", keys); }

FP FPCurve::Evaluate(FP time) const {
  // The first key after the time, so keys at equal times never make a length of 0.
  const auto next =
      std::upper_bound(keys.begin(), keys.end(), time, [](FP at, const FPCurveKey& key) { return at < key.time; });
  if (next == keys.begin()) return keys.empty() ? FP() : next->value;
  const auto& from = next[-1];
  if (next == keys.end()) return from.value;

  const auto length = next->time - from.time;
  const auto t = (time - from.time) / length;
  const auto rest = 1 - t;
  // Halfway between level keys of 10 and 20, both weights are 0.25 * 2, which gives 15.
  return rest * rest * (from.value * (1 + 2 * t) + from.outTangent * length * t) +
         t * t * (next->value * (3 - 2 * t) - next->inTangent * length * rest);
}

}  // namespace game::lockstep
