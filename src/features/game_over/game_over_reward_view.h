// The battle's rewards, as a row of cards: the rating, the items, and the offer to multiply them by an ad.
#pragma once

#include <vector>

#include "framework/pools/local_pool.h"
#include "meta/items/item.h"
#include "platform/tasks/task.h"

namespace game {
class Animator;
class CanvasGroup;
class UIButton;
class UIRatingRewardCard;
class UiGameOverRewardCard;
}  // namespace game

namespace game::game_over {

// A card that is invisible until it has entered.
class EnteringCard : public Component {
 public:
  void Conceal();
  void Show();
  void Stay();  // the end of its entrance, at once
  void Visit(Fields& fields) override;

 private:
  Ref<Animator> _animator;
  Ref<CanvasGroup> _canvasGroup;
};

class UIGameOverRatingRewardCard final : public EnteringCard {
 public:
  void Initialize(protomodel::cards::Nation nation, int ratingDelta);
  void Visit(Fields& fields) override;

 private:
  Ref<UIRatingRewardCard> _rewardCard;
};

class UIGameOverRewardCardView final : public EnteringCard {
 public:
  void Initialize(std::shared_ptr<const Item> item);
  void AddToValue(const Items& extraItems);  // counts to its first amount plus those of its kind
  void Visit(Fields& fields) override;

 private:
  Ref<UiGameOverRewardCard> _rewardCard;
};

class UIGameOverRewardCardPool final : public BaseLocalPool<UIGameOverRewardCardView> {};

class UIWatchAdCard final : public EnteringCard {
 public:
  Ref<UIButton> GetButton() const { return _button; }
  void Visit(Fields& fields) override;

 private:
  Ref<UIButton> _button;
};

class GameOverRewardView final : public Component {
 public:
  Ref<UIButton> WatchAdButton() const { return _adButton->GetButton(); }

  void Initialize(Items addedItems, int ratingDelta, protomodel::cards::Nation nation);
  Task<> Animate(CancellationToken token);  // the cards enter one by one
  void SetStayState();
  void UpdateAddedItems(const Items& addedItems);
  void SetAdButtonActiveState(bool isActive);
  void Unload() { _rewardCardPool->ReleaseMany(_itemCards); }
  void Visit(Fields& fields) override;

 private:
  std::vector<Ref<EnteringCard>> ShownCards() const;

  Ref<UIGameOverRewardCardPool> _rewardCardPool;
  Ref<Transform> _rewardsTransform;
  Ref<UIWatchAdCard> _adButton;
  Ref<UIGameOverRatingRewardCard> _ratingReward;
  int _animationDelayMilliseconds = 180;
  std::vector<Ref<UIGameOverRewardCardView>> _itemCards;
  bool _haveEntered = false;
};

}  // namespace game::game_over
