// The parts that roads of rewards have in common: the battle pass, the rating road and the growth funds.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/tasks/async_event.h"
#include "ui/items/reward_card.h"

namespace game {

enum class RewardStates : std::uint8_t {
  Available,  // the player isn't there yet
  Ready,
  Collected,
  Locked,  // not without the premium track
};

RewardStates RewardStateOf(bool isCollected, bool isOpen, bool isReached);

// A reward and how far the player is with it. A click takes one that is ready, and explains any other.
class RewardSlot final : public Component {
 public:
  AsyncEvent<> TakeClicked;  // further clicks wait for the handlers

  void SetItem(std::shared_ptr<const Item> item);  // null hides the slot
  void SetState(RewardStates state);
  RewardStates State() const { return _state; }
  Ref<UIRewardCard> Card() const { return _card; }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _card->OnClickCommon.Subscribe(this, &RewardSlot::OnClick); }

 private:
  Task<> OnClick() { return _state == RewardStates::Ready ? TakeClicked.Raise() : CompletedTask(); }

  Ref<UIRewardCard> _card;
  Ref<GameObject> _ready;
  Ref<GameObject> _collected;
  Ref<GameObject> _locked;  // may be left out
  RewardStates _state = RewardStates::Available;
};

// The number of a step on the road, which looks different once the player is there.
class IndexItemController final : public Component {
 public:
  void Initialize(int index);
  void SetState(bool isReached);
  void PlayUnlockAnimation();
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _reached;
  Ref<GameObject> _ahead;
  std::vector<Ref<Label>> _indexTexts;
  float _scaleOnShowAnimation = 1.4f;
  float _increaseTime = 0.12f;
  float _decreaseTime = 0.18f;
};

}  // namespace game
