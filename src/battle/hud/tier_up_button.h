// The button that buys one tier of the economy, shows the upgrade's progress and calls it off.
#pragma once

#include <array>
#include <optional>

#include "battle/hud/selectable_button.h"
#include "battle/widgets/battle_frame.h"

namespace game {
class TierTooltipView;
class UIButton;
class UIObject;
}  // namespace game

namespace game::widgets {
class UIBattlePriceView;
}

namespace game::hud {

// The look of one state, which is active only while that state is current. It has the parts that its state needs.
class TierUpButtonState final : public Component {
 public:
  Ref<UIButton> button;
  Ref<UIButton> cancelButton;
  Ref<widgets::UIBattlePriceView> price;
  Ref<Image> progress;

  void Visit(Fields& fields) override;
};

// With "_doubleClick" a first tap selects and explains, and the second one acts.
class UITierUpDoubleTapButton final : public SelectableButton {
 public:
  void Init(const widgets::LocalBattle& battle, int tier, bool anyCardsInTier);
  void UpdateInternal(const widgets::LocalBattle& battle);

  int Tier() const { return _tier; }
  BattleButtonState CurrentState() const { return _currentState; }

  void Upgrade();
  void Cancel();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  bool IsSelected() const;
  bool IsInProgress() const;
  BattleButtonState StateFor(const widgets::LocalBattle& battle) const;
  void ChangeState(BattleButtonState state);
  void ShowState();
  void ShowProgress(float progress);
  void Unselect() override;

  void OnClick();
  void ShowStandaloneTooltip();
  void HideStandaloneTooltip();

  std::array<Ref<TierUpButtonState>, 8> _states;  // in the order of BattleButtonState; null for one without a look
  Ref<UIObject> _uiObject;
  std::vector<Ref<GameObject>> _lockedObjects;
  Ref<Image> _generalProgressBar;
  Ref<TierTooltipView> _tierTooltip;
  int _updateFrequencyInFrames = 4;
  bool _doubleClick = true;
  Vector3 _tooltipOffset{0, 100, 0};
  std::string _tierUnlockedSound = "event:/UI/BuildingComplete";

  int _tier = 0;
  int _cost = 0;
  bool _anyCardsInTier = false;
  BattleButtonState _currentState = BattleButtonState::Locked;
  widgets::EveryNthTick _updates;
  // Until these ticks the button believes in its own last command, which the battle may not have run yet.
  int _upgradeExpectedUntil = 0;
  int _cancelExpectedUntil = 0;
};

}  // namespace game::hud
