/*
 * Floats a pin above each site where the team may build, and opens one shared construction menu
 * when a pin is tapped. BuildingSpotPins pools the pins and remembers which one opened the menu;
 * each UIBuildingSpot checks its site every late frame and asks MayOffer whether pins may show at
 * all. A tap runs from OnTap to OpenMenu, after which MayOffer holds all pins back until the menu
 * is closed. Distractions such as a camera drag or a new selection lead to CloseMenu.
 */
#include "battle/hud/building_spot_pins.h"

#include "battle/hud/hud_helpers.h"
#include "battle/plates/plate_elements.h"
#include "battle/plates/ui_building_construction_widget.h"
#include "battle/views/building_spot_view.h"
#include "battle/widgets/battle_price_view.h"
#include "framework/scene/view_extensions.h"
#include "services/guidance/game_triggers.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/model/runtime_player.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

using simulation::ConstructionType;

// Both values are bit sets, and one shared bit is enough: a filter of binary 110 accepts 010 and
// refuses 001.
bool Accepts(const simulation::ConstructionPoint& site, ConstructionType type) {
  return (static_cast<int>(site.constructionsFilter) & static_cast<int>(type)) != 0;
}

// Null when the player has no building that fits.
const simulation::BuildingData* BuildingFor(const LocalBattle& battle, const simulation::ConstructionPoint& site) {
  const auto* const data = battle.Setup() ? battle.frame.Find(battle.Setup()->constructionData) : nullptr;
  if (!data) return nullptr;
  const auto* const guard = battle.frame.Find(data->headquartersInfo.hqPillboxRef);
  // The headquarters' pillbox comes before the list, so it wins on a site that accepts
  // fortifications even if a listed building would fit too.
  if (guard && Accepts(site, ConstructionType::HQFortification)) return guard;
  // The first fit wins, so the order of availableBuildings decides what a pin shows and what its
  // tap opens.
  for (const auto reference : data->availableBuildings)
    if (const auto* const building = battle.frame.Find(reference); building && Accepts(site, building->buildingType))
      return building;
  return nullptr;
}

}  // namespace

void UIBuildingSpot::Visit(Fields& fields) {
  fields("_uiObject", _uiObject);
  fields("_button", _button);
  fields("_canvasGroup", _canvasGroup, ".");
  fields("_fadeTime", _fadeTime);
  fields("_face", _face, "");
}

void UIBuildingSpot::OnWake() { _button->Clicked.Subscribe(this, &UIBuildingSpot::OnTap); }

void UIBuildingSpot::Init(Ref<views::BuildingSpotView> view, Ref<BuildingSpotPins> pins) {
  _view = view;
  _pins = pins;
  // A pooled pin may still carry the state of its last site. Starting hidden lets the next late
  // frame decide and fade it in.
  SetOffered(false);
  if (const auto* const site = view->TryGetConstructionPoint())
    _uiObject->UpdateId(Accepts(*site, ConstructionType::Infrastructure)
                            ? UIElementId::BuildingSpot_Watchtower_Construct
                            : UIElementId::BuildingSpot_Pillbox_Construct);
}

void UIBuildingSpot::OnLateFrame() {
  if (!_view) return;
  const bool isOffered =
      _view->TryGetConstructionPoint() && _view->IsOwnedByTeam() && !_view->IsOccupied() && _pins->MayOffer();
  // Only a change may get through: SetOffered sets the alpha to 0 and restarts the fade, so
  // calling it every frame would keep the pin from ever appearing.
  if (isOffered != _isOffered) SetOffered(isOffered);
  if (isOffered) PlaceAbove(*this, *_view);
}

// It fades in, and goes at once.
void UIBuildingSpot::SetOffered(bool isOffered) {
  _isOffered = isOffered;
  _fade.Kill();
  _canvasGroup->SetAlpha(0);
  // Taps count from the start of the fade in, not from its end.
  _canvasGroup->SetInteractable(isOffered);
  _canvasGroup->SetBlocksPointers(isOffered);
  if (!isOffered) return;
  ShowBuilding();
  _fade = FadeTo(_canvasGroup, 1, _fadeTime);
}

void UIBuildingSpot::ShowBuilding() {
  const auto battle = _face ? LocalBattle::Find() : std::nullopt;
  // The site can be dereferenced because OnLateFrame has just found it before offering the pin. A
  // new caller of SetOffered(true) must check it as well.
  const auto* const building = battle ? BuildingFor(*battle, *_view->TryGetConstructionPoint()) : nullptr;
  SetVisible(_face, building != nullptr);
  if (building) _face->Init(*building, building->cost, [this] { OnTap(); });
}

void UIBuildingSpot::OnTap() {
  const auto battle = LocalBattle::Find();
  // Everything is looked up again, as the battle or the site may have changed since the pin was
  // offered. If no building fits any more, the tap does nothing.
  const auto* const site = battle && _isOffered && _view ? _view->TryGetConstructionPoint() : nullptr;
  const auto* const building = site ? BuildingFor(*battle, *site) : nullptr;
  if (!building) return;
  // Comes before OpenMenu, so that the old selection is gone when the menu appears. An empty
  // selection doesn't close the menu.
  Execute(input::DeselectAllInputCommand());
  SendButtonNeed(UIElementId::BuildingSpot_Select);
  SendButtonNeed(Accepts(*site, ConstructionType::Infrastructure) ? UIElementId::BuildingSpot_Watchtower_Select
                                                                  : UIElementId::BuildingSpot_Pillbox_Select);
  _pins->OpenMenu(*this, building->buildingType);
  GameTriggersManager::Fire(ButtonClicked{UIElementId::BuildingSpot_Select});
}

void UIBuildingPinState::Visit(Fields& fields) {
  fields("_button", _button, "");
  fields("_icon", _icon);
  fields("_price", _price);
}

void UIBuildingPinState::Init(const simulation::BuildingData& buildingData, int cost, std::function<void()> onClick) {
  // Init runs each time the pin is offered. Assigning replaces the former subscription, so one tap
  // isn't answered several times; without a button or a callback it is left empty.
  _onClick = _button && onClick ? _button->Clicked.Subscribe(std::move(onClick)) : Subscription();
  _price->Set(views::BattleResource::Supply, cost);
  if (auto* const look = plates::FindBuildingLook(buildingData))
    ShowWhenLoaded(_icon, look->LoadMenuSprite(SideColour::Own)).Forget();
}

void BuildingSpotPins::Visit(Fields& fields) {
  BaseLocalPool::Visit(fields);
  fields("_constructionWidget", _constructionWidget);
}

void BuildingSpotPins::OnAwaked() {
  using Self = BuildingSpotPins;
  UIService::Subscribe<MissClicked>(this, &Self::OnDistraction<MissClicked>);
  UIService::Subscribe<CameraLookAtCalled>(this, &Self::OnDistraction<CameraLookAtCalled>);
  UIService::Subscribe<CameraDragStateChanged>(this, &Self::OnDistraction<CameraDragStateChanged>);
  UIService::Subscribe<BattleDoubleStateButtonSelected>(this, &Self::OnButtonSelected);
  UIService::Subscribe<BuildingSpecializationUIVisibilityChanged>(this, &Self::OnSpecializationShown);
  // Without an input controller the menu still works, but selecting squads or buildings doesn't
  // close it.
  const auto input = InputController::Find();
  if (!input) return;
  input->Subscribe<battle::SquadSelectionChangedEvent>(this, &Self::OnSquadsSelected);
  input->Subscribe<battle::BuildingSelectionChangedEvent>(this, &Self::OnBuildingSelected);
}

void BuildingSpotPins::Add(views::BuildingSpotView& spot) {
  // Adding a spot twice thus leaves one pin, freshly set up.
  Remove(spot);
  _pins.push_back(GetOrCreate(GetTransform()));
  _pins.back()->Init(&spot, this);
}

void BuildingSpotPins::Remove(views::BuildingSpotView& spot) {
  const auto pin = std::ranges::find(_pins, Ref(&spot), &UIBuildingSpot::View);
  if (pin == _pins.end()) return;
  // The menu has to close before its pin returns to the pool, where the pin may be handed to
  // another spot while still counted as the owner.
  if (*pin == _pinOwner) CloseMenu();
  Release(*pin);
  _pins.erase(pin);
}

// The menu also closes by itself, once something is built.
bool BuildingSpotPins::MayOffer() const { return !_specWidgetVisible && !(_pinOwner && _constructionWidget->IsOpen()); }

void BuildingSpotPins::OpenMenu(UIBuildingSpot& pin, ConstructionType type) {
  CloseMenu();
  _constructionWidget->Show(pin.View(), type);
  // The owner is set before the pin is announced, because OnButtonSelected closes the menu for any
  // sender but the owner.
  _pinOwner = &pin;
  AnnounceSelected(&pin);
}

void BuildingSpotPins::CloseMenu() {
  // Does nothing without an owner. The owner is cleared before Hide, so a nested call ends here.
  if (std::exchange(_pinOwner, nullptr)) _constructionWidget->Hide();
}

void BuildingSpotPins::OnSquadsSelected(const battle::SquadSelectionChangedEvent& event) {
  if (!event.views.empty()) CloseMenu();
}

void BuildingSpotPins::OnBuildingSelected(const battle::BuildingSelectionChangedEvent& event) {
  if (event.view) CloseMenu();
}

void BuildingSpotPins::OnButtonSelected(const BattleDoubleStateButtonSelected& event) {
  if (event.sender.Get() != _pinOwner.Get()) CloseMenu();
}

void BuildingSpotPins::OnSpecializationShown(const BuildingSpecializationUIVisibilityChanged& event) {
  // The pins follow on their next late frame, through MayOffer.
  _specWidgetVisible = event.visible;
}

}  // namespace game::hud
