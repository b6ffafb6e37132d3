/*
 * Gives a value for a time in two ways: along a curve of keys, or along a fixed easing from 0 to
 * 1. A curve joins the two keys around the time by a cubic. Each kind of easing has one formula,
 * its slow beginning, which Evaluate mirrors and halves for the other forms.
 */
#include "platform/animation/curve.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "platform/core/fields.h"

namespace game {
namespace {

constexpr auto kPi = std::numbers::pi_v<float>;

// Four parabolas of the same steepness, each lifted to end at 1: the second is lowest, 0.75, at
// 1.5 / 2.75.
float OutBounce(float t) {
  constexpr float kHeight = 7.5625f;
  constexpr float kTime = 2.75f;
  for (const auto& [end, middle, low] : {std::array{1 / kTime, 0.0f, 0.0f}, std::array{2 / kTime, 1.5f / kTime, 0.75f},
                                         std::array{2.5f / kTime, 2.25f / kTime, 0.9375f}})
    if (t < end) return kHeight * (t - middle) * (t - middle) + low;
  return kHeight * (t - 2.625f / kTime) * (t - 2.625f / kTime) + 0.984375f;
}

// The form that begins slowly, in the order of the enumeration.
float EaseIn(int kind, float t) {
  constexpr float kOvershoot = 1.70158f;
  switch (kind) {
    case 0: return 1 - std::cos(t * kPi / 2);
    case 1: return t * t;
    case 2: return t * t * t;
    case 3: return t * t * t * t;
    case 4: return t * t * t * t * t;
    case 5: return t <= 0 ? 0 : std::exp2(10 * (t - 1));
    case 6: return 1 - std::sqrt(1 - t * t);
    case 7: return t <= 0 || t >= 1 ? t : -std::exp2(10 * (t - 1)) * std::sin((t - 1.075f) * 2 * kPi / 0.3f);
    case 8: return t * t * ((kOvershoot + 1) * t - kOvershoot);
    default: return 1 - OutBounce(1 - t);
  }
}

}  // namespace

void AnimationCurve::Key::Visit(Fields& fields) {
  fields("time", time);
  fields("value", value);
  fields("inTangent", inTangent);
  fields("outTangent", outTangent);
}

void AnimationCurve::Visit(Fields& fields) { fields("keys", _keys, "0"); }

float AnimationCurve::Evaluate(float time) const {
  if (_keys.empty()) return 0;
  // The keys must be in the order of their times. Taking the first key later than the time keeps
  // length above 0, even where two keys share a time.
  const auto to = std::ranges::upper_bound(_keys, time, {}, &Key::time);
  if (to == _keys.begin()) return to->value;
  const auto& from = *(to - 1);
  if (to == _keys.end()) return from.value;
  const auto length = to->time - from.time;
  const auto t = (time - from.time) / length;
  // With level tangents, keys of 0 at 0 and 10 at 2 give 1.5625 at time 0.5: t is 0.25, smooth
  // 0.15625.
  const auto smooth = t * t * (3 - 2 * t);
  return from.value + (to->value - from.value) * smooth + from.outTangent * length * t * (1 - t) * (1 - t) -
         to->inTangent * length * t * t * (1 - t);
}

float Evaluate(Ease ease, float part) {
  part = std::clamp(part, 0.0f, 1.0f);
  if (ease == Ease::Linear) return part;
  // OutBack is 26, so index 25 gives kind 8 and form 1. The enumeration must keep its groups of
  // three in the order of EaseIn.
  const auto index = static_cast<int>(ease) - 1;
  const auto kind = index / 3;
  switch (index % 3) {
    case 0: return EaseIn(kind, part);
    case 1: return 1 - EaseIn(kind, 1 - part);
    default: return part < 0.5f ? EaseIn(kind, part * 2) / 2 : 1 - EaseIn(kind, 2 - part * 2) / 2;
  }
}

}  // namespace game
