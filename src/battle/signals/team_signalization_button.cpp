/*
 * A drag from the button hands its pointer positions to the targeting service, which is held
 * weakly from the drag's beginning to its end. A click starts a drag through the desktop's signal
 * keys where there are any, and otherwise sends the signal at once to the ground that the camera
 * looks at. Each frame compares the battle's antispam service with the one that is followed, and a
 * new one gets fresh subscriptions, which switch between the button and the countdown.
 */
#include "battle/signals/team_signalization_button.h"

#include <cmath>

#include "battle/camera/home_camera_controller.h"
#include "battle/camera/plane_targeting_util.h"
#include "battle/contracts/desktop_input.h"
#include "platform/core/format.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/ui/label.h"
#include "simulation/flow/events.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/widgets/button.h"
#include "ui/windows/window_above.h"

namespace game::signals {
namespace {

// Null without a desktop input service, or when that service has no controller. Callers then go on
// without keys.
battle::ITeamSignalInputController* FindSignalKeys() {
  std::shared_ptr<battle::IDesktopInput> desktop;
  return BattleServices::TryGet(desktop) ? desktop->TeamSignalInputController() : nullptr;
}

}  // namespace

void TeamSignalizationButton::OnBeginDrag(PointerEvent& event) {
  std::shared_ptr<battle::ITeamSignalDragTargetingService> service;
  // Without the service the weak reference stays empty, so the rest of this drag does nothing.
  if (!BattleServices::TryGet(service)) return;
  _dragTargetingService = service;
  service->StartDrag(_signalType, event.Position);
  if (auto* const keys = FindSignalKeys()) keys->EnableCancelAction();
}

void TeamSignalizationButton::OnDrag(PointerEvent& event) {
  if (const auto service = _dragTargetingService.lock()) service->ProcessDrag(event.Position);
}

// Over a window that has opened meanwhile the signal is dropped.
void TeamSignalizationButton::OnEndDrag(PointerEvent& event) {
  // The reference is emptied before the drag is ended, and from here on SendSignal no longer
  // ignores a click. One that belongs to the drag has to come earlier.
  const auto service = std::exchange(_dragTargetingService, {}).lock();
  if (!service) return;
  IsOverOtherWindow(event, *this) ? service->CancelDrag() : service->EndDrag();
}

void TeamSignalizationButton::Visit(Fields& fields) {
  fields("_signalType", _signalType);
  fields("_button", _button);
  fields("_inactiveState", _inactiveState);
  fields("_cooldownText", _cooldownText);
  fields("_hotkeyHint", _hotkeyHint);
}

void TeamSignalizationButton::OnWake() { _button->Clicked.Subscribe(this, &TeamSignalizationButton::SendSignal); }

// A battle against bots that takes the place of an online one brings signals of its own.
void TeamSignalizationButton::OnFrame() {
  std::shared_ptr<battle::ITeamCommunicationsAntispamService> antispam;
  // When the followed service is gone, lock gives null, which differs from whatever is found now,
  // so the button moves on to the new one.
  if (!BattleServices::TryGet(antispam) || antispam == _antispam.lock()) return;
  _antispam = antispam;
  _subscriptions.clear();
  // A countdown left from the former service would stay, as its deactivation is no longer heard.
  ShowCooldown(false);
  Follow(*antispam);
  if (auto* const keys = FindSignalKeys(); keys && _hotkeyHint) _hotkeyHint->SetHint(keys->GetHotkey(_signalType));
}

void TeamSignalizationButton::Follow(battle::ITeamCommunicationsAntispamService& antispam) {
  _subscriptions.push_back(antispam.ProtectionActivated.Subscribe([this](float seconds) {
    ShowCooldown(true);
    // The text is set along with the activation, so that no old time shows until the first update.
    UpdateCooldownText(seconds);
  }));
  _subscriptions.push_back(antispam.CooldownUpdated.Subscribe([this](float seconds) { UpdateCooldownText(seconds); }));
  _subscriptions.push_back(antispam.ProtectionDeactivated.Subscribe([this] { ShowCooldown(false); }));
  _subscriptions.push_back(
      lockstep::SessionRunner::Events()->Subscribe<simulation::EventOnGameStateChanged>([this](const auto& event) {
        // _antispam keeps its value, so OnFrame doesn't subscribe to the same service again after
        // the end.
        if (event.gameState == simulation::GameState::Ending) _subscriptions.clear();
      }));
}

// A drag that ends on the button counts as a click too.
void TeamSignalizationButton::SendSignal() {
  if (!_dragTargetingService.expired()) return;
  if (auto* const keys = FindSignalKeys()) return keys->StartDrag(_signalType);
  const auto controller = camera::HomeCameraController::Instance();
  std::shared_ptr<battle::ITeamSignalizationService> signals;
  if (!controller || !BattleServices::TryGet(signals)) return;
  // When the ray misses the plane, nothing is sent. The signal's second coordinate is the world's
  // z, not its height.
  if (const auto point = camera::PlaneTargetingUtil::RaycastPlane(*controller->GetCamera()))
    signals->SendSignal(_signalType, {point->x, point->z}, {});
}

void TeamSignalizationButton::ShowCooldown(bool isCoolingDown) {
  _button->GetGameObject()->SetActive(!isCoolingDown);
  _inactiveState->SetActive(isCoolingDown);
}

void TeamSignalizationButton::UpdateCooldownText(float seconds) {
  // Rounding up keeps 0:00 for the moment when no time is left: 64.2 seconds become 65 and read
  // 1:05, and 0.3 read 0:01.
  const int whole = static_cast<int>(std::ceil(seconds));
  _cooldownText->SetText(Format("{0}:{1:D2}", whole / 60, whole % 60));
}

}  // namespace game::signals
