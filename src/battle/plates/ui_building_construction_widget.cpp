/*
 * Opens a menu of buildings above a construction site and sends the order for the one that is
 * pressed. Show finds the local player's constructor, gathers the choices for the wanted type and
 * gives each a slot from the pool. While the menu is open, the slots choose their faces from the
 * current frame and the menu follows the site. Slots keep a building's id hash and cost, not the
 * data they were made from. The menu closes through Hide, which also ends the action that Show
 * began.
 */
#include "battle/plates/ui_building_construction_widget.h"

#include <algorithm>
#include <tuple>

#include "battle/camera/camera_extensions.h"
#include "battle/contracts/current_action.h"
#include "battle/plates/plate_elements.h"
#include "battle/plates/plate_spacing.h"
#include "battle/views/building_spot_view.h"
#include "battle/widgets/battle_frame.h"
#include "battle/widgets/long_tap.h"
#include "framework/scene/view_extensions.h"
#include "meta/needs/need_event_sender.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/commands.h"
#include "simulation/combat/events.h"
#include "simulation/economy/player_state.h"
#include "simulation/flow/players.h"
#include "ui/features/controlled_features_ui_element.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/building_looks.h"
#include "ui/widgets/button.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::plates {
namespace {

using simulation::BuildingData;
using simulation::ConstructionType;
using widgets::LocalBattle;

const simulation::BuildingConstructor* FindConstructor(const LocalBattle& battle) {
  for (const auto [entity, owner, constructor] :
       battle.frame.Filter<simulation::PlayerComponent, simulation::BuildingConstructor>())
    if (owner.value == battle.player) return &constructor;
  return nullptr;
}

// The cheapest first.
std::vector<const BuildingData*> ChoicesOf(const lockstep::Frame& frame,
                                           const simulation::BuildingConstructor& constructor, ConstructionType type) {
  std::vector<const BuildingData*> choices;
  // At most one choice, which comes from the construction data and not from the available
  // buildings. A missing link on the way leaves the list empty.
  if (type == ConstructionType::HQFortification) {
    const auto* const construction = frame.Find(constructor.constructionDataRef);
    if (const auto* const data = construction ? frame.Find(construction->headquartersInfo.hqPillboxRef) : nullptr)
      choices.push_back(data);
    return choices;
  }
  for (const auto [idHash, asset] : frame.Resolve(constructor.availableBuildingData))
    if (const auto* const data = frame.Find(asset); data && data->buildingType == type) choices.push_back(data);
  // The id settles equal costs, so the cards keep a fixed order: one at 30 comes first, and two at
  // 50 follow by id.
  std::ranges::sort(choices, {}, [](const BuildingData* data) { return std::tie(data->cost, data->id.id); });
  return choices;
}

// Null covers a view without a construction point, a point without a building and a building whose
// data isn't found; the caller treats them alike, as nothing gained.
const BuildingData* StandingOn(const lockstep::Frame& frame, const views::BuildingSpotView& spot) {
  const auto* const point = spot.TryGetConstructionPoint();
  const auto* const building = point ? frame.Get<simulation::Building>(point->construction) : nullptr;
  return building ? frame.Find(building->assetConf) : nullptr;
}

}  // namespace

// Faces

void UIBuildingConstructionWidgetSlotState::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_cost", _cost, "");
  fields("_callSign", _callSign, "");
  fields("_specializationTypeContainer", _specializationTypeContainer, "");
  fields("_specializationTypeIcon", _specializationTypeIcon, "");
  fields("_longTap", _longTap, "");
  fields("_controlledFeaturesElements", _controlledFeaturesElements);
}

bool UIBuildingConstructionWidgetSlotState::TryInit(const BuildingData& buildingData,
                                                    Ref<widgets::UILongTapInfo> longTapInfo) {
  auto* const look = FindBuildingLook(buildingData);
  if (!look) return false;
  const bool isSpecialized = buildingData.buildingType != ConstructionType::HQFortification;
  SetVisible(_specializationTypeContainer, isSpecialized);
  // An element on the specialization container is passed over when that was just hidden, so its
  // update has no part in the matter.
  for (const auto& element : _controlledFeaturesElements)
    if (isSpecialized || element->GetGameObject() != _specializationTypeContainer) element->UpdateView();
  if (_callSign) _callSign->SetText(Translate(look->shieldNameLocKey));
  if (_cost) _cost->SetText(Format("{0}", buildingData.cost));
  if (_longTap) {
    _longTap->SetLongTapInfo(longTapInfo);
    _longTap->Init(nullptr, look->BuildingDataRef());
  }
  if (isSpecialized && _specializationTypeIcon)
    ShowWhenLoaded(_specializationTypeIcon, look->LoadSpecializationIcon()).Forget();
  // Nothing waits for the pictures: true says only that there is a look, not that its sprites are
  // shown yet.
  ShowWhenLoaded(_icon, look->LoadMenuSprite(SideColour::Own)).Forget();
  return true;
}

void ClickableUIBuildingConstructionWidgetSlotState::Visit(Fields& fields) {
  UIBuildingConstructionWidgetSlotState::Visit(fields);
  fields("_button", _button, ".");
}

bool UIBuildingConstructionWidgetSlotState::WasHeld() const { return _longTap && _longTap->WasHeld(); }
bool UIBuildingConstructionWidgetSlotState::IsHeld() const { return _longTap && _longTap->IsHeld(); }

Event<>& ClickableUIBuildingConstructionWidgetSlotState::Clicked() const { return _button->Clicked; }

// Slots

void UIBuildingConstructionWidgetSlot::Visit(Fields& fields) {
  fields("_available", _available);
  fields("_unavailable", _unavailable);
  fields("_gained", _gained);
  fields("_uiObject", _uiObject, ".");
}

void UIBuildingConstructionWidgetSlot::OnWake() {
  // Only this face is wired. _unavailable has the same type, but a click on it constructs nothing.
  _available->Clicked().Subscribe(this, &UIBuildingConstructionWidgetSlot::Construct);
}

void UIBuildingConstructionWidgetSlot::Init(Ref<views::BuildingSpotView> spotView, const BuildingData& buildingData,
                                            Ref<widgets::UILongTapInfo> longTapInfo) {
  const bool hasLook = _available->TryInit(buildingData, longTapInfo) &&
                       _unavailable->TryInit(buildingData, longTapInfo) && _gained->TryInit(buildingData, longTapInfo);
  SetVisible(this, hasLook);
  if (!hasLook) return;
  _spotView = spotView;
  _buildingIdHashcode = buildingData.id.idHashcode;
  _cost = buildingData.cost;
  // Chooses the face at once; a reused slot would otherwise keep its last building's face until
  // the next late frame.
  OnLateFrame();
}

void UIBuildingConstructionWidgetSlot::OnLateFrame() {
  const auto battle = LocalBattle::Find();
  if (!battle || !_spotView) return;
  if (_available->IsHeld() || _unavailable->IsHeld()) return;  // The explanation would go with the face.
  const auto* const standing = StandingOn(battle->frame, *_spotView);
  const bool isGained = standing && standing->id.idHashcode == _buildingIdHashcode;
  SetVisible(_gained, isGained);
  const auto* const player = battle->State();
  // Without the player's state the cost can't be judged, and the other two faces stay as they are.
  // A gained slot needs no state: !isGained is false, so the pointer isn't read below.
  if (!isGained && !player) return;
  // Exactly the cost is enough: at a cost of 100, a supply of 100 shows _available and 99 shows
  // _unavailable.
  SetVisible(_available, !isGained && player->supply >= _cost);
  SetVisible(_unavailable, !isGained && player->supply < _cost);
}

void UIBuildingConstructionWidgetSlot::Construct() {
  const auto battle = LocalBattle::Find();
  if (!battle || !_spotView || _available->WasHeld()) return;
  simulation::ConstructBuildingByIdCommand command;
  command.buildingIdHashcode = _buildingIdHashcode;
  command.constructionSiteRef = _spotView->Entity();
  battle->game.SendCommand(command);
  NeedEventSender::SendNeedEvent(simulation::NeedType::ButtonClicked,
                                 NeedParam{.value = static_cast<std::int32_t>(_uiObject->Id())});
}

// The menu

void UIBuildingConstructionWidget::AnimationSettings::Visit(Fields& fields) {
  fields("MinCards", MinCards);
  fields("Clip", Clip);
}

void UIBuildingConstructionWidget::Visit(Fields& fields) {
  fields("_pool", _pool);
  fields("_container", _container);
  fields("_longTapInfo", _longTapInfo, "");
  fields("_offset", _offset);
  fields("_area", _area);
  fields("_animation", _animation, ".");
  fields("_clipsByMinCards", _clipsByMinCards);
}

void UIBuildingConstructionWidget::OnWake() {
  UIService::Subscribe<MissClicked>(this, &UIBuildingConstructionWidget::OnMissClicked);
  lockstep::SessionRunner::Events()->Subscribe(this, &UIBuildingConstructionWidget::OnReconstructionStarted);
}

void UIBuildingConstructionWidget::Show(Ref<views::BuildingSpotView> spotView, ConstructionType constructionType) {
  _buildingSpotView = spotView;
  const auto battle = LocalBattle::Find();
  const auto* const constructor = battle ? FindConstructor(*battle) : nullptr;
  if (!constructor) return;

  // Cancelling the current action closes the menu too, as the callback is Hide.
  _action = battle::CurrentActions::Begin({.cancel = [this] { Hide(); }});
  SetVisible(this, true);
  _animation->Rebind();
  // Comes before Place, which measures the container, and before the clip is chosen by the number
  // of slots.
  Fill(ChoicesOf(battle->frame, *constructor, constructionType));
  Place();
  const AnimationSettings* animation = nullptr;
  // The last fitting entry wins, so the entries have to stand in ascending order. With 1, 3 and 5
  // in the list, four slots play the clip for 3; if no entry fits, nothing is played.
  for (const auto& settings : _clipsByMinCards)
    if (settings.MinCards <= std::ssize(_slots)) animation = &settings;
  if (animation) _animation->Play(std::string_view(animation->Clip));
}

void UIBuildingConstructionWidget::Fill(const std::vector<const BuildingData*>& choices) {
  // Only the difference moves: with three slots, five choices take two more from the pool, and one
  // choice gives two back. The kept slots are then initialised anew like the others.
  for (; _slots.size() > choices.size(); _slots.pop_back()) _pool->Release(_slots.back());
  while (_slots.size() < choices.size()) {
    _slots.push_back(_pool->GetOrCreate(_container));
    _slots.back()->GetTransform()->SetLocalScale({1, 1, 1});
  }
  for (std::size_t i = 0; i < choices.size(); ++i) _slots[i]->Init(_buildingSpotView, *choices[i], _longTapInfo);
}

void UIBuildingConstructionWidget::Hide() {
  // _slots stays filled for the next Fill to reuse, so GetSlots still returns the last cards after
  // closing.
  _action.End();
  _buildingSpotView = nullptr;
  SetVisible(this, false);
}

void UIBuildingConstructionWidget::OnLateFrame() {
  // The view can lose its game while the menu is open. Place reads the view's transform without a
  // check, so the check has to come first.
  if (_buildingSpotView && _buildingSpotView->Game())
    Place();
  else
    Hide();
}

// Above the site. While that is on the screen, the whole menu can be read and pressed.
void UIBuildingConstructionWidget::Place() const {
  const auto camera = camera::CameraExtensions::GetCamera();
  if (!camera) return;
  const auto point = camera->WorldToScreenPoint(_buildingSpotView->GetTransform()->Position());
  const Vector3 place{point.x + _offset.x, point.y + _offset.y, 0};
  // Has to happen before the menu is measured, or its rectangle would still contain the last
  // frame's correction.
  GetTransform()->SetPosition(place);
  const auto size = Screen::Size();
  if (!Rect{0, 0, size.x, size.y}.Contains({point.x, point.y})) return;
  const auto menu = PlaceOf(*_container);
  const auto area = PlaceOf(*_area);
  const auto wayBack = [](float from, float to, float first, float last) {
    // Moves the menu only as far as needed. For an area from 0 to 1000, a menu from 900 to 1100
    // gives -100, one from -50 to 150 gives 50, and one that fits gives 0. One from -100 to 1200
    // is too large and gives 100: its start is kept inside and its end hangs over.
    return std::max(first - from, std::min(last - to, 0.0f));
  };
  GetTransform()->SetPosition(place + Vector3{wayBack(menu.x, menu.Max().x, area.x, area.Max().x),
                                              wayBack(menu.y, menu.Max().y, area.y, area.Max().y), 0});
}

void UIBuildingConstructionWidget::OnReconstructionStarted(
    const simulation::EventOnBuildingReconstructionStarted& event) {
  const auto* const point = _buildingSpotView ? _buildingSpotView->TryGetConstructionPoint() : nullptr;
  // A reconstruction elsewhere must leave this menu open. A closed menu has no view, so point is
  // null and nothing happens.
  if (point && point->construction == event.building) Hide();
}

}  // namespace game::plates
