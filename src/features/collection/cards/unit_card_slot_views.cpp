/*
 * Draws a unit's card in its various states and turns taps into events. The slot pushes its values
 * in through the setters, and a view fills whichever parts its template has. Taps change no deck
 * here: the views raise ICardSlotHandler events that carry the slot, or open the info screen. A
 * view must be given its slot by Initialize before it can be tapped. Selected views also keep a
 * little state of their own, for their buttons, their swell and the time of selection.
 */
#include "features/collection/cards/unit_card_slot_views.h"

#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "services/guidance/game_triggers.h"
#include "services/guidance/tutorial_controller.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::collection {
namespace {

// For events whose SetUp takes nothing but the slot; those with more to say call RaiseNew
// themselves.
template <class T>
void Raise(Ref<CardSlot> slot) {
  UIService::RaiseNew<T>([&](T& event) { event.SetUp(slot); });
}

}  // namespace

void UnitCardSlotStateView::Visit(Fields& fields) {
  CardSlotStateView::Visit(fields);
  fields("_button", _button, "");
  fields("_portrait", _portrait, "");
  fields("_unitInfo", _unitInfo, "");
  fields("_teamPoints", _teamPoints, "");
  fields("_supplies", _supplies, "");
  fields("_level", _level, "");
  fields("_tier", _tier, "");
  fields("_conqueror", _conqueror, "");
  fields("_canUpgradeMarks", _canUpgradeMarks, "");
  fields("_rarityViews", _rarityViews, "");
  fields("_uiObject", _uiObject, "");
  fields("_masteryHeader", _masteryHeader, "");
  fields("_masteryFooter", _masteryFooter, "");
  fields("_masteryLabel", _masteryLabel, "");
  fields("_masteryWidget", _masteryWidget, "");
  fields("_skillsWidget", _skillsWidget, "");
}

void UnitCardSlotStateView::OnWake() {
  // OnClick is virtual, so this one subscription reaches the override of the derived view.
  if (_button) _button->Clicked.Subscribe(this, &UnitCardSlotStateView::OnClick);
  // Other code may ask for the object to be visible, but it stays hidden while the slot is in a
  // state other than this view's. Before a slot is set, the request passes unchanged.
  if (_uiObject)
    _uiObject->VisibilityOverriddenFunc = [this](bool isVisible) {
      return isVisible && (!Slot() || Slot()->State() == _viewState);
    };
}

void UnitCardSlotStateView::OnDestroy() {
  // The function captures this view, so it must not outlive it.
  if (_uiObject) _uiObject->VisibilityOverriddenFunc = nullptr;
}

void UnitCardSlotStateView::SetPortrait(Ref<Sprite> sprite) {
  if (!_portrait) return;
  _portrait->SetSprite(sprite);
  // A null sprite hides the image, which is how the slot blanks it during a load.
  SetVisible(_portrait, sprite != nullptr);
}

void UnitCardSlotStateView::SetupUnitInfo(const CardConfig& cardConfig, CardSlotState viewState) {
  // Stored even where there is no unit info, because the visibility check in OnWake compares it
  // with the slot's state.
  _viewState = viewState;
  if (_unitInfo) _unitInfo->Setup(cardConfig);
}

void UnitCardSlotStateView::SetRarity(protomodel::cards::Rarity rarity) {
  for (const auto& view : _rarityViews) view->Setup(rarity);
}

void UnitCardSlotStateView::SetLevel(int levelMain, int levelSub, bool isLocked, const std::string& cardId) {
  if (_level) _level->Setup(levelMain, levelSub, isLocked, cardId);
}

void UnitCardSlotStateView::SetTier(int tier) {
  if (_tier) _tier->SetTier(tier);
}

void UnitCardSlotStateView::SetTeamPoints(int points) {
  if (_teamPoints) SetText(_teamPoints, points);
}

void UnitCardSlotStateView::SetSupplies(int supplies) {
  if (_supplies) SetText(_supplies, supplies);
}

void UnitCardSlotStateView::SetConqueror(bool isShown) { SetVisible(_conqueror, isShown); }

void UnitCardSlotStateView::SetCanUpgrade(bool value) {
  for (const auto& mark : _canUpgradeMarks) SetVisible(mark, value);
  // Kept apart from the marks, since selected views pick their buttons by it even if the template
  // has no marks.
  _canUpgrade = value;
}

void UnitCardSlotStateView::SetMasteryLevel(int level) {
  if (_masteryWidget) _masteryWidget->SetLevel(level);
}

void UnitCardSlotStateView::SetSkillsCount(int count) {
  if (_skillsWidget) _skillsWidget->SetValue(count);
}

void UnitCardSlotStateView::SetMastery(std::int64_t count) {
  // A count of 0 means an ordinary card, which shows its supplies; from 1 on, the mastery parts
  // replace them.
  const bool isMastery = count >= 1;
  if (_masteryLabel) _masteryLabel->SetText(ToShortString(count));
  SetVisible(_masteryHeader, isMastery);
  SetVisible(_masteryFooter, isMastery);
  SetVisible(_supplies, !isMastery);
  // Nothing below is undone for a count of 0: the tier, level and unit info come back only through
  // their own setters. Those therefore have to run before this method, as they do in the slot.
  if (!isMastery) return;
  if (_tier) _tier->Hide();
  if (_level) _level->Hide();
  SetVisible(_conqueror, false);
  // Needs the slot, unlike the lines above, so Initialize has to come before a count of 1 or more.
  const auto& card = MetaServer::Config()->cards.Get(Slot()->Id());
  if (_unitInfo && card) _unitInfo->SetupMastery(*card);
}

void UnitCardSlotStateView::GoToUnitInfo() const {
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo(Slot(), "", false, "MetaCardsUIWindow");
}

void UnitCardSlotStateView::OpenInfoScreen() {
  GoToUnitInfo();
  // Only this version reports the click. Locked cards override the method to open the same screen
  // without a report.
  ReportButtonClick(UIElementId::MetaCard_TrainCardBtn);
}

void NormalUnitCardSlotStateView::Visit(Fields& fields) {
  UnitCardSlotStateView::Visit(fields);
  fields("_selectIdUpdater", _selectIdUpdater, "");
}

void NormalUnitCardSlotStateView::Initialize(Ref<CardSlot> slot) {
  UnitCardSlotStateView::Initialize(slot);
  // The id belongs to the card, so it is renewed whenever the view gets a slot; OnClick reports
  // it.
  if (_selectIdUpdater) _selectIdUpdater->UpdateObjectId(*slot);
}

void NormalUnitCardSlotStateView::OnClick() {
  UIService::RaiseNew<ICardSlotHandler::SelectedEvent>(
      [this](auto& event) { event.SetUpInInventory(Slot(), CardSlotKind::Unit); });
  if (_selectIdUpdater) ReportButtonClick(_selectIdUpdater->Id());
}

void SelectedUnitCardSlotStateViewBase::Visit(Fields& fields) {
  UnitCardSlotStateView::Visit(fields);
  fields("_infoButton", _infoButton);
  fields("_trainButton", _trainButton);
  fields("_upgradeButton", _upgradeButton);
  fields("_useButton", _useButton);
  fields("_canvas", _canvas, "");
  fields("_initialScale", _initialScale);
  fields("_targetScale", _targetScale);
  fields("_animationTime", _animationTime);
}

void SelectedUnitCardSlotStateViewBase::OnWake() {
  // The base subscribes the view's own button, which lets go of the card here.
  UnitCardSlotStateView::OnWake();
  // All three lead to the same screen and differ only in what they promise, so ShowButtons can
  // swap them freely. Unlike the canvas, these buttons are required in the template.
  for (const auto& button : {_infoButton, _trainButton, _upgradeButton})
    button->Clicked.Subscribe(this, &SelectedUnitCardSlotStateViewBase::OpenInfoScreen);
  _useButton->Clicked.Subscribe(this, &SelectedUnitCardSlotStateViewBase::OnUse);
}

void SelectedUnitCardSlotStateViewBase::SetSortingOrder(int order) {
  if (_canvas) _canvas->SetSortingOrder(order);
}

void SelectedUnitCardSlotStateViewBase::Refresh() {
  // One above the current order, and read again on each refresh because that order can change
  // between selections.
  SetSortingOrder(UIService::CurrentSortingOrder() + 1);
  ShowButtons();
}

void SelectedUnitCardSlotStateViewBase::SetSellingWidgetState(UpgradeCardState state) {
  UnitCardSlotStateView::SetSellingWidgetState(state);
  // The slot sets the train and upgrade flags just before this call, so this is where the buttons
  // catch up with them.
  ShowButtons();
}

void SelectedUnitCardSlotStateViewBase::ShowButtons() {
  // The info button fills in when there is nothing to train or upgrade. The slot never sets both
  // flags at once, so exactly one of the three is visible.
  SetVisible(_infoButton, !CanTrain() && !CanUpgrade());
  SetVisible(_trainButton, CanTrain());
  SetVisible(_upgradeButton, CanUpgrade());
}

void SelectedUnitCardSlotStateViewBase::SetActiveInternal(bool isActive) {
  // A tween still running would overwrite the scale that is set below.
  _scaleTweener.Kill();
  // Shrinks at once and without animation, so that the next selection swells from the initial
  // scale again, by default from 0.85 to 1.2 in 0.1 seconds.
  if (!isActive) return GetTransform()->SetLocalScale({_initialScale, _initialScale, _initialScale});
  Refresh();
  _scaleTweener = ScaleTo(GetTransform(), _targetScale, _animationTime);
  // OnClick measures from here to tell a double tap from a new one.
  _selectedAt = GameTime::Now();
}

// The second tap of a double tap doesn't let go of the card again: its buttons would only flash up.
void SelectedUnitCardSlotStateViewBase::OnClick() {
  constexpr float kDoubleTapSeconds = 0.35f;
  // A tap 0.2 seconds after the selection is ignored, while one after 0.5 seconds deselects the
  // card.
  if (GameTime::Now() - _selectedAt > kDoubleTapSeconds) UIService::RaiseNew<ICardSlotHandler::DeselectedEvent>();
}

void SelectedUnitCardSlotStateView::Visit(Fields& fields) {
  SelectedUnitCardSlotStateViewBase::Visit(fields);
  fields("_useButtonIdUpdater", _useButtonIdUpdater, "");
}

void SelectedUnitCardSlotStateView::Initialize(Ref<CardSlot> slot) {
  // The base for selected cards has no Initialize of its own, so this calls the one above it.
  UnitCardSlotStateView::Initialize(slot);
  if (_useButtonIdUpdater) _useButtonIdUpdater->UpdateObjectId(*slot);
}

void SelectedUnitCardSlotStateView::OnUse() {
  UIService::RaiseNew<ICardSlotHandler::TakeEvent>([this](auto& event) {
    // The button's id goes along where the template has an updater; otherwise the event carries
    // none.
    event.SetUp(Slot(), _useButtonIdUpdater ? std::optional(_useButtonIdUpdater->Id()) : std::nullopt);
  });
}

void DeckSelectedUnitCardSlotStateView::OnUse() { Raise<ICardSlotHandler::RemoveEvent>(Slot()); }

void DeckHighlightedUnitCardSlotStateView::OnClick() { Raise<ICardSlotHandler::ReplaceEvent>(Slot()); }

void EmptyHighlightedUnitCardSlotStateView::OnClick() {
  const bool isTaught = TutorialController::IsCompleted(simulation::TutorialId::FTUE2, true);
  UIService::RaiseNew<ICardSlotHandler::PlaceEvent>([&](auto& event) {
    // Until the tutorial is completed the event names a button as well; afterwards it carries only
    // the slot.
    event.SetUp(Slot(), isTaught ? std::nullopt : std::optional(UIElementId::MetaCard_MetaTutorialUseCardBtn));
  });
}

void InUseUnitCardSlotStateView::Visit(Fields& fields) {
  UnitCardSlotStateView::Visit(fields);
  fields("_tag", _tag);
}

// Buildings need no place in the deck.
void InUseUnitCardSlotStateView::Initialize(Ref<CardSlot> slot) {
  UnitCardSlotStateView::Initialize(slot);
  // The slot counts an owned building as in use although it isn't in the deck list, so the two
  // cases need different words.
  const bool isBuilding = CardCollection::IsBuilding(slot->Id(), *MetaServer::Config());
  _tag->SetTerm(isBuilding ? "TroopsManagment/ALWAYS_THERE" : "TroopsManagment/IN_DECK");
}

void LockedUnitCardSlotStateView::Visit(Fields& fields) {
  UnitCardSlotStateView::Visit(fields);
  fields("_lockedImage", _lockedImage);
  fields("_offerImage", _offerImage);
  fields("_leagueIcon", _leagueIcon, "");
}

void LockedUnitCardSlotStateView::Initialize(Ref<CardSlot> slot) {
  UnitCardSlotStateView::Initialize(slot);
  const auto& card = MetaServer::Config()->cards.Get(slot->Id());
  // No icon is looked up for a card that the config lacks or a template without a place for it,
  // and a league without resources leaves the icon as it is.
  auto* const league =
      card && _leagueIcon ? VisualConfigProvider::LeagueResourcesConfig().TryGet(card->leagueId) : nullptr;
  // The load isn't awaited, so the rest of the view is ready before the icon is.
  if (league) ShowWhenLoaded(_leagueIcon, league->LoadIconAsync()).Forget();
}

void LockedUnitCardSlotStateView::SetSellingWidgetState(UpgradeCardState state) {
  // Exactly one of the two images is visible. Comparing the whole value is enough, because the
  // slot returns GoToOffer alone, without further flags, for a card that the player lacks.
  SetVisible(_lockedImage, state != UpgradeCardState::GoToOffer);
  SetVisible(_offerImage, state == UpgradeCardState::GoToOffer);
}

}  // namespace game::collection
