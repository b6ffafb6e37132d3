// The commands that change the selection, the groups or the input's state.
#include "battle/input/input_commands.h"
#include "battle/input/input_components.h"
#include "battle/input/input_helper.h"
#include "battle/input/raise.h"
#include "battle/input/tap_processors.h"
#include "battle/views/building_view.h"
#include "battle/views/squad_view.h"
#include "battle/views/unit_view.h"
#include "framework/scene/scene_extensions.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::input {
namespace {

using battle::OwnerType;

// Both taps on a hostile squad end here. The order itself, with its choice of who obeys, is left
// to the attack command, which gets only the leader as its target.
void AttackLeaderOf(InputComponents& input, const views::SquadView& squad) {
  AttackUnitInputCommand{squad.TryGetSquadLeader()}.Execute(input);
}

}  // namespace

// Clearing the flag first makes one path serve both press and release. Going through
// BeginAdditiveSelection also records that the player has chosen, and a release doesn't take that
// back: a recruit that arrives later is still refused while squads are selected.
void AdditiveSelectionModeChangeInputCommand::Execute(InputComponents& input) const {
  input.selector.AdditiveSelection = false;
  if (active) input.selector.BeginAdditiveSelection();
}

void AwaitRecruitInputCommand::Execute(InputComponents& input) const { input.selector.AwaitRecruit(); }

// The checks run from the cheapest refusal to the real selection, and their order matters: a
// recruit that is no longer wanted must leave before the rally point mode or the deselection below
// can react to it.
void SelectSquadInputCommand::Execute(InputComponents& input) const {
  if (RecruitedUnitSelection && !input.selector.TakesRecruit()) return;
  if (!input.blocker.allowSquadSelectionPredicate.Invoke()) return;
  // In this mode a tapped squad serves as a place, and its position becomes the rally point. With
  // the mouse the call then goes on and selects the squad as well; with other input, or for a
  // recruit, it ends here and the selection stays.
  if (input.stateChanger.CurrentState() == InputState::SettingRallyPoint) {
    // A fresh recruit is the game's choice, not a place that the player points at.
    if (view && !RecruitedUnitSelection) PlaceRallyPointInputCommand{view->GetTransform()->Position()}.Execute(input);
    // With keys the next order is for this squad all the same, and mustn't reach those that were selected before.
    if (!InputHelper::IsMouseInput() || RecruitedUnitSelection) return;
  }
  // Retreat is ignored in this check, whatever the command says. A retreating squad therefore
  // doesn't clear the selection here; Select below refuses it if ignoreRetreat is false, and the
  // old selection stays.
  if (!Selector::CanSelect(view, true)) {
    // The player's next order is for this squad, and mustn't reach those that were selected before.
    if (!RecruitedUnitSelection && !input.selector.AdditiveSelection) DeselectAllInputCommand().Execute(input);
    return;
  }
  // The groups are compared with the selection as it is after this call, so the two lines can't be
  // swapped.
  input.selector.Select(view, input.selector.AdditiveSelection, ignoreRetreat, RecruitedUnitSelection);
  InputHelper::InvalidateGroupsSelection(input, input.selector.SelectedSquads());
}

// The flag is read before EndAdditiveSelection may reset it; the other way round, squads picked by
// touch would replace the selection instead of joining it.
void SelectSquadsInputCommand::Execute(InputComponents& input) const {
  input.selector.SelectUnits(views, input.selector.AdditiveSelection, false);
  input.selector.EndAdditiveSelection();
  input.groupDispatcher.SelectGroup(GroupDispatcher::kNoGroup);
}

void SelectBuildingInputCommand::Execute(InputComponents& input) const { input.selector.Select(view); }

void SelectAllSquadsInputCommand::Execute(InputComponents& input) const {
  input.groupDispatcher.SelectGroup(GroupDispatcher::kNoGroup);
  input.selector.SelectAllUnits();
  input.selector.EndAdditiveSelection();
}

// Additive selection is honoured here, unlike in the command for all squads, which starts afresh.
// It must be ended last, since the selector is given its value.
void SelectAllSquadsOnScreenInputCommand::Execute(InputComponents& input) const {
  input.groupDispatcher.SelectGroup(GroupDispatcher::kNoGroup);
  input.selector.SelectAllOnScreen(input.selector.AdditiveSelection);
  input.selector.EndAdditiveSelection();
}

void DeselectAllInputCommand::Execute(InputComponents& input) const {
  input.groupDispatcher.SelectGroup(GroupDispatcher::kNoGroup);
  input.selector.DeselectAllUnits();
  input.selector.DeselectBuilding();
}

void SelectGroupInputCommand::Execute(InputComponents& input) const { input.groupDispatcher.SelectGroup(groupIdx); }

void AddToGroupInputCommand::Execute(InputComponents& input) const {
  input.groupDispatcher.AddToGroup(groupIdx, units);
}

void ClearGroupInputCommand::Execute(InputComponents& input) const { input.groupDispatcher.ClearGroup(groupIdx); }

// The selector's Deselect also sweeps out other squads that are lost and announces the result, so
// this is useful even when the dead squad wasn't selected.
void PostSquadDeathInputCommand::Execute(InputComponents& input) const {
  input.groupDispatcher.OnDeath(view);
  input.selector.Deselect(view);
}

// A squad that belongs neither to the enemy nor to the player, such as an ally's, gets no reaction
// to a single tap.
void SquadSingleTapInputCommand::Execute(InputComponents& input) const {
  const auto owner = squadView->GetOwnerType();
  if (owner == OwnerType::Enemy) AttackLeaderOf(input, *squadView);
  if (owner == OwnerType::Player) TapProcessors(input).OwnSquadSingleTap(squadView);
}

// The test is for the team, not for the player, so a double tap on an ally's squad goes to the tap
// processors and never becomes an attack.
void SquadDoubleTapInputCommand::Execute(InputComponents& input) const {
  if (!squadView->IsOwnedByTeam()) return AttackLeaderOf(input, *squadView);
  TapProcessors(input).OwnSquadDoubleTap(squadView, squadView->TryGetSquadLeader());
}

void BuildingSingleTapInputCommand::Execute(InputComponents& input) const {
  TapProcessors(input).ProcessSingleTap({view, position}, TagName::Building.Value);
}

void CoverSingleTapInputCommand::Execute(InputComponents& input) const {
  TapProcessors(input).ProcessSingleTap({view, position}, TagName::Cover.Value);
}

void StartSelectingAreaInputCommand::Execute(InputComponents& input) const {
  input.stateChanger.ChangeState(InputState::ChoosingArea);
}

// Switching the mode off leads to Default, not to the state that was there before it.
void SetRallyPointModeInputCommand::Execute(InputComponents& input) const {
  input.stateChanger.ChangeState(active ? InputState::SettingRallyPoint : InputState::Default);
}

// The event is raised without waiting for its handlers, so the click and the window event may go
// out before they finish. The input's state isn't changed here, which lets SelectSquadInputCommand
// go on to select after placing the point.
void PlaceRallyPointInputCommand::Execute(InputComponents& input) const {
  Raise<battle::RallyPointToEvent>(input.dispatcher, [this](auto& event) { event.point = point; });
  InputHelper::SendButtonClicked(UIElementId::RallyPointMode_Set);
  UIService::RaiseNew<RallyPointSet>();
}

}  // namespace game::input
