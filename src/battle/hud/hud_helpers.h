// Helpers of the HUD's controls.
#pragma once

#include <optional>

#include "battle/input/input_controller.h"
#include "battle/input/standalone_input_controller.h"
#include "battle/widgets/battle_frame.h"
#include "framework/locators/global_services.h"
#include "framework/ui/ui_element_id.h"
#include "meta/server/meta_server.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep_view/session_runner.h"
#include "ui/tooltips/tooltips.h"

namespace game::hud {

using input::InputController;
using input::StandaloneInputController;
using lockstep::ToFloat;
using widgets::LocalBattle;

inline lockstep::EventDispatcher& BattleEvents() { return *lockstep::SessionRunner::Events(); }

// Outside a battle these do nothing.
template <class Command>
void Execute(const Command& command) {
  if (const auto input = InputController::Find()) input->ExecuteCommand(command);
}
void Send(const lockstep::Command& command);
std::vector<input::SquadRef> SelectedSquads();

// The point of the ground that lies under the screen point; nullopt above the horizon or without a camera.
std::optional<Vector3> GroundUnder(Vector2 screenPoint);

// Puts an element of the interface on the screen point that lies one metre above an object of the world.
void PlaceAbove(const SceneObject& element, const SceneObject& object);

// The need event alone; ReportButtonClick also fires the trigger.
void SendButtonNeed(UIElementId id);

// Tells the other two-tap buttons to drop their selection.
void AnnounceSelected(Ref<Component> button);

// Whether a selected two-tap button may be unselected: not while a tutorial keeps it open, nor by a press on itself.
bool MayUnselect(const SceneObject& button);

enum class TooltipCause : std::uint8_t { Hover, Click, Hold };

// Does nothing where the family of tooltips is missing.
template <class Presenter, class Model, class Fill>
void ShowTooltip(TooltipCause cause, const Vector3& position, Fill fill) {
  std::shared_ptr<ITooltipSystem> tooltips;
  const auto model = GlobalServices::TryGet(tooltips) ? tooltips->TryGetModel<Model>() : nullptr;
  if (!model) return;
  fill(*model);
  const bool closesByTouch = cause == TooltipCause::Click;
  const bool withDelay = cause == TooltipCause::Hover;
  tooltips->TryShow<Presenter>(model, MetaServer::Config(), position, closesByTouch, withDelay).Forget();
}

// A point beside the element; the offset is in the interface's units.
Vector3 TooltipPosition(const SceneObject& element, const Vector3& offset);

void HideHoverTooltips();  // there are none on a phone

}  // namespace game::hud
