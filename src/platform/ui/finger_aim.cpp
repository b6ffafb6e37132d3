/*
 * Finds how far a touch must be shifted to land on the control it most likely means, judging by
 * the targets of the picture last seen. What lies right under the finger is looked up first, then
 * the targets around it are narrowed down to those that hear the finger. The nearest of them wins,
 * provided that a second look at the shifted point really meets its control. The result is an
 * offset from the finger, and zero leaves the touch where it is.
 */
#include "platform/ui/finger_aim.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/picture.h"
#include "platform/ui/pointer.h"
#include "platform/ui/screen.h"
#include "platform/ui/selectable.h"

namespace game {
namespace {

using Target = UIPicture::Target;

Vector2 MiddleOf(const Target& target) { return (target.min + target.max) * 0.5f; }

bool IsIn(const Target& inner, const Target& outer) {
  return inner.min.x >= outer.min.x && inner.min.y >= outer.min.y && inner.max.x <= outer.max.x &&
         inner.max.y <= outer.max.y;
}

// Its nearest point to the finger that is so far inside.
Vector2 NearestPoint(const Target& target, Vector2 finger, float inside) {
  const auto nearest = [inside](float min, float max, float wanted) {
    // Too narrow a target gives its middle, as the bounds of the clamp would cross: from 10 to 14
    // with 5 inside, that is 12.
    return max - min < 2 * inside ? (min + max) / 2 : std::clamp(wanted, min + inside, max - inside);
  };
  return {nearest(target.min.x, target.max.x, finger.x), nearest(target.min.y, target.max.y, finger.y)};
}

// Along one axis of the screen, whose safe area is given. What stands so close to its edge that no finger fits between
// has the room up to the screen's.
bool Hears(float min, float max, float safeMin, float safeMax, float finger, float reach) {
  const float middle = (min + max) / 2;
  // A control from 100 to 110 with a reach of 20 hears from 85 to 125.
  const float half = std::max((max - min) / 2, reach);
  return (finger >= middle - half || min < safeMin + reach) && (finger <= middle + half || max > safeMax - reach);
}

bool IsOnScreen(Vector2 point) {
  const auto size = Screen::Size();
  return point.x >= 0 && point.y >= 0 && point.x <= size.x && point.y <= size.y;
}

// The nearest object from here upwards that takes clicks, or null.
Ref<GameObject> ControlOf(Ref<GameObject> object) {
  for (auto at = object ? object->GetTransform() : nullptr; at; at = at->Parent())
    if (at->GetComponent<IPointerClickHandler>() || at->GetComponent<Selectable>()) return at->GetGameObject();
  return nullptr;
}

// Something that takes clicks without being a Selectable is never off.
bool IsOff(const GameObject& control) {
  const auto selectable = control.GetComponent<Selectable>();
  return selectable && !selectable->CanInteract();
}

}  // namespace

Vector2 AimOfFinger(Vector2 finger, float fingerWidth) {
  if (!IsOnScreen(finger)) return {};
  const float reach = fingerWidth / 2;
  const auto safe = Screen::SafeArea();
  const auto hit = UIPicture::LastSeenAt(finger);
  const auto hitControl = ControlOf(hit);
  const auto targets = UIPicture::LastSeenAround(finger, 2 * reach);
  // The hit object may be missing from the targets, and its bounds are needed below, so both are
  // checked before it counts as a control.
  const auto ground = std::ranges::find(targets, hit, &Target::object);
  const bool hitsControl = hitControl && ground != targets.end();

  // Over a control, a smaller one must be nearer than this one's middle: with the middle 30 pixels
  // away, one at 12 wins and one at 35 does not. Elsewhere any distance will do.
  float nearest = hitsControl ? Length(MiddleOf(*ground) - finger) : HUGE_VALF;
  Vector2 aim;
  for (const auto& target : targets) {
    const auto control = ControlOf(target.object);
    // Over a control, only those that lie wholly within it and can react compete with it. Over
    // empty ground, one that is off can still be aimed at.
    if (!control || control == hitControl || (hitsControl && (!IsIn(target, *ground) || IsOff(*control)))) continue;
    if (!Hears(target.min.x, target.max.x, safe.Min().x, safe.Max().x, finger.x, reach) ||
        !Hears(target.min.y, target.max.y, safe.Min().y, safe.Max().y, finger.y, reach))
      continue;
    const float distance = Length(NearestPoint(target, finger, 0) - finger);
    if (distance >= nearest) continue;
    const auto point = NearestPoint(target, finger, reach / 4);  // A finger trembles.
    // Something else may cover that point. As the distance is noted only afterwards, a covered
    // control does not shut out one farther away.
    if (ControlOf(UIPicture::LastSeenAt(point)) != control) continue;
    nearest = distance;
    aim = point - finger;
  }
  return aim;
}

}  // namespace game
