#pragma once

#include "battle/views/game_appearance.h"
#include "platform/scene/component.h"

namespace game {
class Label;
}

namespace game::widgets {

// A price in the colour of its resource. With "_enoughAutoUpdates" it turns red while the player can't pay it.
class UIBattlePriceView final : public Component {
 public:
  void Set(views::BattleResource resource, int price);  // a price of 0 isn't shown

  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  void Redraw() const;

  Ref<Label> _priceText;
  bool _showIcon = false;
  bool _enoughAutoUpdates = false;

  views::BattleResource _resource{};
  int _price = -1;
  bool _enough = true;
};

}  // namespace game::widgets
