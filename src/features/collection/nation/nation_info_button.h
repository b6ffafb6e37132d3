// The button that leads to a nation's screen. It tells the player's level there, and how many rewards wait.
#pragma once

#include <functional>
#include <vector>

#include "ui/widgets/button.h"

namespace game::collection {

struct NationInfoButtonModel {
  std::function<void()> OnClicked;
  int NationLevel = 0;
  int RewardsAmount = 0;  // that wait to be taken
};

class NationInfoButtonView final : public Component {
 public:
  void Init(NationInfoButtonModel model);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();

  std::vector<Ref<UIButton>> _buttons;
  std::vector<Ref<Label>> _nationLevelTexts;
  Ref<Label> _rewardsText;
  Ref<GameObject> _hasRewardsState;
  Ref<GameObject> _defaultState;
  std::function<void()> _onClicked;
};

}  // namespace game::collection
