// The button below a unit's mastery: the next level's price, the card level that it needs first, or that it is the
// last.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "features/mastery/mastery_level_upgrader.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/widgets/button.h"

namespace game::mastery {

struct MasteryUpgradeButtonsModel {
  enum class State : std::uint8_t { CanUpgrade, MaxLevel, LevelRequired, NotAvailable };

  State ButtonState = State::NotAvailable;
  std::string CardId;
  MasteryUpgradeCostInfo Cost;
  int RequiredLevel = 0;
  std::function<Task<>(std::string cardId)> OnClick;

  bool CanUpgradeNow() const { return ButtonState == State::CanUpgrade && Cost.IsEnoughToUpgrade; }

  // The card may be ahead of the profile's; null for one that the player lacks.
  static MasteryUpgradeButtonsModel Create(const std::string& cardId, const Card* card,
                                           std::function<Task<>(std::string)> onMasteryLevelUpClicked);
};

class MasteryUpgradeButtonsView final : public Component {
 public:
  void Init(MasteryUpgradeButtonsModel model);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _upgradeButton->ClickedAsync.Subscribe(this, &MasteryUpgradeButtonsView::OnUpgradeClick); }

 private:
  Task<> OnUpgradeClick();

  Ref<UIButton> _upgradeButton;
  Ref<Label> _price;
  Ref<Image> _priceIcon;
  Ref<GameObject> _coins;  // the part of the price that comes on top
  Ref<Label> _coinsText;
  Ref<GameObject> _levelRequired;
  Ref<Label> _requiredLevel;
  Ref<GameObject> _maxLevel;
  Color _enoughPointsColor;
  Color _notEnoughPointsColor;
  Ref<Sprite> _masteryIcon;
  Ref<Sprite> _currencyIcon;
  std::string _notEnoughLevelFormatLocale;
  MasteryUpgradeButtonsModel _model;
};

}  // namespace game::mastery
