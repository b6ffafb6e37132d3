#pragma once

#include "ui/items/reward_card.h"

namespace game {

// A reward of the newcomers' marathon.
class NewbieRewardStateView final : public Component {
 public:
  void Initialize(std::shared_ptr<const Item> item) { _card->Initialize(std::move(item), true, true); }
  void Visit(Fields& fields) override { fields("_card", _card); }

 private:
  Ref<UIRewardCard> _card;
};

}  // namespace game
