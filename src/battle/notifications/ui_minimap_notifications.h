// The pings that echo notifications on the minimap.
#pragma once

#include <vector>

#include "battle/notifications/notification.h"
#include "framework/pools/local_pool.h"
#include "platform/animation/animator.h"
#include "platform/ui/graphic.h"

namespace game::notifications {

// Where a place lies on the map: (0, 0) at its lowest x and z, (1, 1) at its highest. It isn't clamped.
Vector2 ToMapFraction(const Bounds& map, const Vector3& position);
// Puts an element at that fraction of its parent, or at the nearest edge.
void PlaceOnMap(RectTransform& element, Vector2 fraction);

// Its animator plays from the start, and ends by calling Remove.
class UIMinimapNotification final : public UIBehaviour, public Implements<IAnimationListener> {
 public:
  void Run(const NotificationData& data, Vector2 anchor, Ref<BaseLocalPool<UIMinimapNotification>> pool);

  void Visit(Fields& fields) override;
  void VisitAnimation(AnimationEvents& events) override;

 private:
  Ref<Animator> _animator;
  std::vector<Ref<Graphic>> _colorate;

  Ref<BaseLocalPool<UIMinimapNotification>> _pool;
};

class UIMinimapNotificationPool final : public BaseLocalPool<UIMinimapNotification> {};

// Its rectangle covers the minimap's picture, and is mirrored with it.
class UIMinimapNotifications final : public Component {
 public:
  void ShowNotification(const Notification& notification) const;  // nothing while the minimap is hidden

  void Visit(Fields& fields) override;

 private:
  Ref<UIMinimapNotificationPool> _pool;
};

}  // namespace game::notifications
