// One level of the season on the battle pass's track.
#pragma once

#include <functional>
#include <memory>

#include "framework/pools/local_pool.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "ui/items/reward_slot.h"

namespace game::battle_pass {

// Says what a skin is for, that a crate holds coins, and that a locked reward needs the pass.
class UIBattlepassRewardCard final : public UIRewardCard {
 public:
  bool needToShowBattlePassTextInTooltip = false;
  void Visit(Fields& fields) override;

 private:
  void SetupInfo(const Item& item, bool showShardCounter) override;
  UICardFooterGroup::Types GetFooterLayout(const Item& item, bool showGeneralShards) const override;
  Ref<Sprite> GetFooterIcon(const Item& item) const override;
  void SetupFooterText(const Item& item, bool showGeneralShards) override;
  void ShowTooltip() override;

  Ref<GameObject> _skinBody;
};

// Actions of a level's controls.
struct LevelActions {
  std::function<Task<>()> buyNextLevel;
  std::function<Task<>(bool isPremium, int level)> takeReward;
  std::function<void()> restart;
};

class UIBattlepassProgressItem final : public Component {
 public:
  void Connect(std::shared_ptr<const LevelActions> actions) { _actions = std::move(actions); }
  // The player's level is the one that he sees: it may have been bought a moment ago, which the animation shows.
  void Show(int level, int levelOfPlayer, bool withAnimation);
  void ShowRestart();  // the entry behind the last level
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  struct Connector {
    int level = 0;
    bool isReached = false;
    bool isNext = false;
    bool operator==(const Connector&) const = default;
  };

  void ShowRewards(int levelOfPlayer);
  void ShowConnector(Connector connector, bool withAnimation);
  Task<> BuyNextLevel();
  void Restart() { _actions->restart(); }
  Task<> TakeFree() { return Take(false); }
  Task<> TakePremium() { return Take(true); }
  Task<> Take(bool isPremium);

  Ref<GameObject> _levelView;
  Ref<GameObject> _currentBackplate;
  Ref<GameObject> _highlight;
  Ref<RewardSlot> _freeSlot;
  Ref<RewardSlot> _premiumSlot;
  Ref<IndexItemController> _indexItem;
  Ref<Image> _sliderLeft;
  Ref<Image> _sliderRight;
  Ref<UIButton> _buyNextLevelButton;
  Ref<Label> _costText;
  Ref<GameObject> _restartView;
  Ref<GameObject> _notReachedState;
  Ref<GameObject> _reachedState;
  Ref<UIButton> _restartButton;
  float _slidersFillTime = 0.6f;
  int _level = 0;
  Connector _connector;
  std::shared_ptr<const LevelActions> _actions;
};

class UIBattlepassProgressItemsPool final : public BaseLocalPool<UIBattlepassProgressItem> {};

}  // namespace game::battle_pass
