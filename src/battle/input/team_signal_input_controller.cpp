/*
 * Takes a team signal from a key press to its place on the map. The constructor binds the actions
 * once; after that a signal key starts or confirms a drag, pointer moves are passed on, and
 * Confirm or Cancel ends it. The drag's state is kept by the targeting service, which is looked up
 * for each event and may be absent. Confirm, Cancel and MousePosition are switched on when a drag
 * starts and off when it ends.
 */
#include "battle/input/team_signal_input_controller.h"

#include <algorithm>

#include "battle/contracts/plate.h"
#include "battle/contracts/team_signals.h"
#include "framework/locators/find_service.h"
#include "platform/input/mouse.h"
#include "platform/ui/picture.h"
#include "ui/input/input_actions.h"

namespace game::input {
namespace {

auto FindDragService() { return FindService<battle::ITeamSignalDragTargetingService>(); }

// A signal may be put down on the map, or on the plate of a squad or building.
bool IsPlaceForSignal(Vector2 screenPoint) {
  const auto objects = UIPicture::ObjectsAt(screenPoint);
  // With several objects under the point, one plate among them is enough.
  return objects.empty() || std::ranges::any_of(objects, &battle::IsPlate);
}

}  // namespace

TeamSignalInputController::TeamSignalInputController(TeamSignalizationActions& actions,
                                                     const StandaloneInputBlocker& blocker)
    : _actions(actions), _handlers(blocker) {
  // GetHotkey gives null for other types, so a type added here needs a case there first.
  for (const auto type : {SignalType::Attack, SignalType::NeedHelp, SignalType::Attention})
    _handlers.OnPerformed(*GetHotkey(type), [this, type] { OnSignalKey(type); });
  _handlers.OnReleased(actions.Confirm, [this] { FinishDrag(true); });
  // While the secondary button is held the drag goes on, and its release drops the signal through
  // the handler below.
  _handlers.OnPerformed(actions.Cancel, [this] {
    if (!Mouse::IsPressed(PointerButton::Secondary)) FinishDrag(false);  // by a key, which counts when it goes down
  });
  _handlers.OnReleased(actions.Cancel, [this] { FinishDrag(false); });
  _pointerHandlers.OnPerformed(actions.MousePosition, [] {
    if (const auto service = FindDragService()) service->ProcessDrag(Mouse::Position());
  });
}

InputAction* TeamSignalInputController::GetHotkey(SignalType signalType) const {
  switch (signalType) {
    case SignalType::Attack: return &_actions.Attack;
    case SignalType::NeedHelp: return &_actions.NeedHelp;
    case SignalType::Attention: return &_actions.Attention;
    default: return nullptr;
  }
}

void TeamSignalInputController::StartDrag(SignalType signalType) {
  const auto service = FindDragService();
  if (!service) return;
  service->StartDrag(signalType, Mouse::Position());
  SetCarrying(true);
}

void TeamSignalInputController::EnableCancelAction() { _actions.Cancel.Enable(); }
void TeamSignalInputController::DisableCancelAction() { _actions.Cancel.Disable(); }

void TeamSignalInputController::FinishClick() {
  if (_actions.Confirm.IsPressed()) FinishDrag(true);
}

void TeamSignalInputController::OnSignalKey(SignalType signalType) {
  const auto service = FindDragService();
  // During a drag, the key of another signal does nothing: the carried one must be put down or
  // dropped first.
  if (!service || !service->IsDragging())
    StartDrag(signalType);
  else if (service->CurrentSignalType() == signalType)
    FinishDrag(true);
}

void TeamSignalInputController::FinishDrag(bool isConfirmed) {
  const auto service = FindDragService();
  if (!service) return;
  // Confirming over a part of the interface that is no plate cancels the drag.
  if (isConfirmed && IsPlaceForSignal(Mouse::Position()))
    service->EndDrag();
  else
    service->CancelDrag();
  SetCarrying(false);
}

void TeamSignalInputController::SetCarrying(bool isCarrying) {
  for (auto* const action : {&_actions.Confirm, &_actions.Cancel, &_actions.MousePosition})
    action->SetEnabled(isCarrying);
}

}  // namespace game::input
