/*
 * Moves a card's tile between states and draws the parts that its views have in common. Requests
 * and selection events meet in SetState, which adapts the wanted state, has the subclass show the
 * view, and only then makes the state current and tells the listener. The Initialize methods just
 * store data and choose no state. Views may lack parts, so these are tested before use.
 */
#include "features/collection/cards/card_slot.h"

#include <limits>

#include "features/collection/cards/upgrade_status.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::collection {

void CardSlotStateView::Visit(Fields& fields) {
  fields("_fadeGroup", _fadeGroup, "");
  fields("_skinBonuses", _skinBonuses, "");
  fields("_shardsBar", _shardsBar, "");
  fields("_upgradeTypeIcon", _upgradeTypeIcon, "");
  fields("_trainGlow", _trainGlow, "");
  fields("_upgradeGlow", _upgradeGlow, "");
  fields("_replaced", _replaced, "");
}

void CardSlotStateView::SetSellingWidgetState(UpgradeCardState state) {
  _state = state;
  // Begun even when there is no icon to show, so that one still loading for an earlier state can't
  // turn up afterwards.
  const auto load = _iconLoad.Begin(DestroyToken());
  auto* const look = _upgradeTypeIcon
                         ? VisualConfigProvider::CommonVisualConfig().TryGetCardUpgradeIcon(GetStateByPriority(state))
                         : nullptr;
  // Hidden while the new icon loads, or the old one would stand for the new state.
  SetVisible(_upgradeTypeIcon, false);
  if (look) return ShowUpgradeIcon(look, load).Forget();
  SetVisible(_trainGlow, false);
  SetVisible(_upgradeGlow, false);
}

Task<> CardSlotStateView::ShowUpgradeIcon(CardUpgradeStateIcon* look, CancellationToken load) {
  const auto icon = co_await look->icon.LoadAsync();
  // A newer request, or the end of the view, has taken over, so nothing may be touched from here
  // on.
  if (load.IsCancelled()) co_return;
  _upgradeTypeIcon->SetSprite(icon);
  SetVisible(_upgradeTypeIcon, icon != nullptr);
  if (!_trainGlow || !_upgradeGlow) co_return;
  // The two glows never light together: any state that includes UpgradeAvailable gets the upgrade
  // glow, while the training glow needs exactly TrainingAvailable.
  const bool isUpgrade = icon && HasAny(_state, UpgradeCardState::UpgradeAvailable);
  SetVisible(_upgradeGlow, isUpgrade);
  SetVisible(_trainGlow, icon && !isUpgrade && _state == UpgradeCardState::TrainingAvailable);
}

void CardSlotStateView::SetSkinBonus(const std::string& skinId) {
  if (_skinBonuses) _skinBonuses->SetSkin(skinId);
}

void CardSlotStateView::SetActive(bool isActive) {
  for (const auto& part : _replaced) SetVisible(part, !isActive);
  if (!_fadeGroup) return SetVisible(this, isActive);
  // A view with a fade group is activated at its first showing and from then on hidden by alpha
  // alone.
  if (!GetGameObject()->IsActive()) GetGameObject()->SetActive(isActive);
  _fadeGroup->SetAlpha(isActive ? 1.0f : 0.0f);
  // An invisible view is still active, so it must also stop taking input meant for what lies
  // beneath it.
  _fadeGroup->SetInteractable(isActive);
  _fadeGroup->SetBlocksPointers(isActive);
  SetActiveInternal(isActive);
}

void CardSlotStateView::SetShardsProgress(int owned, int required) {
  if (_shardsBar) _shardsBar->Set(owned, required);
}

void CardSlotStateView::SetShardsProgress(const std::string& text) {
  if (!_shardsBar) return;
  _shardsBar->Set(1, 1);  // full, whatever was shown there before
  _shardsBar->Set(text);
}

void CardSlotStateView::HideShardsProgress() {
  if (_shardsBar) _shardsBar->Hide();
}

void CardSlot::Visit(Fields& fields) {
  fields("_maxLevelTerm", _maxLevelTerm);
  fields("_deckSlotIdUpdater", _deckSlotIdUpdater, "");
  fields("_highlightedInUse", _highlightedInUse, "");
  fields("_selectedOnDeck", _selectedOnDeck, "");
  fields("_tutorialFinger", _tutorialFinger, "");
  fields("_goToInfoFinger", _goToInfoFinger, "");
}

void CardSlot::OnWake() {
  // The object may be asked to show at any time, but appears only in its own state. State()
  // already gives the new state while SetState is switching views.
  const auto showOnlyIn = [this](Ref<UIObject> object, CardSlotState state) {
    if (object)
      object->VisibilityOverriddenFunc = [this, state](bool isVisible) { return isVisible && State() == state; };
  };
  showOnlyIn(_selectedOnDeck, CardSlotState::Selected);
  showOnlyIn(_highlightedInUse, CardSlotState::Highlighted);
}

void CardSlot::OnEnable() {
  UIService::Subscribe<DeckSwitchedEvent>(this, &CardSlot::OnDeckSwitched);
  UIService::Subscribe<ICardSlotHandler::SelectedEvent>(this, &CardSlot::OnSelected);
  UIService::Subscribe<ICardSlotHandler::DeselectedEvent>(this, &CardSlot::OnDeselected);
}

void CardSlot::OnDisable() { UIService::UnsubscribeListener(this); }

void CardSlot::OnDestroy() {
  // The functions hold a pointer to this slot, which the objects may outlive.
  for (const auto& object : {_selectedOnDeck, _highlightedInUse})
    if (object) object->VisibilityOverriddenFunc = nullptr;
}

int CardSlot::Tier() const { return std::numeric_limits<int>::max(); }

Ref<RectTransform> CardSlot::LayoutRect() const { return GetComponent<RectTransform>(); }

Ref<CanvasGroup> CardSlot::FadeGroup() const {
  // Only a group that was found is kept; without one, each call looks again.
  if (!_fadeGroup) _fadeGroup = GetComponent<CanvasGroup>();
  return _fadeGroup;
}

void CardSlot::Store(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                     StateChanged onSlotStateChanged) {
  _id = std::move(id);
  _inventory = std::move(inventory);
  OnGoToEventsWindow = std::move(onGoToEventsWindow);
  _onSlotStateChanged = std::move(onSlotStateChanged);
}

Task<> CardSlot::InitializeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                                       StateChanged onSlotStateChanged) {
  Store(std::move(id), std::move(inventory), std::move(onGoToEventsWindow), std::move(onSlotStateChanged));
  // _indexInDeck keeps its last value: a tile that was at place 3 still reports 3 in a list, so
  // ask InDeck first.
  _isInDeck = false;
  if (_deckSlotIdUpdater) _deckSlotIdUpdater->UpdateObjectId(*this);
  return CompletedTask();
}

Task<> CardSlot::InitializeInDeck(std::string id, InventoryPtr inventory, int index, GoToEvents onGoToEventsWindow,
                                  StateChanged onSlotStateChanged) {
  Store(std::move(id), std::move(inventory), std::move(onGoToEventsWindow), std::move(onSlotStateChanged));
  _isInDeck = true;
  _indexInDeck = index;
  // Comes last, as the updater is given the slot and should find the id, the deck flag and the
  // index already set.
  if (_deckSlotIdUpdater) _deckSlotIdUpdater->UpdateObjectId(*this);
  return CompletedTask();
}

void CardSlot::SetState(CardSlotState state, bool isForced) {
  // The wanted state is compared before MutateToPossibleState changes it. Force the call to redraw
  // a state that is already shown.
  if (!isForced && state == _state) return;
  _stateCandidate = MutateToPossibleState(state);
  if (TrySetStateInternal(_stateCandidate)) {
    // From Normal to Selected, previous becomes Normal, _state Selected and the candidate None,
    // all before the listener is called. Without a view this is skipped, and the candidate stays
    // as the answer of State().
    const auto previous = std::exchange(_state, std::exchange(_stateCandidate, CardSlotState::None));
    if (_onSlotStateChanged) _onSlotStateChanged(previous, _state);
  }
  OnSlotStateChanged();
}

void CardSlot::OnSelected(const ICardSlotHandler::SelectedEvent& event) {
  if (event.Slot == Ref(this)) return SetState(CardSlotState::Selected);
  // Only a place in the deck can be a target, and only for a card from outside it. In all other
  // cases the slot goes back to rest, which also clears an earlier selection.
  const bool isTarget = _isInDeck && event.Slot && !event.Slot->InDeck();
  if (!isTarget || !TryHighlight(event.Type)) ResetState();
}

void CardSlot::SetTutorialState(bool isActive) {
  // Remembered because the finger may not exist yet; SetFingers applies it later.
  _isTutorialShown = isActive;
  SetVisible(_tutorialFinger, isActive);
}

// They come with the card's face, which may be made only after the tutorial has chosen the card.
void CardSlot::SetFingers(Ref<GameObject> tutorial, Ref<GameObject> goToInfo) {
  _tutorialFinger = tutorial;
  _goToInfoFinger = goToInfo;
  SetVisible(_tutorialFinger, _isTutorialShown);
}

void CardSlot::SetGoToInfoFingerState(bool isActive) { SetVisible(_goToInfoFinger, isActive); }

void CardSlot::SetViewShardsProgress(CardSlotStateView& view) const {
  // An owned card that requires no shards counts as complete, while a locked one still shows its
  // numbers. This test precedes mastery, so a card at the top level shows the text even with a
  // MasteryCount of 2; below the top, that count hides the bar.
  if (IsMaxLevel || (ShardsRequired == 0 && !IsLocked()))
    view.SetShardsProgress(Translate(_maxLevelTerm));
  else if (MasteryCount < 1)
    view.SetShardsProgress(ShardsOwned, ShardsRequired);
  else
    view.HideShardsProgress();
}

}  // namespace game::collection
