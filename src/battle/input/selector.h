#pragma once

#include <memory>
#include <span>
#include <vector>

#include "battle/contracts/input_events.h"
#include "platform/lockstep/values.h"

namespace game::battle {
class BattleObjectsContainer;
}
namespace game::views {
class CoverView;
}

namespace game::input {

using SquadRef = Ref<views::SquadView>;

// The player's selection: some squads or one building, never both. Changes are announced on the input's bus. What can
// no longer be selected stays until the next order, additive selection or death of a squad sweeps it out.
class Selector {
 public:
  Selector(battle::InputEventBus& dispatcher, std::shared_ptr<battle::BattleObjectsContainer> objects);

  bool AdditiveSelection = false;  // the next selection joins the present one
  void BeginAdditiveSelection();   // by the player, who thereby chooses others
  void EndAdditiveSelection();     // after such a selection; a key goes on adding for as long as it is held

  const std::vector<SquadRef>& SelectedSquads() const { return _selectedSquads; }  // in the order of their selection
  SquadRef FirstSelectedSquad() const { return _selectedSquads.empty() ? nullptr : _selectedSquads.front(); }
  Ref<views::BuildingView> SelectedBuilding() const;  // null once it is lost
  // The entities for an order: of the selected squads that can still obey.
  std::vector<lockstep::EntityRef> SelectedSquadRefs();

  // A recruit that the player has asked for is selected when it comes, unless he has chosen others since: his next
  // order is for those.
  void AwaitRecruit();
  bool TakesRecruit() const;

  static bool CanSelect(SquadRef squad, bool ignoreRetreat);
  static bool CanSelect(Ref<views::BuildingView> building);

  // An additive selection of a squad that is selected beside others deselects it. A fresh selection is silent.
  void Select(SquadRef squad, bool additive, bool ignoreRetreat, bool freshUnitSelection);
  void Select(Ref<views::BuildingView> building);
  void Select(const views::CoverView& cover, bool additive, bool ignoreRetreat);  // the squads inside
  void SelectUnits(std::span<const SquadRef> squads, bool additive, bool ignoreRetreat);

  // These three leave out squads in cover.
  void SelectAllUnits();
  void SelectAllOnScreen(bool additive);
  void SelectAllByType(SquadRef tapSquad, bool additive);

  void Deselect(SquadRef squad);
  void DeselectAllUnits();
  void DeselectBuilding();

 private:
  bool Contains(SquadRef squad) const;
  void BeginSelection(bool additive);
  template <class Predicate>
  void SelectSquadsOfUnits(Predicate isWanted);
  void InternalSelect(SquadRef squad, bool freshUnitSelection);
  bool InternalDeselectAllUnits();
  void InvalidateSelected();
  void AnnounceSquads();
  void AnnounceBuilding();

  battle::InputEventBus& _dispatcher;
  const std::shared_ptr<battle::BattleObjectsContainer> _objects;
  std::vector<SquadRef> _selectedSquads;
  Ref<views::BuildingView> _selectedBuilding;
  bool _hasChosenSince = false;
};

}  // namespace game::input
