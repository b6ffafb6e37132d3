/*
 * Places, tints and times one marker on the map. While it is linked to an entity, the late frame
 * moves it to that entity's view whenever the view is visible. ShowAsync drops the link however it
 * ends, but raises OnDisplayFinish only when the time has run out. OnFinish does both at once for
 * a caller who doesn't wait.
 */
#include "battle/signals/signal_view.h"

#include "battle/contracts/notification_config.h"
#include "battle/views/gameplay_object_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "framework/locators/global_services.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/object_renderer.h"
#include "ui/effects/animator_behaviours.h"

namespace game::signals {
namespace {

class SignalViewHideStateBehaviour final : public NotificationShowStateBehaviour {
 public:
  using NotificationShowStateBehaviour::NotificationShowStateBehaviour;

  void OnStateUpdate(Animator& animator) override {
    // The test is static, so a single drag holds back the hiding of all markers that use this
    // behaviour.
    if (!battle::ITeamSignalDragTargetingService::IsDragInProgress())
      NotificationShowStateBehaviour::OnStateUpdate(animator);
  }
};

}  // namespace

void SignalView::SetPosition(Vector2 position) { GetTransform()->SetPosition({position.x, 0, position.y}); }
void SignalView::SetRotation(float yaw) { GetTransform()->SetRotation(Quaternion::FromAngles({0, yaw, 0})); }

void SignalView::SetColor(const Color& color) {
  static const PropertyId kTint("_Tint");
  for (const auto renderer : _renderers) renderer->Properties.Set(kTint, color);
}

void SignalView::LinkEntity(lockstep::EntityRef entity) {
  if (!_entityRef) _entityRef = entity;
}

Task<> SignalView::ShowAsync(TimeSpan timeSpan, CancellationToken token) {
  // Runs when the coroutine is left, so a cancelled delay, which skips OnFinish, still ends the
  // link.
  const Subscription unlink([this] { _entityRef = {}; });
  co_await Delay(timeSpan, token);
  OnFinish();
}

void SignalView::OnFinish() {
  _entityRef = {};
  OnDisplayFinish.Raise(this);
}

void SignalView::Visit(Fields& fields) {
  fields("_renderers", _renderers);
  fields("_animator", _animator);
  fields("_hideTime", _hideTime);
}

void SignalView::OnWake() {
  if (!_animator) return;
  // The animator's show time comes from the config, not from the time span given to ShowAsync.
  const float showTime =
      GlobalServices::Get<battle::INotificationConfigProvider>()->Config().NotificationShowTimeSeconds;
  _animator->AddBehaviour("Show", New<SignalViewHideStateBehaviour>("Hide", showTime, _hideTime));
}

void SignalView::OnLateFrame() {
  std::shared_ptr<views::PooledEntityViewUpdater> updater;
  if (!_entityRef || !BattleServices::TryGet(updater)) return;
  // It stays where the enemy was seen last.
  const auto view = updater->GetView<views::GameplayObjectView>(_entityRef);
  // Takes over the view's height too, while SetPosition puts the marker at height 0.
  if (view && view->IsVisibleOnMap()) GetTransform()->SetPosition(view->GetTransform()->Position());
}

}  // namespace game::signals
