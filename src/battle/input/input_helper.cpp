/*
 * Answers questions that the input's parts share, such as which tap modes hold, and gives the HUD
 * and menus short ways to give commands. GameplayCommands finds the running controller on each
 * call and does nothing without one, apart from Surrender, which works through the session runner.
 */
#include "battle/input/input_helper.h"

#include <algorithm>

#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/desktop_input.h"
#include "battle/input/input_controller.h"
#include "battle/views/squad_view.h"
#include "framework/locators/find_service.h"
#include "meta/needs/need_event_sender.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/flow/commands.h"
#include "telemetry/analytics/battle_analytics.h"

namespace game::input {
namespace {

using lockstep::SessionRunner;

// After a lost line the battle goes on from before all that the relay hasn't heard of. Orders can be given again, but a
// player who has given up waits for the end.
class GivingUp final : public Implements<IBattleService> {
  // The subscription lives as long as this service, so each session start while it is registered
  // sends the surrender again.
  Subscription _onStart = SessionRunner::Events()->started.Subscribe(
      [](lockstep::Session& game) { game.SendCommand(simulation::SurrenderCommand()); });
};

}  // namespace

bool InputHelper::IsMouseInput() {
  const auto desktop = FindService<battle::IDesktopInput>();
  return desktop && desktop->IsMouseAvailable();
}

bool InputHelper::HasTapMode(TapModeType mode) {
  constexpr int kMouse = static_cast<int>(TapModeType::Inverted) | static_cast<int>(TapModeType::DoubleTapOnly);
  const int present = IsMouseInput() ? kMouse : static_cast<int>(SettingsController::TapModeType());
  // True if no flag of the mode is missing from those present. With a mouse, Inverted and
  // DoubleTapOnly both pass, whatever the settings say.
  return (static_cast<int>(mode) & ~present) == 0;
}

void InputHelper::InvalidateGroupsSelection(InputComponents& input, std::span<const SquadRef> squads) {
  // The squads must join the group before the additive mode ends, as the mode is what this branch
  // tests.
  if (input.selector.AdditiveSelection && input.groupDispatcher.IsGroupSelected()) {
    input.groupDispatcher.AddToSelectedGroup(squads);
    input.selector.EndAdditiveSelection();
  } else {
    input.groupDispatcher.SelectGroup(GroupDispatcher::kNoGroup);
  }
}

bool InputHelper::IsRetreating(std::span<const SquadRef> squads) {
  // Lost squads count as retreating, and an empty list gives true, so callers for whom that
  // matters must test for it first.
  return std::ranges::all_of(
      squads, [](SquadRef squad) { return !squad || squad->IsRetreating() || squad->IsUndeployingAndRetreating(); });
}

void InputHelper::SendButtonClicked(UIElementId elementId) {
  NeedEventSender::SendNeedEvent(simulation::NeedType::ButtonClicked, NeedParam{.value = static_cast<int>(elementId)});
}

void GameplayCommands::LookAtSquad(SquadRef squad) {
  // The squad must not be null here; with a camera present it is dereferenced unchecked.
  if (const auto camera = camera::HomeCameraController::Instance())
    camera->LookAt(squad->GetTransform()->Position(), false, false);
}

void GameplayCommands::SelectSquad(SquadRef squad, UIElementId elementId) {
  const auto input = InputController::Find();
  if (!input) return;
  // Counts a choice that changes something: neither a squad already selected nor a lost one. The
  // command below runs in each case.
  if (squad && !squad->IsSelected()) ++BattleAnalytics::BattleStats().buttonClicked.selectFromPanel;
  input->ExecuteCommand(SelectSquadInputCommand{.view = squad, .ignoreRetreat = true});
  InputHelper::SendButtonClicked(elementId);
}

void GameplayCommands::SwitchAdditiveSelectionMode(bool active) {
  if (const auto input = InputController::Find())
    input->ExecuteCommand(AdditiveSelectionModeChangeInputCommand{active});
}

// The battle of this device alone may be held, to explain its map for example. An online one has its own pace.
void GameplayCommands::Surrender() {
  using lockstep::DeltaTimeType;
  // Registered before the runner is looked up, so even without a runner now the next session start
  // brings the surrender.
  BattleServices::Register(New<GivingUp>());
  const auto runner = SessionRunner::Default();
  if (!runner) return;
  // The pace is changed before the command is sent. An offline battle in Manual moves to Real;
  // other offline modes and online battles keep theirs.
  if (!runner->Game().IsOnline() && runner->GetDeltaTimeType() == DeltaTimeType::Manual)
    runner->SetDeltaTimeType(DeltaTimeType::Real);
  runner->Game().SendCommand(simulation::SurrenderCommand());
}

}  // namespace game::input
