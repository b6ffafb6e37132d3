// Commands, by which taps, keys, the HUD and the tutorial ask something of the battle's input. Each is a value that
// holds its parameters:
//
//   input->ExecuteCommand(MoveToInputCommand{.point = target});
//   input->ExecuteCommand(RetreatInputCommand());
//
// A command whose conditions don't hold does nothing, and says nothing.
#pragma once

#include <vector>

#include "battle/input/selector.h"

namespace game::input {

struct InputComponents;

// Selection

struct AdditiveSelectionModeChangeInputCommand {
  bool active = false;
  void Execute(InputComponents& input) const;
};

// While a rally point is being set, this places it on the squad, and selects that only where there is a mouse. The
// player's choice of a squad that can't be selected, such as a lost one, leaves nobody selected.
struct SelectSquadInputCommand {
  SquadRef view;
  bool ignoreRetreat = false;
  bool RecruitedUnitSelection = false;  // the squad doesn't answer
  void Execute(InputComponents& input) const;
};

// The player has recruited a squad, which is going to come.
struct AwaitRecruitInputCommand {
  void Execute(InputComponents& input) const;
};

// Leaves no group selected: to select a group, run SelectGroupInputCommand after it.
struct SelectSquadsInputCommand {
  std::vector<SquadRef> views;
  void Execute(InputComponents& input) const;
};

struct SelectBuildingInputCommand {
  Ref<views::BuildingView> view;
  void Execute(InputComponents& input) const;
};

struct SelectAllSquadsInputCommand {
  void Execute(InputComponents& input) const;
};

struct SelectAllSquadsOnScreenInputCommand {
  void Execute(InputComponents& input) const;
};

struct DeselectAllInputCommand {
  void Execute(InputComponents& input) const;
};

// Groups

// Marks the group as the one that additive selections join. The selection itself stays.
struct SelectGroupInputCommand {
  int groupIdx = 0;
  void Execute(InputComponents& input) const;
};

struct AddToGroupInputCommand {
  int groupIdx = 0;
  std::vector<SquadRef> units;
  void Execute(InputComponents& input) const;
};

struct ClearGroupInputCommand {
  int groupIdx = 0;
  void Execute(InputComponents& input) const;
};

struct PostSquadDeathInputCommand {
  SquadRef view;
  void Execute(InputComponents& input) const;
};

// Taps on the HUD's plates

struct SquadSingleTapInputCommand {
  SquadRef squadView;
  void Execute(InputComponents& input) const;
};

struct SquadDoubleTapInputCommand {
  SquadRef squadView;
  void Execute(InputComponents& input) const;
};

struct BuildingSingleTapInputCommand {
  Ref<views::BuildingView> view;
  Vector3 position;
  void Execute(InputComponents& input) const;
};

struct CoverSingleTapInputCommand {
  Ref<views::GameplayObjectView> view;
  Vector3 position;
  void Execute(InputComponents& input) const;
};

// Input states

struct StartSelectingAreaInputCommand {
  void Execute(InputComponents& input) const;
};

struct SetRallyPointModeInputCommand {
  bool active = false;
  void Execute(InputComponents& input) const;
};

// Announces the point; the HUD's rally controls send it to the simulation and end the mode.
struct PlaceRallyPointInputCommand {
  Vector3 point;
  void Execute(InputComponents& input) const;
};

// Orders to the selected squads. Each sends one command to the simulation, and gives its voice, mark and input event at
// once.

// The player's tap mode decides whether a single or a double click moves with attacking.
struct MoveToInputCommand {
  Vector3 point;
  Vector3 direction;  // in which to look at the end; zero for any
  bool doubleClick = false;
  lockstep::EntityRef cover = {};  // whoever sits in it stays there
  void Execute(InputComponents& input) const;
};

// The cover of a unit that sits in one is attacked in its place.
struct AttackUnitInputCommand {
  Ref<views::UnitView> unit;
  void Execute(InputComponents& input) const;
};

struct AttackBuildingInputCommand {
  Ref<views::BuildingView> building;
  Vector3 point;
  void Execute(InputComponents& input) const;
};

struct AttackCoverInputCommand {
  Ref<views::CoverView> coverView;
  Vector3 point;
  void Execute(InputComponents& input) const;
};

struct AttackOnAreaInputCommand {
  Vector3 point;
  void Execute(InputComponents& input) const;
};

struct InCoverInputCommand {
  Ref<views::GameplayObjectView> coverView;  // a cover, or a vehicle that carries squads
  void Execute(InputComponents& input) const;
};

struct OutOfCoverInputCommand {
  void Execute(InputComponents& input) const;
};

struct RepairUnitInputCommand {
  Ref<views::GameplayObjectView> target;
  void Execute(InputComponents& input) const;
};

struct RetreatInputCommand {
  void Execute(InputComponents& input) const;
};

struct StopSquadsInputCommand {
  void Execute(InputComponents& input) const;
};

struct DisbandSquadsInputCommand {
  void Execute(InputComponents& input) const;
};

struct SwitchDeploymentModeInputCommand {
  bool deployed = false;
  void Execute(InputComponents& input) const;
};

// Economy. The simulation decides whether these are possible.

struct UpgradeEconomyInputCommand {
  void Execute(InputComponents& input) const;
};

struct CancelUpgradeEconomyInputCommand {
  static void CancelTierUpgrade();
  void Execute(InputComponents& /*input*/) const { CancelTierUpgrade(); }
};

struct CancelConstructionInputCommand {
  lockstep::EntityRef entityRef;  // the building
  void Execute(InputComponents& input) const;
};

// Fired as a game trigger after an attack order on a squad that isn't in cover.
struct AttackSquadInputEvent {
  SquadRef Squad;
};

}  // namespace game::input
