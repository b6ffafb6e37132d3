/*
 * Lays the battle's rewards out as a row of cards and brings them in one after another. Initialize
 * comes first, since it fills and conceals the cards; then Animate plays the entrance, or
 * SetStayState jumps to its end. Both set _haveEntered, which makes a later Animate or a late ad
 * skip the entrance. ShownCards fixes the order of entry: rating, items, then the ad while its
 * object is active.
 */
#include "features/game_over/game_over_reward_view.h"

#include <algorithm>

#include "framework/utils/stable_sort.h"
#include "platform/animation/animator.h"
#include "platform/audio/sound.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/canvas.h"
#include "platform/ui/scroll_view.h"
#include "ui/items/reward_card.h"
#include "ui/widgets/button.h"

namespace game::game_over {

// Only the alpha changes here; the object stays active, so a concealed ad still counts in
// ShownCards.
void EnteringCard::Conceal() { _canvasGroup->SetAlpha(0); }

void EnteringCard::Show() {
  _animator->SetTrigger("Show");
  if (const auto sound = GetComponent<SoundEmitter>()) sound->Play();
}

void EnteringCard::Stay() { _animator->SetTrigger("Stay"); }

void EnteringCard::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_canvasGroup", _canvasGroup, ".");
}

void UIGameOverRatingRewardCard::Initialize(protomodel::cards::Nation nation, int ratingDelta) {
  Conceal();
  _rewardCard->Initialize(nation, ratingDelta);
}

void UIGameOverRatingRewardCard::Visit(Fields& fields) {
  EnteringCard::Visit(fields);
  fields("_rewardCard", _rewardCard, ".");
}

void UIGameOverRewardCardView::Initialize(std::shared_ptr<const Item> item) {
  Conceal();
  _rewardCard->Initialize(item);
  _rewardCard->UpdateCurrentValue(static_cast<int>(item->Amount));
}

// The sum starts from the item's own amount, not from the number on the card, so a second call
// with the same extras doesn't add them twice: 50 with an extra 50 gives 100 both times.
void UIGameOverRewardCardView::AddToValue(const Items& extraItems) {
  const auto& item = *_rewardCard->GetItem();
  auto amount = item.Amount;
  for (const auto& extra : extraItems)
    if (extra->Id == item.Id) amount += extra->Amount;
  if (amount != item.Amount) _rewardCard->SetValue(static_cast<int>(amount));
}

void UIGameOverRewardCardView::Visit(Fields& fields) {
  EnteringCard::Visit(fields);
  fields("_rewardCard", _rewardCard, ".");
}

void UIWatchAdCard::Visit(Fields& fields) {
  EnteringCard::Visit(fields);
  fields("_button", _button);
}

void GameOverRewardView::Initialize(Items addedItems, int ratingDelta, protomodel::cards::Nation nation) {
  Unload();
  _haveEntered = false;
  // Each kind of unit that has fought brings a card, and many make the strip longer than the screen. The battle's other
  // rewards, and the ad that multiplies them, stay in sight.
  const auto isOfUnit = [](const auto& item) { return item->template As<MasteryPointItem>() != nullptr; };
  StableSortBy(addedItems, isOfUnit);
  for (const auto& item : addedItems) {
    const int behindRatingAndItems = static_cast<int>(_itemCards.size()) + 1;
    _itemCards.emplace_back(_rewardCardPool->GetOrCreate(_rewardsTransform, behindRatingAndItems))->Initialize(item);
  }
  // The rating keeps index 0. With two ordinary items and three of units, the ad goes to 3,
  // between the two groups. Without unit items find_if gives the end, and the ad follows the last
  // item.
  _adButton->GetTransform()->SetSiblingIndex(
      static_cast<int>(std::ranges::find_if(addedItems, isOfUnit) - addedItems.begin()) + 1);
  GetComponent<ScrollView>()->SetHorizontalNormalizedPosition(0);
  _ratingReward->Initialize(nation, ratingDelta);
  _adButton->Conceal();
}

std::vector<Ref<EnteringCard>> GameOverRewardView::ShownCards() const {
  std::vector<Ref<EnteringCard>> cards{_ratingReward};
  cards.insert(cards.end(), _itemCards.begin(), _itemCards.end());
  if (_adButton->GetGameObject()->IsActive()) cards.emplace_back(_adButton);
  return cards;
}

Task<> GameOverRewardView::Animate(CancellationToken token) {
  if (_haveEntered) co_return SetStayState();

  // The ad may arrive while the cards enter, so the list is read anew for each.
  _ratingReward->Show();
  // With two items and 180 ms, the cards after the rating enter at 180 and 360, and the ad at 540.
  // The ad is last in the list, so its arrival shifts no other index; if it goes during the delay,
  // the second size check keeps next in range.
  for (std::size_t next = 1; next < ShownCards().size(); ++next) {
    co_await Delay(std::chrono::milliseconds(_animationDelayMilliseconds), token);
    if (const auto cards = ShownCards(); next < cards.size()) cards[next]->Show();
  }
  _haveEntered = true;
}

void GameOverRewardView::SetStayState() {
  _haveEntered = true;
  for (const auto& card : ShownCards()) card->Stay();
}

void GameOverRewardView::UpdateAddedItems(const Items& addedItems) {
  for (const auto& card : _itemCards) card->AddToValue(addedItems);
}

void GameOverRewardView::SetAdButtonActiveState(bool isActive) {
  _adButton->GetGameObject()->SetActive(isActive);
  // During the entrance the loop in Animate picks the ad up; once that has ended, it needs this
  // call to appear.
  if (isActive && _haveEntered) _adButton->Stay();
}

void GameOverRewardView::Visit(Fields& fields) {
  fields("_rewardCardPool", _rewardCardPool, ".");
  fields("_rewardsTransform", _rewardsTransform);
  fields("_adButton", _adButton);
  fields("_ratingReward", _ratingReward);
  fields("_animationDelayMilliseconds", _animationDelayMilliseconds);
}

}  // namespace game::game_over
