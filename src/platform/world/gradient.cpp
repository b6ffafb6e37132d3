/*
 * Blends colour and alpha separately, each between the two keys around the given time.
 */
#include "platform/world/gradient.h"

#include "platform/core/fields.h"
#include "platform/scene/space_math.h"

namespace game {
namespace {

template <class Key, class Value>
Value Between(const std::vector<Key>& keys, Value Key::* value, float time) {
  const auto to = std::ranges::upper_bound(keys, time, {}, &Key::time);
  if (to == keys.begin()) return *to.*value;
  const auto& from = *(to - 1);
  if (to == keys.end()) return from.*value;
  return Lerp(from.*value, *to.*value, InverseLerp(from.time, to->time, time));
}

}  // namespace

void Gradient::ColorKey::Visit(Fields& fields) {
  fields("time", time);
  fields("color", color);
}

void Gradient::AlphaKey::Visit(Fields& fields) {
  fields("time", time);
  fields("alpha", alpha);
}

Color Gradient::Evaluate(float time) const {
  return WithAlpha(colors.empty() ? Color() : Between(colors, &ColorKey::color, time),
                   alphas.empty() ? 1 : Between(alphas, &AlphaKey::alpha, time));
}

void Gradient::Visit(Fields& fields) {
  fields("colors", colors);
  fields("alphas", alphas);
}

}  // namespace game
