/*
 * Turns a notification's world position into a ping on the minimap. The position becomes a
 * fraction of the map's bounds, a pooled element is anchored at that fraction, and its animation
 * event later hands it back to the pool it came from.
 */
#include "battle/notifications/ui_minimap_notifications.h"

#include "battle/contracts/map_settings_holder.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "platform/logging/logger.h"
#include "platform/scene/space_math.h"

namespace game::notifications {
namespace {

const LoggerOf<UIMinimapNotification> s_log;

// A map without extent on an axis gives 0 instead of a division by zero. From -50 to 150, a value
// of 100 gives 150 / 200 = 0.75.
float FractionOf(float from, float to, float value) { return from == to ? 0 : (value - from) / (to - from); }
Vector2 Clamped(Vector2 fraction) { return {Clamp01(fraction.x), Clamp01(fraction.y)}; }

}  // namespace

Vector2 ToMapFraction(const Bounds& map, const Vector3& position) {
  return {FractionOf(map.Min().x, map.Max().x, position.x), FractionOf(map.Min().z, map.Max().z, position.z)};
}

void PlaceOnMap(RectTransform& element, Vector2 fraction) {
  const auto anchor = Clamped(fraction);
  // Equal lower and upper anchors pin the element to a point, so it follows when the parent is
  // resized. Unchanged values aren't written again.
  if (element.AnchorMin() != anchor || element.AnchorMax() != anchor) element.SetAnchors(anchor, anchor);
  if (element.AnchoredPosition() != Vector2()) element.SetAnchoredPosition({});
}

void UIMinimapNotification::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_colorate", _colorate);
}

void UIMinimapNotification::VisitAnimation(AnimationEvents& events) {
  // Relies on Run having stored the pool before the animation gets this far.
  events("Remove", [this] { _pool->Release(this); });
}

void UIMinimapNotification::Run(const NotificationData& data, Vector2 anchor,
                                Ref<BaseLocalPool<UIMinimapNotification>> pool) {
  _pool = pool;
  PlaceOnMap(*GetRect(), anchor);
  for (const auto& graphic : _colorate) graphic->SetColor(data.minimapColor);
  // At speed 0 the animation would never reach Remove and the ping would stay out of its pool, so
  // a scale of zero or less plays at normal speed.
  _animator->SetSpeed(data.minimapAnimationTimeScale > 0 ? data.minimapAnimationTimeScale : 1);
}

void UIMinimapNotifications::Visit(Fields& fields) { fields("_pool", _pool); }

void UIMinimapNotifications::ShowNotification(const Notification& notification) const {
  const auto map = FindService<battle::IMapSettingsHolder>();
  if (!map || !notification.position || !IsActiveAndEnabled()) return;
  const auto anchor = ToMapFraction(map->GetBounds(), *notification.position);
  // Clamping changes only a fraction outside 0 to 1: (1.2, 0.5) becomes (1, 0.5), differs, and is
  // logged and dropped rather than shown at the edge.
  if (anchor != Clamped(anchor))
    return s_log.Warning("Minimap ping out of bounds: {0}", Format("({0}, {1})", anchor.x, anchor.y));
  _pool->GetOrCreate(GetTransform())->Run(notification.data, anchor, _pool);
}

}  // namespace game::notifications
