/*
 * Keeps the plates over buildings in step with the simulation. A panel takes a plate from a pool
 * chosen by the building's owner; the plate binds its faces to the view, and a face passes that
 * view on to its construction bar. After that the state is polled: late frames read the view and
 * the verified frame again and redraw what differs. Events bring in critical hits and the
 * visibility of the specialisation menu. Taps and clicks leave the building itself alone and send
 * input commands or open the construction menu.
 */
#include "battle/plates/ui_building_shield_item.h"

#include <algorithm>
#include <utility>

#include "battle/input/input_controller.h"
#include "battle/plates/plate_elements.h"
#include "battle/plates/ui_building_construction_widget.h"
#include "battle/views/building_spot_view.h"
#include "battle/views/capture_point_view.h"
#include "battle/widgets/battle_frame.h"
#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/events.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/building_looks.h"
#include "ui/widgets/button.h"
#include "ui/widgets/progress_bars.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_service.h"

namespace game::plates {
namespace {

using views::BuildingView;

// Gives null when the view updater is missing or the view has no session, so callers test the
// result before using it.
Ref<views::BuildingSpotView> SpotOf(const BuildingView& building) {
  const auto updater = FindService<views::PooledEntityViewUpdater>();
  if (!updater || !building.Game()) return nullptr;
  return updater->GetView<views::BuildingSpotView>(
      simulation::TryGetBuildingSpot(building.Game()->VerifiedFrame(), building.Entity()));
}

// Hides through alpha, which leaves the group's object active. Either reference may be null: a bar
// without a group or a group without a bar is simply skipped. The value is set without animation,
// and just while shown.
void ShowBar(Ref<CanvasGroup> group, Ref<ProgressBar> bar, bool isShown, const BuildingView& view) {
  if (group) group->SetAlpha(isShown ? 1 : 0);
  if (bar && isShown) bar->SetValueImmediate(view.BuildProgress());
}

}  // namespace

// Bars

void UIBuildingUpgradeBar::Visit(Fields& fields) {
  fields("_isSelected", _isSelected);
  fields("_specializationIcon", _specializationIcon, "");
  fields("_defaultIconRef", _defaultIconRef);
}

// The view is stored before the null test, so a null one also stops OnLateFrame. LoadIcon comes
// first because it records the building data; OnLateFrame then finds no difference and does not
// start a second load.
void UIBuildingUpgradeBar::Init(Ref<BuildingView> view) {
  _view = view;
  if (!view) return;
  LoadIcon();
  OnLateFrame();
}

void UIBuildingUpgradeBar::OnLateFrame() {
  // Besides an unbound bar this stops a view whose Building component is gone, which the
  // ShowProgress overrides may read without a check of their own.
  if (!_view || !_view->Read<simulation::Building>()) return;
  // ShowProgress also draws the bars, so it has to run each late frame even where there is no icon
  // to hide.
  SetVisible(_specializationIcon, !ShowProgress(*_view));
  if (_iconData != _view->BuildingData()) LoadIcon();
}

void UIBuildingUpgradeBar::LoadIcon() {
  // Recorded before the icon test, so that a bar without an icon does not come back here every
  // frame.
  _iconData = _view->BuildingData();
  if (!_specializationIcon) return;
  auto* const look = _iconData ? FindBuildingLook(*_iconData) : nullptr;
  // A building without data or without a look falls back to the default icon, whether or not this
  // bar belongs to a selected plate.
  auto load = !look ? _defaultIconRef.LoadAsync() : _isSelected ? look->LoadTypeSelectedIcon() : look->LoadTypeIcon();
  ShowWhenLoaded(_specializationIcon, std::move(load)).Forget();
}

void UIBuildingUpgradeBarHQ::Visit(Fields& fields) {
  UIBuildingUpgradeBar::Visit(fields);
  fields("_progressBarBuild", _progressBarBuild, "");
  fields("_canvasGroupBuild", _canvasGroupBuild, "");
}

// Without a canvas group the answer is false even during construction, so the icon stays visible
// rather than giving way to nothing.
bool UIBuildingUpgradeBarHQ::ShowProgress(const BuildingView& view) {
  const bool isInProgress = _canvasGroupBuild && (!view.IsBuilt() || view.Read<simulation::Building>()->isUpgrading);
  ShowBar(_canvasGroupBuild, _progressBarBuild, isInProgress, view);
  return isInProgress;
}

void UIBuildingUpgradeBarPlayer::Visit(Fields& fields) {
  UIBuildingUpgradeBarHQ::Visit(fields);
  fields("_progressBarSpec", _progressBarSpec, "");
  fields("_canvasGroupSpec", _canvasGroupSpec, "");
}

// Construction and upgrades take precedence over rebuilding. Both bars read the same
// BuildProgress, so at most one is shown: if the base reports progress, the second group goes to
// alpha 0.
bool UIBuildingUpgradeBarPlayer::ShowProgress(const BuildingView& view) {
  const bool isBuilding = UIBuildingUpgradeBarHQ::ShowProgress(view);
  const bool isRebuilding = !isBuilding && _canvasGroupSpec && view.IsReconstructing();
  ShowBar(_canvasGroupSpec, _progressBarSpec, isRebuilding, view);
  return isBuilding || isRebuilding;
}

void UIBuildingUpgradeBarEnemy::Visit(Fields& fields) {
  UIBuildingUpgradeBar::Visit(fields);
  fields("_canvasGroupBuild", _canvasGroupBuild);
}

// Passes no bar, so the group's visibility is the whole display. An upgrade of a finished building
// does not show here.
bool UIBuildingUpgradeBarEnemy::ShowProgress(const BuildingView& view) {
  ShowBar(_canvasGroupBuild, nullptr, !view.IsBuilt(), view);
  return !view.IsBuilt();
}

// Faces

void UIBuildingShieldState::Visit(Fields& fields) {
  fields("_updateBar", _updateBar, "");
  fields("_healthBar", _healthBar);
  fields("_name", _name, "");
  fields("_resourcePerSec", _resourcePerSec, "");
  fields("_level", _level);
}

// Resets what the last building left behind. The income of 0 and the hidden label belong together:
// UpdateResourceCounter returns early on an unchanged income, so a building that earns nothing
// keeps its label hidden.
void UIBuildingShieldState::Init(const Frame& frame, Ref<BuildingView> view) {
  _view = view;
  _updateBuildingSpot = true;
  _resourceIncome = 0;
  SetVisible(_resourcePerSec, false);
  if (_updateBar) _updateBar->Init(view);
  ShowBuilding(frame);
}

void UIBuildingShieldState::ShowBuilding(const Frame& frame) {
  _shownBuilding = _view->BuildingData();
  if (_name) _name->SetBuilding(*_shownBuilding, _view->Entity());
  // A level below 1 is shown as 1, so a building at level 0 reads "1".
  _level->SetText(Format("{0}", std::max(_view->GetLevel(frame), 1)));
}

// Clearing the view stops the late updates of this face, and the null Init does the same for its
// bar.
void UIBuildingShieldState::CleanUp() {
  _view = nullptr;
  if (_updateBar) _updateBar->Init(nullptr);
}

void UIBuildingShieldState::OnLateFrame() {
  // OnEnable runs this as well, so it can be reached before Init or after CleanUp, when there is
  // no view.
  if (!_view || !_view->Game()) return;
  if (_view->BuildingData() != _shownBuilding) ShowBuilding(_view->Game()->VerifiedFrame());  // it was rebuilt
  _healthBar->UpdateWith(*_view);
  if (_resourcePerSec) UpdateResourceCounter(_view->Game()->VerifiedFrame());
  UpdateInternal();
}

void UIBuildingShieldState::UpdateResourceCounter(const Frame& frame) {
  // The spot is looked up once after Init, on the first update, and its capture point is kept from
  // then on. The exchange reads the flag and clears it in one step.
  if (std::exchange(_updateBuildingSpot, false)) {
    const auto spot = SpotOf(*_view);
    _relatedCapturePoint = spot ? spot->RelatedCapturePoint() : nullptr;
  }
  // The point counts when it is on the building's side. The test for None comes first because a
  // point without an owner could otherwise match an enemy building, both being "not ours".
  const bool holdsPoint = _relatedCapturePoint && _relatedCapturePoint->GetOwnerType() != battle::OwnerType::None &&
                          _relatedCapturePoint->IsOwnedByTeam() == _view->IsOwnedByTeam();
  // A building earning 2 beside a held point earning 3 shows 5, and drops back to 2 when the point
  // is lost.
  const auto income = _view->GetResourcePerSec(frame, views::PriceResource::SUPPLY) +
                      (holdsPoint ? _relatedCapturePoint->GetSupplyPerSecond(frame) : 0);
  // Stores the new income and compares it with the old one, so the text is formatted again just
  // when the number changes.
  if (std::exchange(_resourceIncome, income) == income) return;
  _resourcePerSec->SetText(FormatIncome(income));
  SetVisible(_resourcePerSec, income != 0);
}

void UIBuildingShieldStatePlayerSelected::Visit(Fields& fields) {
  UIBuildingShieldState::Visit(fields);
  fields("_cancelSpecButton", _cancelSpecButton);
  fields("_changeSpecButton", _changeSpecButton);
}

void UIBuildingShieldStatePlayerSelected::OnWake() {
  _cancelSpecButton->Clicked.Subscribe(this, &UIBuildingShieldStatePlayerSelected::Cancel);
  _changeSpecButton->Clicked.Subscribe(this, &UIBuildingShieldStatePlayerSelected::Change);
}

// Null when the face does not sit under a buildings panel; the change button then stays hidden.
Ref<UIBuildingConstructionWidget> UIBuildingShieldStatePlayerSelected::Menu() const {
  const auto panel = GetComponentInParent<UIBuildingShieldsPanel>();
  return panel ? panel->ConstructionWidget() : nullptr;
}

// The two buttons exclude each other: cancelling is offered during work, changing when there is
// none. OnLateFrame calls this after its own check of the view, which IsInProgress relies on.
void UIBuildingShieldStatePlayerSelected::UpdateInternal() {
  const auto menu = Menu();
  SetVisible(_cancelSpecButton, IsInProgress());
  SetVisible(_changeSpecButton, !IsInProgress() && _view->IsReconstructionAvailable() && menu && !menu->IsOpen());
}

void UIBuildingShieldStatePlayerSelected::Cancel() {
  // The state is tested again at the click, and _view before IsInProgress, which dereferences it.
  if (const auto input = input::InputController::Find(); input && _view && IsInProgress())
    input->ExecuteCommand(input::CancelConstructionInputCommand{_view->Entity()});
}

void UIBuildingShieldStatePlayerSelected::Change() {
  if (!_view || !_view->IsReconstructionAvailable()) return;
  // Opens the menu on the spot rather than on the building, with the current type passed along.
  if (const auto spot = SpotOf(*_view); spot && Menu()) Menu()->Show(spot, _view->BuildingData()->buildingType);
}

// The plate

void UIBuildingShieldItem::Visit(Fields& fields) {
  SelectableShieldItem::Visit(fields);
  fields("_criticalShotText", _criticalShotText, "");
}

void UIBuildingShieldItem::OnWake() {
  UIService::Subscribe<BuildingSpecializationUIVisibilityChanged>(this, &UIBuildingShieldItem::OnSpecializeWidget);
  SelectableShieldItem::OnWake();
}

void UIBuildingShieldItem::Init(Session& game, const Frame& frame, Ref<BuildingView> view) {
  SelectableShieldItem::Init(game, frame, view);
  // Hidden until OnLateFrame has placed it, so a reused plate does not appear at its former
  // position.
  SetVisible(false);
  for (const auto& face : Faces()) face->Init(frame, view);
  game::SetVisible(_criticalShotText, false);
  // Damage is listened to just where there is a text to play, which is why OnDamage uses the text
  // without a check.
  if (_criticalShotText) _events.On<&UIBuildingShieldItem::OnDamage>(view->Entity());
}

void UIBuildingShieldItem::CleanUp() {
  _events.Clear();
  _criticalShot.Cancel();
  SelectableShieldItem::CleanUp();
}

void UIBuildingShieldItem::OnLateFrame() {
  // A building of the player's team shows its plate even when it is not visible on the map;
  // another's must be visible there.
  if (!View || !View->IsAlive() || !(View->IsOwnedByTeam() || View->IsVisibleOnMap()) || _specWidgetVisible)
    return SetVisible(false);
  // Placed before it is shown, so the first visible frame already has the right position.
  PlaceAboveView();
  if (!TrySetVisible()) return;
  ShowFace();
  if (_healButton) game::SetVisible(_healButton, View->IsOwnedByTeam() && View->IsDamaged() && IsRepairerSelected());
}

void UIBuildingShieldItem::OnSingleTap() {
  if (const auto input = Input(); input && View)
    input->ExecuteCommand(input::BuildingSingleTapInputCommand{View, View->GetTransform()->Position()});
}

void UIBuildingShieldItem::OnDamage(const simulation::EventOnDamage& event) {
  if (event.customHit.isCriticalHit) _criticalShotText->Play(_criticalShot.Begin(DestroyToken())).Forget();
}

// The handler does not look at which building the menu is for, so the plate hides either way.
// OnLateFrame acts on the flag.
void UIBuildingShieldItem::OnSpecializeWidget(const BuildingSpecializationUIVisibilityChanged& event) {
  _specWidgetVisible = event.visible;
}

// The panels

void UIBuildingShieldsPanel::Visit(Fields& fields) {
  _pools.Visit(fields);
  fields("_constructionWidget", _constructionWidget, "");
}

void UIBuildingShieldsPanel::OnEntityViewCreated(Session& game, BuildingView& view) {
  Add(_pools.GetPoolByOwner(view.GetOwnerType()), game, view);
}

}  // namespace game::plates
