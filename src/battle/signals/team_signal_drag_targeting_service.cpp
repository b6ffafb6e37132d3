/*
 * Carries one signal at a time to the map. StartDrag borrows a marker from the visualizer and
 * claims the current action; ProcessDrag moves the marker and the name and lights up the plate the
 * signal would stick to; EndDrag sends it unless it is dropped on the cancel area. Sent or
 * cancelled, a drag ends in CancelDrag, which gives all of this back. MoveTo stores the pointer
 * and ground positions that the others read, so it has to come first.
 */
#include "battle/signals/team_signal_drag_targeting_service.h"

#include "battle/camera/home_camera_controller.h"
#include "battle/camera/plane_targeting_util.h"
#include "battle/contracts/current_action.h"
#include "battle/contracts/desktop_input.h"
#include "battle/signals/drag_companions.h"
#include "battle/signals/team_communications_antispam_service.h"
#include "battle/signals/team_signal_visualizer.h"
#include "battle/views/game_appearance.h"
#include "battle/views/gameplay_object_view.h"
#include "framework/locators/find_service.h"
#include "platform/localisation/localisation.h"

namespace game::signals {

TeamSignalDragTargetingService::TeamSignalDragTargetingService(
    std::shared_ptr<battle::ITeamSignalizationService> signals,
    std::shared_ptr<TeamCommunicationsAntispamService> antispam, Ref<TeamSignalVisualizer> visualizer,
    Ref<battle::TeamSignalizationConfig> config)
    : _signals(std::move(signals)), _antispam(std::move(antispam)), _visualizer(visualizer), _config(config) {}

void TeamSignalDragTargetingService::StartDrag(SignalType signalType, Vector2 pointerPosition) {
  // An earlier drag that is still running gives its marker back first.
  CancelDrag();
  // These checks come before anything is borrowed or shown, so a refusal leaves nothing to undo.
  if (_antispam->IsProtecting() || !_visualizer || !MoveTo(pointerPosition)) return;
  _currentSignalView = _visualizer->TryGetSignalViewOfType(signalType);
  if (!_currentSignalView) return;

  _signalType = signalType;
  _currentSignalView->SetColor(views::GameAppearance::NeutralUiColor());
  if (const auto yaw = _visualizer->ViewRotation()) _currentSignalView->SetRotation(*yaw);
  _currentSignalView->SetPosition(_groundPoint);
  if (const auto area = FindService<CancelDragArea>()) area->OnDragStart(pointerPosition);
  if (const auto label = FindService<TeamDraggingSignalName>())
    label->StartDrag(Translate(_config->GetEntry(signalType).NotificationTerm), pointerPosition);
  // The signal handles its keys and the mouse itself, so other handlers mustn't hear them. A finger that drags it
  // leaves the others their taps. An action that begins later cancels the drag.
  battle::CurrentAction action;
  if (FindService<battle::IDesktopInput>()) action.confirm = [] {};
  _action = battle::CurrentActions::Begin(std::move(action));
  // Subscribed after our own action began, so that beginning doesn't cancel the drag. The raw
  // pointer avoids a cycle, as the handler is kept by the event of the very object it points to.
  if (const auto actions = FindService<battle::CurrentActions>())
    _onNextAction = actions->Changed.Subscribe([this, actions = actions.get(), own = actions->Last()] {
      if (actions->Last().lock() != own.lock()) CancelDrag();
    });
  OnDragStarted.Raise();
}

void TeamSignalDragTargetingService::ProcessDrag(Vector2 pointerPosition) {
  // Off the ground the marker, the area and the name all keep their last state.
  if (!IsDragging() || !MoveTo(pointerPosition)) return;
  _currentSignalView->SetPosition(_groundPoint);
  if (const auto area = FindService<CancelDragArea>()) area->OnDrag(pointerPosition);
  // Without a HUD there is nothing to highlight, but EndDrag can still stick to a target by its
  // place on the ground.
  if (const auto hud = battle::IBattleHud::Find()) {
    const auto target = FindTarget();
    Highlight(target ? hud->GetHighlighter(*target->view) : nullptr);
  }
  if (const auto label = FindService<TeamDraggingSignalName>()) label->ProcessDrag(pointerPosition);
}

void TeamSignalDragTargetingService::EndDrag() {
  if (!IsDragging()) return;
  // Judged by the last pointer position that lay over the ground, since MoveTo stores no other.
  if (const auto area = FindService<CancelDragArea>(); !area || !area->IsInArea(_pointerPosition)) {
    // Searched anew, as the target may have moved or gone since the last ProcessDrag. The signal
    // takes the target's own position, not the pointer's.
    if (const auto target = FindTarget())
      _signals->SendSignal(_signalType, target->position, target->view->Entity());
    else
      _signals->SendSignal(_signalType, _groundPoint, {});
  }
  CancelDrag();
}

void TeamSignalDragTargetingService::CancelDrag() {
  if (!IsDragging()) return;
  // The visualizer's object may be gone before the drag ends.
  if (_visualizer) _visualizer->ReturnSignalView(_currentSignalView);
  if (const auto area = FindService<CancelDragArea>()) area->OnDragEnd();
  if (const auto label = FindService<TeamDraggingSignalName>()) label->EndDrag();
  Highlight(nullptr);
  _signalType = SignalType::None;
  // Ends before the action does, so a change raised by ending our own doesn't call back into this
  // method.
  _onNextAction.End();
  _action.End();
  OnDragEnded.Raise();
}

// False, and nothing moves, when the pointer isn't over the ground.
bool TeamSignalDragTargetingService::MoveTo(Vector2 pointerPosition) {
  const auto controller = camera::HomeCameraController::Instance();
  const auto point =
      controller ? camera::PlaneTargetingUtil::RaycastPlane(pointerPosition, *controller->GetCamera()) : std::nullopt;
  if (!point) return false;
  _pointerPosition = pointerPosition;
  _groundPoint = {point->x, point->z};
  return true;
}

std::optional<SignalTarget> TeamSignalDragTargetingService::FindTarget() const {
  return FindSignalTarget(*_config, _signalType, _pointerPosition, _groundPoint);
}

void TeamSignalDragTargetingService::Highlight(Ref<battle::ITargetingHighlighter> highlighter) {
  const auto before = std::exchange(_highlighted, highlighter);
  // ProcessDrag comes here with each move over the ground, so the same plate must not start its
  // fade again.
  if (before == highlighter) return;
  if (before) before->Unhighlight();
  if (highlighter) highlighter->Highlight(_config->GetEntry(_signalType).SignalShieldColor);
}

}  // namespace game::signals
