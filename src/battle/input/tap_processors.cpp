/*
 * Sorts taps by the tag of what was hit, finds the view behind the collider and then either
 * changes the selection or executes a command on the selected squads. Single and double taps have
 * separate handlers, and these differ again between mouse and fingers and by the tap mode. Where a
 * target can't be attacked or selected, several handlers fall back to the ground handlers, which
 * move the squads there. The blocker's predicates are asked along the way, so a tap that falls
 * back must also pass the ground's own predicate.
 */
#include "battle/input/tap_processors.h"

#include <algorithm>
#include <optional>

#include "battle/input/input_commands.h"
#include "battle/input/input_components.h"
#include "battle/input/input_helper.h"
#include "battle/views/building_view.h"
#include "battle/views/construction_visuals.h"
#include "battle/views/cover_view.h"
#include "battle/views/squad_view.h"
#include "battle/views/unit_view.h"
#include "framework/scene/scene_extensions.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"

namespace game::input {
namespace {

using views::BuildingView;
using views::CoverView;
using views::UnitView;

bool IsDoubleTapOnly() { return InputHelper::HasTapMode(TapModeType::DoubleTapOnly); }

// Fails for what is destroyed and for what the fog hides.
bool IsAttackable(const views::GameplayObjectView& view) { return view.IsAlive() && view.IsVisibleOnMap(); }

Ref<BuildingView> BuildingOf(const Tap& tap) {
  if (const auto building = tap.hit->GetComponentInParent<BuildingView>()) return building;
  // On a building site the ray may hit the scaffolding, which isn't part of the building's own
  // view but knows which one it belongs to.
  const auto scaffolding = tap.hit->GetComponentInParent<views::ScaffoldingPoolObject>();
  return scaffolding ? scaffolding->BuildingView : nullptr;
}

// A squad that already sits in some cover, this one or another, doesn't qualify, nor does one
// without the component or without a view.
bool CanEnterCover(SquadRef squad) {
  const auto* const coverable = squad ? squad->Read<simulation::Coverable>() : nullptr;
  return coverable && !coverable->isInCover;
}

struct TappedCover {
  Ref<CoverView> view;
  bool isOccupied = false;
  bool canBeHeld = false;
  bool isHeldByTeam = false;
};

std::optional<TappedCover> CoverOf(const Tap& tap) {
  const auto view = tap.hit->GetComponentInParent<CoverView>();
  const auto* const cover = view ? view->Read<simulation::Cover>() : nullptr;
  if (!cover) return std::nullopt;
  const auto& frame = view->Game()->VerifiedFrame();
  const auto* const holder = view->Read<simulation::PlayerComponent>();
  // Where the view hides enemies, the cover is reported as empty even if a squad sits inside, so a
  // tap treats it as free and doesn't give the enemy away. A cover can be held when it has a
  // player component, and whose team holds it is read from that.
  return TappedCover{
      view, frame.Resolve(cover->squad).Count() > 0 && !view->HidesEnemies(), holder != nullptr,
      holder && simulation::ArePlayersInSameTeam(frame, holder->value, battle::LocalPlayerOf(*view->Game()))};
}

}  // namespace

// A single tap on a capture point means nothing.
void TapProcessors::ProcessSingleTap(const Tap& tap, std::string_view tag) {
  if (tag == TagName::Ground.Value || tag == TagName::Environment.Value) return GroundSingleTap(tap.point);
  if (tag == TagName::Unit.Value) return UnitSingleTap(tap);
  if (tag == TagName::Building.Value) return BuildingSingleTap(tap);
  if (tag == TagName::Cover.Value) return CoverSingleTap(tap);
}

void TapProcessors::ProcessDoubleTap(const Tap& tap, std::string_view tag) {
  if (tag == TagName::Ground.Value || tag == TagName::Environment.Value) return GroundDoubleTap(tap.point);
  if (tag == TagName::Unit.Value) return UnitDoubleTap(tap);
  if (tag == TagName::Building.Value) return BuildingDoubleTap(tap);
  if (tag == TagName::Cover.Value) return CoverDoubleTap(tap);
  if (tag == TagName::CapturePoint.Value) return CapturePointDoubleTap(tap);
}

void TapProcessors::OwnSquadSingleTap(SquadRef squad) {
  if (!_input.blocker.allowSquadSelectionPredicate.Invoke() || !Selector::CanSelect(squad, true)) return;
  _input.selector.Select(squad, _input.selector.AdditiveSelection, true, false);
  InputHelper::InvalidateGroupsSelection(_input, {&squad, 1});
}

void TapProcessors::OwnSquadDoubleTap(SquadRef squad, Ref<UnitView> unit) {
  if (!_input.blocker.allowSquadSelectionPredicate.Invoke()) return;
  // Fingers pass in any case, a mouse only with squads selected. In double-tap-only mode a right
  // click on an own unit thus sends the selected squads to it, and with none selected it selects
  // all squads of that type instead.
  const bool canOrder = !InputHelper::IsMouseInput() || !_input.selector.SelectedSquads().empty();
  if (IsDoubleTapOnly() && canOrder) {
    // A tap on a plate may come without a unit. There is then no place to go to, and nothing
    // happens.
    if (unit) GroundDoubleTap(unit->GetTransform()->Position());
  } else if (squad) {
    _input.groupDispatcher.SelectGroup(GroupDispatcher::kNoGroup);
    _input.selector.SelectAllByType(squad, _input.selector.AdditiveSelection);
    _input.selector.EndAdditiveSelection();
  }
}

void TapProcessors::GroundSingleTap(const Vector3& point) {
  if (!_input.blocker.allowGroundClickingPredicate.Invoke()) return;
  // The building is deselected even when the tap goes on to give no order.
  _input.selector.DeselectBuilding();
  // For a mouse the move order belongs to the right button, and in double-tap-only mode to the
  // double tap.
  if (InputHelper::IsMouseInput() || IsDoubleTapOnly() || _input.selector.SelectedSquads().empty()) return;
  _input.selector.EndAdditiveSelection();
  MoveToInputCommand{.point = point}.Execute(_input);
}

void TapProcessors::GroundDoubleTap(const Vector3& point) {
  if (!_input.blocker.allowGroundClickingPredicate.Invoke()) return;
  _input.selector.DeselectBuilding();
  if (!_input.selector.SelectedSquads().empty()) {
    MoveToInputCommand{.point = point, .doubleClick = true}.Execute(_input);
  } else if (_input.blocker.allowSquadSelectionPredicate.Invoke() && !IsDoubleTapOnly()) {
    _input.selector.SelectAllOnScreen(_input.selector.AdditiveSelection);
    _input.selector.EndAdditiveSelection();
  }
}

// An enemy in the fog counts as the ground under it.
void TapProcessors::UnitSingleTap(const Tap& tap) {
  const auto unit = tap.hit->GetComponentInParent<UnitView>();
  if (!unit) return;
  if (unit->IsOwnedByTeam()) return OwnSquadSingleTap(unit->TryGetSquad());
  if (!_input.blocker.allowSquadSelectionEnemyPredicate.Invoke()) return;
  if (IsAttackable(*unit))
    AttackUnitInputCommand{unit}.Execute(_input);
  else if (!IsDoubleTapOnly())
    GroundSingleTap(tap.point);
}

void TapProcessors::UnitDoubleTap(const Tap& tap) {
  const auto unit = tap.hit->GetComponentInParent<UnitView>();
  if (!unit) return;
  if (unit->IsOwnedByTeam()) return OwnSquadDoubleTap(unit->TryGetSquad(), unit);
  AttackUnitInputCommand{unit}.Execute(_input);
}

void TapProcessors::BuildingSingleTap(const Tap& tap) {
  const auto building = BuildingOf(tap);
  if (!building) return;
  // The attack comes before the check below because it asks a predicate of its own. What passes
  // this line is a building of the team, or an enemy's that is destroyed or in the fog.
  if (!building->IsOwnedByTeam() && IsAttackable(*building)) return AttackBuilding(building, tap.point);
  if (!_input.blocker.allowBuildingSelectionPredicate.Invoke()) return;
  if (building->IsOwnedByTeam())
    _input.selector.Select(building);
  else if (!IsDoubleTapOnly())
    GroundSingleTap(tap.point);
}

void TapProcessors::BuildingDoubleTap(const Tap& tap) {
  const auto building = BuildingOf(tap);
  // Here the selection predicate guards the attack too, unlike in the single tap.
  if (!_input.blocker.allowBuildingSelectionPredicate.Invoke() || !building) return;
  if (building->IsOwnedByTeam() && !IsDoubleTapOnly())
    _input.selector.Select(building);
  else if (!building->IsOwnedByTeam() && IsAttackable(*building))
    AttackBuilding(building, tap.point);
  else
    GroundDoubleTap(tap.point);
}

void TapProcessors::AttackBuilding(Ref<BuildingView> building, const Vector3& point) {
  if (_input.blocker.allowBuildingSelectionEnemyPredicate.Invoke())
    AttackBuildingInputCommand{building, point}.Execute(_input);
}

// The left mouse button only ever selects.
void TapProcessors::CoverSingleTap(const Tap& tap) {
  const auto cover = CoverOf(tap);
  if (!cover || !cover->canBeHeld) return;
  // A finger enters an empty cover, selects one its team occupies and attacks one the enemy
  // occupies. The mouse selects a cover held by the team and otherwise does nothing.
  const bool givesOrders = !InputHelper::IsMouseInput();
  if (givesOrders && !cover->isOccupied)
    InCoverInputCommand{cover->view}.Execute(_input);
  else if (cover->isHeldByTeam)
    _input.selector.Select(*cover->view, false, false);
  else if (givesOrders)
    AttackCoverInputCommand{cover->view, tap.point}.Execute(_input);
}

void TapProcessors::CoverDoubleTap(const Tap& tap) {
  const auto cover = CoverOf(tap);
  if (!cover) return;
  const bool isMouse = InputHelper::IsMouseInput();
  // An enemy hidden by the fog doesn't get here, since CoverOf reports such a cover as empty. The
  // tap then becomes an order to go inside.
  if (cover->isOccupied && cover->canBeHeld && !cover->isHeldByTeam) {
    AttackCoverInputCommand{cover->view, tap.point}.Execute(_input);
  } else if (!cover->isOccupied || isMouse) {
    // The move must be given first, so that the order to enter comes later and prevails for the
    // squads that can follow it.
    if (isMouse) BringThoseWhoStayOutside(*cover->view, tap.point);
    // For a mouse this also covers a cover occupied by the team, which a finger would select
    // instead.
    InCoverInputCommand{cover->view}.Execute(_input);
  } else if (cover->isHeldByTeam && !IsDoubleTapOnly()) {
    _input.selector.Select(*cover->view, false, false);
  }
}

// A mouse moves all whom it sends to a cover. The order to go inside, which follows, passes over those who can't.
void TapProcessors::BringThoseWhoStayOutside(const CoverView& view, const Vector3& point) {
  const auto& squads = _input.selector.SelectedSquads();
  const auto* const cover = view.Read<simulation::Cover>();
  // A full cover is treated as having room while it hides enemies. With a capacity of 2 and one
  // squad inside, 1 >= 2 is false and there is room; with two inside it is full.
  const bool isFull =
      !view.HidesEnemies() && view.Game()->VerifiedFrame().Resolve(cover->squad).Count() >= cover->squadCapacity;
  const auto isInside = [&](SquadRef squad) { return squad && squad->IsInCover(view.Entity()); };
  // No move is needed when the whole selection is already inside, which also holds for an empty
  // one, or when there is room and each squad can enter. If one of three squads sits in another
  // cover, it can't enter, and the move goes to the selection as a whole.
  if (std::ranges::all_of(squads, isInside) || (!isFull && std::ranges::all_of(squads, &CanEnterCover))) return;
  if (_input.blocker.allowGroundClickingPredicate.Invoke())
    MoveToInputCommand{.point = point, .doubleClick = true, .cover = view.Entity()}.Execute(_input);
}

void TapProcessors::CapturePointDoubleTap(const Tap& tap) {
  // Uses the position of the object that was hit, not the tapped spot, so squads head for the same
  // place wherever the tap landed on it.
  if (_input.blocker.allowBuildingSelectionPredicate.Invoke()) GroundDoubleTap(tap.hit->GetTransform()->Position());
}

}  // namespace game::input
