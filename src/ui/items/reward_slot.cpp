/*
 * Turns a reward's progress into what its slot shows, and animates the step numbers beside it.
 * RewardStateOf reduces three flags to one state, and RewardSlot::SetState stores that for the
 * click handler while choosing the overlay.
 */
#include "ui/items/reward_slot.h"

#include "framework/scene/view_extensions.h"
#include "platform/animation/tween.h"

namespace game {

RewardStates RewardStateOf(bool isCollected, bool isOpen, bool isReached) {
  // The order is the precedence: collected beats a closed track, which beats progress, so (false,
  // false, true) gives Locked.
  if (isCollected) return RewardStates::Collected;
  if (!isOpen) return RewardStates::Locked;
  return isReached ? RewardStates::Ready : RewardStates::Available;
}

void RewardSlot::Visit(Fields& fields) {
  fields("_card", _card);
  fields("_ready", _ready);
  fields("_collected", _collected);
  fields("_locked", _locked, "");
}

void RewardSlot::SetItem(std::shared_ptr<const Item> item) {
  GetGameObject()->SetActive(item != nullptr);
  // A card that already holds this same object isn't initialised again.
  if (item && _card->GetItem() != item) _card->Initialize(std::move(item), false, false);
}

void RewardSlot::SetState(RewardStates state) {
  _state = state;
  // A ready reward's click goes to TakeClicked, so the card's own tooltip must stay out of its
  // way.
  _card->clickShowsTooltip = state != RewardStates::Ready;
  SetVisible(_ready, state == RewardStates::Ready);
  SetVisible(_collected, state == RewardStates::Collected);
  SetVisible(_locked, state == RewardStates::Locked);
}

void IndexItemController::Visit(Fields& fields) {
  fields("_reached", _reached);
  fields("_ahead", _ahead);
  fields("_indexTexts", _indexTexts);
  fields("_scaleOnShowAnimation", _scaleOnShowAnimation);
  fields("_increaseTime", _increaseTime);
  fields("_decreaseTime", _decreaseTime);
}

void IndexItemController::Initialize(int index) {
  for (const auto& text : _indexTexts) SetText(text, index);
}

void IndexItemController::SetState(bool isReached) {
  // A pop cut short would leave the scale somewhere between 1 and its peak, hence the reset after
  // the kill.
  Tween::KillAll(GetTransform());
  GetTransform()->SetLocalScale({1, 1, 1});
  _reached->SetActive(isReached);
  _ahead->SetActive(!isReached);
}

void IndexItemController::PlayUnlockAnimation() {
  SetState(true);
  Sequence pop;
  pop.Append(ScaleTo(GetTransform(), _scaleOnShowAnimation, _increaseTime));
  pop.Append(ScaleTo(GetTransform(), 1, _decreaseTime));
  // The tag is what lets KillAll in SetState find this sequence.
  pop.SetTag(GetTransform()).BindTo(GetTransform());
}

}  // namespace game
