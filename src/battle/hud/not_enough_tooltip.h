// The tooltip that says why a control that was pressed can't be used.
#pragma once

#include <string>

#include "battle/views/game_appearance.h"
#include "platform/scene/component.h"

namespace game {
class Animator;
class Label;
class UIButton;
}  // namespace game

namespace game::hud {

// One serves the whole HUD. Its animator's state "Show" lets it appear and fade.
class UITooltipNotEnoughBattleResources final : public Component {
 public:
  static Ref<UITooltipNotEnoughBattleResources> Instance();

  void Show(views::BattleResource resource, const Transform& placement);  // does nothing without a resource

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  std::string MessageFor(views::BattleResource resource) const;

  Ref<Animator> _animator;
  Ref<Label> _text;
  std::string _term;  // its {0} is the resource's name
  std::string _supplyTerm;
  std::string _ammoTerm;
  std::string _teampointsTerm;
  std::string _cooldownTerm = "WidgetTooltips/COOLDOWN_HINT";
};

// Where the tooltip appears when one of the buttons is clicked.
class UITooltipNotEnoughPlacement final : public Component {
 public:
  views::BattleResource resource{};  // what is missing, if anything

  void Click();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  std::vector<Ref<UIButton>> _buttons;
};

}  // namespace game::hud
