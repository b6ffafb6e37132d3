/*
 * Runs the screen of one unit: it keeps the tabs, the arrows, the camera and the hangar model in
 * step with the card in _model. Init has to come before ShowView, since nearly everything here
 * reads that model. Going to another card passes through SwitchCard, which waits for pending
 * upgrades, lets the model's callback prepare the new card, redraws and then loads the 3D model in
 * the background. The hangar therefore may still hold the former unit, and code that touches the
 * slot compares its cardId with the model's first. Waits can outlast the screen, so the token or
 * the widget is checked after them.
 */
#include "features/unit_info/unit_info_window.h"

#include <algorithm>

#include "features/hangar/hangar_slot_loader.h"
#include "features/skills/skill_view.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "services/guidance/game_triggers.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/jokers.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::unit_info {
namespace {

using hangar::CameraHorizontalPosition;
using hangar::HangarSlotLoader;

// Returns a copy, so the caller can hold on to it and compare it with the profile later. A card
// the inventory doesn't have reads as an empty record and gives that record's skin.
std::string WornSkin(const std::string& cardId) {
  return MetaServer::Profile()->inventory.OrEmpty().cards.Get(cardId).OrEmpty().skin;
}

}  // namespace

void UnitInfoUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_timeSwitching", _timeSwitching);
  fields("_customizationButton", _customizationButton);
  fields("_customizationButtonTexts", _customizationButtonTexts);
  fields("_infoButton", _infoButton);
  fields("_masteryButton", _masteryButton);
  fields("_animator", _animator, ".");
  fields("_unitInfoWidget", _unitInfoWidget);
  fields("_unitCustomizationWidget", _unitCustomizationWidget);
  fields("_hangarController", _hangarController);
  fields("_prevCardButton", _prevCardButton);
  fields("_nextCardButton", _nextCardButton);
  fields("_unitSkillsWidget", _unitSkillsWidget);
  fields("_manageMasteryButton", _manageMasteryButton);
  fields("_customizationWithCounterLocale", _customizationWithCounterLocale);
  fields("_customizationLocale", _customizationLocale);
}

void UnitInfoUIWindow::OnAwake() {
  _customizationButton->OnToggleButtonClickEvent.Subscribe(this, &UnitInfoUIWindow::OnCustomizationClick);
  _infoButton->OnToggleButtonClickEvent.Subscribe(this, &UnitInfoUIWindow::OnInfoClick);
  _masteryButton->OnToggleButtonClickEvent.Subscribe(this, &UnitInfoUIWindow::OnMasteryClick);
  // Leads to the same page as the mastery tab's button, by another way in.
  _manageMasteryButton->ClickedAsync.Subscribe(this, &UnitInfoUIWindow::SwitchToMastery);
  _prevCardButton->ClickedAsync.Subscribe(this, &UnitInfoUIWindow::ShowPrevCard);
  _nextCardButton->ClickedAsync.Subscribe(this, &UnitInfoUIWindow::ShowNextCard);
  _hangarController->LoadingProcessState.Subscribe(this, &UnitInfoUIWindow::OnModelLoading);
  _unitCustomizationWidget->OnSkinApplying.Subscribe(this, &UnitInfoUIWindow::OnSkinApplying);
}

void UnitInfoUIWindow::Init(UnitInfoViewModel model, CancellationToken token) {
  _model = std::move(model);
  // Has to follow the line above, as it looks up the new card. Recording the skin now means that
  // the first UpdateFakeCardState reports a change only if the skin changed after this.
  _wornSkin = WornSkin(_model.CardId);
  _token = std::move(token);
  // The widget gets a copy of the model but the address of this window's iterator, so UpdateArrows
  // changes what the widget sees as well.
  _unitInfoWidget->Set(_model, _hangarController, &_slotsIterator, [this] { return SortingOrder(); }, _token);
  _unitCustomizationWidget->Setup(_hangarController, _model.CardId, _model.OnNewSkinBought);
}

Task<> UnitInfoUIWindow::ShowView(CancellationToken token, bool isAnimated) {
  _unitInfoWidget->OnShow();
  // Sets the tab without OnTabChanged, which is kept for switches on an open screen. The card,
  // arrows and tabs are filled in before the base shows the window, so its animation starts with
  // the right contents.
  ShowTab(Tab::Info);
  _unitInfoWidget->ShowUnitInfo(true);
  UpdateArrows();
  UpdateTabs();
  co_await LightWindow::ShowView(token, isAnimated);
  auto& opened = UIService::GetEvent<UnitInfoOpened>();
  co_await UIService::RaiseEventAsync(opened.Set(MetaServer::Config()->cards.Get(_model.CardId).Hold()));
  // The screen may have been closed during the waits above, and then no offer should come up over
  // what follows it.
  if (_token.IsCancelled()) co_return;
  GlobalServices::Get<IJokerOfferService>()->TryShowOfferOnWindowOpen(_model.CardId, *MetaServer::Config(),
                                                                      *MetaServer::Profile());
}

Task<> UnitInfoUIWindow::HideView(CancellationToken token, bool isAnimated) {
  // Both stop before the first wait below, so that neither a late model nor a moving camera acts
  // on a screen that is closing.
  _modelLoad.Cancel();
  _cameraMove.Cancel();
  _tab = Tab::Info;  // The next card's model may be there before its screen, and takes the camera to the tab.
  HangarSlotLoader::Instance()->ResetUnitResources(HangarSlotLoader::Context::Single);
  ReportButtonClick(UIElementId::UnitInfo_BackButton);
  co_await UIService::RaiseEventAsync(UIService::GetEvent<UnitInfoClosed>());
  // Upgrades the player has tapped are waited for while the widget and the model are still in
  // place.
  co_await _unitInfoWidget->BatchLevelUpCard();
  if (!_unitInfoWidget) co_return;  // unloaded meanwhile
  _unitInfoWidget->OnHide();
  co_await LightWindow::HideView(token, isAnimated);
  // Comes last, as it drops the card and the callbacks that the steps above may still need. Init
  // fills it again.
  _model = {};
}

// Begin ties the load to the screen's token and makes it the current one, so going quickly through
// cards leaves the last load in charge.
Task<> UnitInfoUIWindow::LoadScene() { return _unitInfoWidget->DisplayHangarUnit(_modelLoad.Begin(_token)); }

void UnitInfoUIWindow::UpdateFakeCardState() {
  // The widget takes in the backend's answer first. The tabs and the skin are then read from the
  // profile, since the answer may have brought a new skin.
  _unitInfoWidget->UpdateFakeCardState();
  UpdateTabs();
  ShowSkinFromElsewhere();
}

// Among the skins the unit wears the one that is tried on.
void UnitInfoUIWindow::ShowSkinFromElsewhere() {
  const auto slot = hangar::HangarController::Slot();
  const auto worn = WornSkin(_model.CardId);
  // The exchange runs before the tab is looked at, so the new skin is recorded even when nothing
  // is applied. With "a" recorded and "b" worn it returns "a", which differs, and the code goes
  // on; the next call finds "b" on both sides and stops. On the skins tab the unit keeps what is
  // tried on, and SwitchToInfo puts on the worn skin later.
  if (std::exchange(_wornSkin, worn) == worn || _tab == Tab::Customization) return;
  // The slot may be empty or still hold the former card's unit, which must not be dressed by this
  // change.
  if (slot && slot->Unit() && slot->Unit()->cardId == _model.CardId) slot->Unit()->ApplyCurrentSkin().Forget();
}

void UnitInfoUIWindow::UpdateMasteryLevelUpBlock(mastery::MasteryUpgradeButtonsModel model) {
  _unitInfoWidget->UpdateMasteryUpgradeButton(std::move(model));
}

// Tabs

void UnitInfoUIWindow::ShowTab(Tab tab) {
  // Indexed by the value of Tab: Info is 0, Customization 1 and Mastery 2, so Mastery sets
  // "SwitchMastery". A change to the enum's order has to be made here and in MoveCamera too.
  constexpr AnimationId kTriggers[] = {"SwitchInfo", "SwitchCustomization", "SwitchMastery"};
  _tab = tab;
  _infoButton->Toggle(tab == Tab::Info);
  _customizationButton->Toggle(tab == Tab::Customization);
  _masteryButton->Toggle(tab == Tab::Mastery);
  // A trigger stays set until a transition uses it up. Without the reset, quick switching could
  // leave an old one behind, which would later take the animator to the wrong page.
  for (const auto trigger : kTriggers) _animator->ResetTrigger(trigger);
  _animator->SetTrigger(kTriggers[static_cast<int>(tab)]);
  // The arrows belong to the Info tab, just as ShowNextContent and ShowPrevContent act on that tab
  // alone.
  SetVisible(_prevCardButton, tab == Tab::Info);
  SetVisible(_nextCardButton, tab == Tab::Info);
}

// A model that arrives later is placed when it is there.
void UnitInfoUIWindow::MoveCamera() {
  // Indexed by Tab like the triggers: the skins tab, with value 1, takes
  // CameraHorizontalPosition::Skin.
  constexpr CameraHorizontalPosition kPositions[] = {CameraHorizontalPosition::UnitInfo, CameraHorizontalPosition::Skin,
                                                     CameraHorizontalPosition::Center};
  const auto slot = hangar::HangarController::Slot();
  // Begun before the check below, so a move towards the former tab loses its turn even when there
  // is no unit to move to.
  const auto move = _cameraMove.Begin(_token);
  if (!slot || !slot->Unit() || slot->Unit()->cardId != _model.CardId) return;
  _hangarController->MoveSlotAnimated(kPositions[static_cast<int>(_tab)], _timeSwitching, move).Forget();
}

Task<> UnitInfoUIWindow::SwitchToInfo() {
  ShowTab(Tab::Info);
  MoveCamera();
  UpdateTabs();  // A skin may have been bought meanwhile.
  _unitInfoWidget->ShowUnitInfo(false);
  OnTabChanged.Raise();
  const auto slot = hangar::HangarController::Slot();
  // Takes off a skin that was only tried on and puts the worn one back.
  if (slot && slot->Unit()) co_await _hangarController->ApplyCurrentSkinToCurrentSlot();
}

Task<> UnitInfoUIWindow::SwitchToCustomization() {
  ShowTab(Tab::Customization);
  MoveCamera();
  OnTabChanged.Raise();
  // Sends off pending upgrades without holding up the page, unlike SwitchCard and HideView, which
  // wait for them.
  _unitInfoWidget->BatchLevelUpCard().Forget();
  ZellAnalytics::ShowWindow("unitSkins", "", "uiWindow");
  co_await _unitCustomizationWidget->Show();
}

Task<> UnitInfoUIWindow::SwitchToMastery() {
  ShowTab(Tab::Mastery);
  MoveCamera();
  OnTabChanged.Raise();
  // Nothing here has to be waited for; the task is there because the click events and the other
  // switches use the same signature.
  return CompletedTask();
}

void UnitInfoUIWindow::SwitchTab() {
  if (_unitInfoWidget->IsClueShown()) return;  // It covers the tabs and the arrows.
  // Whether a tab can be reached is read from its button, which UpdateTabs shows or hides. The key
  // thus goes from Info to the skins, or straight to mastery when the skins button is hidden, and
  // from mastery back to Info.
  const bool hasSkins = _customizationButton->GetGameObject()->IsActive();
  if (_tab == Tab::Mastery)
    SwitchToInfo().Forget();
  else if (_tab == Tab::Info && hasSkins)
    SwitchToCustomization().Forget();
  else if (_masteryButton->GetGameObject()->IsActive())
    SwitchToMastery().Forget();
}

void UnitInfoUIWindow::UpdateTabs() {
  SetVisible(_masteryButton, !CardCollection::IsBuilding(_model.CardId, *MetaServer::Config()));  // it gains none
  const auto profile = MetaServer::Profile();
  const auto& owned = profile->inventory.OrEmpty().unitSkins.Get(_model.CardId).OrEmpty().availableSkins;
  int skins = 0;
  int ownedSkins = 0;
  // Counts along the skins the config offers, so an owned id that isn't among them adds nothing.
  // With three skins for this card and two of them owned, the counts end at 3 and 2: the button is
  // shown and its text has the number 2.
  for (const auto& [id, skin] : MetaServer::Config()->GetAvailableUnitsSkins()) {
    if (skin->cardId == _model.CardId) ++skins;
    if (std::ranges::count(owned, id) > 0) ++ownedSkins;
  }
  // A single skin leaves nothing to choose from, so the tab is hidden.
  SetVisible(_customizationButton, skins > 1);
  const auto text =
      ownedSkins > 0 ? TranslateWith(_customizationWithCounterLocale, ownedSkins) : Translate(_customizationLocale);
  for (const auto& label : _customizationButtonTexts) label->SetText(text);
}

void UnitInfoUIWindow::OnModelLoading(bool isInProgress) {
  if (isInProgress)
    _customizationButton->SetUnavailable();
  else
    _customizationButton->Toggle(_tab == Tab::Customization);
  // This is where MoveCamera is made up for when it found no matching unit at the time of the
  // switch.
  if (!isInProgress && _tab != Tab::Info) MoveCamera();
}

void UnitInfoUIWindow::OnSkinApplying(bool isInProgress) {
  // The ways out of the skins page stay shut while a skin is being applied, so the player can't
  // leave halfway. The same handler opens them when it ends.
  BackButton()->SetInteractable(!isInProgress);
  _infoButton->SetInteractable(!isInProgress);
  _masteryButton->SetInteractable(!isInProgress);
}

// Cards

void UnitInfoUIWindow::UpdateArrows() {
  // The iterator is placed on the current card before its list is brought up to date, and its
  // neighbours are asked for after that. No neighbour means an end of the list, where that arrow
  // is disabled.
  _slotsIterator.SetSlot(_model.Slot);
  _slotsIterator.UpdateCardSlots();
  const bool isLast = !_slotsIterator.NextSlot();
  _prevCardButton->SetInteractable(static_cast<bool>(_slotsIterator.PrevSlot()));
  _nextCardButton->SetInteractable(!isLast);
  // Tutorials know this one by its id, which would switch it on again.
  if (const auto element = _nextCardButton->GetComponent<UIObject>()) element->SetDisabledManually(isLast);
}

// The model of the card before may still be on its way: only the last one is shown.
Task<> UnitInfoUIWindow::SwitchCard(Ref<CardSlot> slot) {
  // There is no slot past either end. Input by key or gesture doesn't go through the disabled
  // arrows, so the case has to be caught here.
  if (!slot) co_return;
  co_await _unitInfoWidget->BatchLevelUpCard();
  // During the wait the screen may have closed or the slot may have been destroyed.
  if (_token.IsCancelled() || !slot) co_return;
  _cameraMove.Cancel();  // It would end at the former unit.
  // From here on _model has to describe the new card, as the calls below read its id and slot. The
  // callback is the step at which the owner hands it over through Init.
  _model.OnBeforeSlotSwitched(slot);
  _unitInfoWidget->ShowUnitInfo(true);
  UpdateArrows();
  UpdateTabs();
  // Not awaited: the card's figures are up at once, and the model appears when it is loaded.
  LoadScene().Forget();
}

void UnitInfoUIWindow::ShowNextContent() {
  if (_tab == Tab::Info && !_unitInfoWidget->IsClueShown()) ShowNextCard().Forget();
}

void UnitInfoUIWindow::ShowPrevContent() {
  if (_tab == Tab::Info && !_unitInfoWidget->IsClueShown()) ShowPrevCard().Forget();
}

}  // namespace game::unit_info
