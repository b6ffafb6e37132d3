/*
 * Holds the selected squads and the selected building, and tells the input's bus when they change.
 * Selections of squads share one path: BeginSelection clears or sweeps the old ones,
 * InternalSelect adds squads one by one, and AnnounceSquads reports the result once at the end.
 * InternalSelect also drops the building, and selecting a building drops the squads, which keeps
 * the two apart. A separate flag remembers whether the player has chosen anything since he asked
 * for a recruit.
 */
#include "battle/input/selector.h"

#include <algorithm>
#include <ranges>

#include "battle/camera/camera_extensions.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/contracts/desktop_input.h"
#include "battle/input/raise.h"
#include "battle/views/building_view.h"
#include "battle/views/cover_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/squad_view.h"
#include "battle/views/unit_view.h"
#include "framework/locators/find_service.h"
#include "meta/needs/need_event_sender.h"
#include "simulation/covers/cover.h"
#include "simulation/squads/squad_data.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::input {
namespace {

using simulation::NeedType;
using views::BuildingView;
using views::UnitView;

// Stricter than CanSelect alone: retreating squads and those in cover are passed over, so that
// selecting everything doesn't pull them into the next order.
bool IsReadyForOrders(SquadRef squad) { return Selector::CanSelect(squad, false) && !squad->IsInCover(); }

void AnnounceMode(UnitSelectedMode mode) {
  UIService::RaiseNew<UnitSelectedEvent>([=](UnitSelectedEvent& event) { event.Mode = mode; });
}

}  // namespace

Selector::Selector(battle::InputEventBus& dispatcher, std::shared_ptr<battle::BattleObjectsContainer> objects)
    : _dispatcher(dispatcher), _objects(std::move(objects)) {
  AnnounceSquads();
  AnnounceBuilding();
}

// The sweep comes first because the loop dereferences each view, and a lost one may be null.
// Retreating squads pass the sweep and are included.
std::vector<lockstep::EntityRef> Selector::SelectedSquadRefs() {
  InvalidateSelected();
  std::vector<lockstep::EntityRef> entities;
  for (const auto squad : _selectedSquads) entities.push_back(squad->Entity());
  return entities;
}

void Selector::BeginAdditiveSelection() { AdditiveSelection = _hasChosenSince = true; }

// Only desktops have the key.
void Selector::EndAdditiveSelection() {
  if (!FindService<battle::IDesktopInput>()) AdditiveSelection = false;
}

void Selector::AwaitRecruit() { _hasChosenSince = false; }

// After AwaitRecruit the recruit is welcome. If the player then taps another squad, it is refused
// while that selection lasts; once nothing is selected, it is welcome again, as it can't steal an
// order from anyone.
bool Selector::TakesRecruit() const { return !_hasChosenSince || _selectedSquads.empty(); }

// Its view may serve another building by now.
Ref<BuildingView> Selector::SelectedBuilding() const {
  return _selectedBuilding && _selectedBuilding->IsSelected() ? _selectedBuilding : nullptr;
}

bool Selector::CanSelect(SquadRef squad, bool ignoreRetreat) {
  return squad && squad->IsOwnedByPlayer() && squad->IsAlive() && (ignoreRetreat || !squad->IsRetreating()) &&
         !squad->DontDisplayAtTroopsList();
}

bool Selector::CanSelect(Ref<BuildingView> building) {
  return building && building->IsOwnedByTeam() && building->IsAlive();
}

void Selector::Select(SquadRef squad, bool additive, bool ignoreRetreat, bool freshUnitSelection) {
  // A recruit leaves the flag as it is, so several that were asked for can each be selected as
  // they arrive.
  _hasChosenSince |= !freshUnitSelection;
  // With A alone selected, choosing A again changes nothing, even additively. With A, B and C
  // selected, an additive choice of A leaves B and C, while a plain one falls through and leaves A
  // alone.
  if (Contains(squad)) {
    if (_selectedSquads.size() == 1) return;
    if (additive) return Deselect(squad);
  }
  if (!CanSelect(squad, ignoreRetreat)) return;
  BeginSelection(additive);
  InternalSelect(squad, freshUnitSelection);
  AnnounceSquads();
}

void Selector::Select(Ref<BuildingView> building) {
  // The comparison uses SelectedBuilding, not the field: a view that has lost its selected state
  // gives null there, and can be selected again.
  if (building == SelectedBuilding() || !CanSelect(building)) return;
  if (building->TrySelect(false)) _selectedBuilding = building;
  DeselectAllUnits();
  AnnounceBuilding();
  NeedEventSender::SendNeedEvent(NeedType::BuildingSelected, NeedParam{.entityView = building});
  building->SetActiveFireRangeView(true);
}

void Selector::Select(const views::CoverView& cover, bool additive, bool ignoreRetreat) {
  const auto* const component = cover.Read<simulation::Cover>();
  if (!component) return;
  const auto updater = BattleServices::Get<views::PooledEntityViewUpdater>();
  std::vector<SquadRef> squads;
  for (const auto entity : cover.Game()->VerifiedFrame().Resolve(component->squad))
    if (const auto squad = updater->GetView<views::SquadView>(entity)) squads.push_back(squad);
  SelectUnits(squads, additive, ignoreRetreat);
}

void Selector::SelectUnits(std::span<const SquadRef> squads, bool additive, bool ignoreRetreat) {
  _hasChosenSince = true;
  // The same squads in another order, say B, A for A, B, count as no change. A rectangle calls
  // this at every movement, and would otherwise deselect, select and announce the same squads each
  // time.
  if (!additive && std::ranges::is_permutation(squads, _selectedSquads)) return;
  BeginSelection(additive);
  for (const auto squad : squads)
    if (CanSelect(squad, ignoreRetreat)) InternalSelect(squad, false);
  AnnounceSquads();
}

void Selector::SelectAllUnits() {
  BeginSelection(false);
  SelectSquadsOfUnits([](const UnitView&, SquadRef squad) { return IsReadyForOrders(squad); });
  AnnounceMode(UnitSelectedMode::All);
}

void Selector::SelectAllOnScreen(bool additive) {
  BeginSelection(additive);
  SelectSquadsOfUnits([](const UnitView& unit, SquadRef squad) {
    return IsReadyForOrders(squad) &&
           camera::CameraExtensions::IsObjectOnScreen(unit.GetTransform()->Position(), false);
  });
  // Judged by the whole list after the selection: an additive call that finds nothing on screen
  // still reports Screen if earlier squads remain.
  AnnounceMode(_selectedSquads.empty() ? UnitSelectedMode::Nobody : UnitSelectedMode::Screen);
}

// The tapped squad must not be retreating, but others of its type may be, since the predicate
// ignores retreat.
void Selector::SelectAllByType(SquadRef tapSquad, bool additive) {
  if (!CanSelect(tapSquad, false)) return;
  BeginSelection(additive);
  // Not the ally's, which nobody would see selected: the buttons would count them, and go by what they are doing.
  SelectSquadsOfUnits([&](const UnitView& /*unit*/, SquadRef squad) {
    return CanSelect(squad, true) && squad->Conf() == tapSquad->Conf() && !squad->IsInCover();
  });
}

void Selector::Deselect(SquadRef squad) {
  if (squad) squad->TryDeselect();
  std::erase(_selectedSquads, squad);
  InvalidateSelected();
  AnnounceSquads();
}

void Selector::DeselectAllUnits() {
  if (InternalDeselectAllUnits()) AnnounceSquads();
}

void Selector::DeselectBuilding() {
  if (!_selectedBuilding) return;
  // The field is emptied before the view is told, so anything that call sets off already finds no
  // building selected.
  std::exchange(_selectedBuilding, nullptr)->TryDeselect();
  AnnounceBuilding();
}

bool Selector::Contains(SquadRef squad) const { return std::ranges::count(_selectedSquads, squad) > 0; }

void Selector::BeginSelection(bool additive) {
  if (additive)
    InvalidateSelected();
  else
    InternalDeselectAllUnits();
}

// Walks over units, so a squad of four comes up four times; InternalSelect adds it only once. One
// unit that satisfies the predicate is enough for its whole squad.
template <class Predicate>
void Selector::SelectSquadsOfUnits(Predicate isWanted) {
  _hasChosenSince = true;
  const auto units = _objects->UnitViews();  // handlers of the need events may change the list
  for (const auto unit : units | std::views::reverse)
    if (const auto squad = unit ? unit->TryGetSquad() : nullptr; squad && isWanted(*unit, squad))
      InternalSelect(squad, false);
  AnnounceSquads();
}

void Selector::InternalSelect(SquadRef squad, bool freshUnitSelection) {
  // A squad that refuses, or is in the list already, must stop here: going on would store it twice
  // and send its need events again.
  if (!squad->TrySelect(freshUnitSelection) || Contains(squad)) return;
  DeselectBuilding();
  _selectedSquads.push_back(squad);
  NeedEventSender::SendNeedEvent(NeedType::UnitsSelected, NeedParam{.entityView = squad});
  NeedEventSender::SendNeedEvent(NeedType::SquadSelected, NeedParam{.value = static_cast<int>(squad->Conf()->UnitType),
                                                                    .entityRef = squad->Entity(),
                                                                    .playerRef = squad->GetPlayerNumber()});
}

// The list is emptied before the views are told. The result says whether there was anything to
// deselect, which spares DeselectAllUnits an announcement when nothing changed.
bool Selector::InternalDeselectAllUnits() {
  const auto squads = std::exchange(_selectedSquads, {});
  for (const auto squad : squads | std::views::reverse)
    if (squad) squad->TryDeselect();
  return !squads.empty();
}

// Retreating squads stay, as they are still selectable with retreat ignored. Nothing is announced
// from here; that is left to the callers.
void Selector::InvalidateSelected() {
  std::erase_if(_selectedSquads, [](SquadRef squad) {
    if (CanSelect(squad, true)) return false;
    if (squad) squad->TryDeselect();
    return true;
  });
  if (_selectedBuilding && !CanSelect(_selectedBuilding)) std::exchange(_selectedBuilding, nullptr)->TryDeselect();
}

void Selector::AnnounceSquads() {
  Raise<battle::SquadSelectionChangedEvent>(_dispatcher, [this](auto& event) { event.views = _selectedSquads; });
}

void Selector::AnnounceBuilding() {
  Raise<battle::BuildingSelectionChangedEvent>(_dispatcher, [this](auto& event) { event.view = _selectedBuilding; });
}

}  // namespace game::input
