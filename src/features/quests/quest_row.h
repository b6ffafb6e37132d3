#pragma once

#include <functional>
#include <string>

#include "features/quests/daily_quests.h"
#include "framework/pools/local_pool.h"
#include "platform/ui/image.h"
#include "ui/items/item_picture.h"
#include "ui/widgets/button.h"

namespace game::quests {

class WatchAdsButton;

enum class QuestRowState : std::uint8_t {
  InProgress,
  Ready,
  NeedsPass,  // completed, but its reward is for owners of the pass
  Collected,
  Locked,
};

struct QuestRowModel {
  std::string questId;
  std::string title;  // these two are terms
  std::string description;
  std::string icon;  // empty while the quest is a secret
  int progress = 0;  // may go beyond the need
  int need = 0;
  ShownReward reward;
  QuestRowState state = QuestRowState::InProgress;
  bool isNew = false;
  bool isPremium = false;
  std::function<Task<>()> onCollect;
  std::function<void()> onSkip;     // empty where the quest can't be skipped
  std::function<void()> onBuyPass;  // empty where the pass can't be bought
};

// A quest with what can be done about it, on every page of quests.
class QuestRow final : public Component {
 public:
  void Show(QuestRowModel model);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> Collect();
  void BuyPass();
  void Skip();

  Ref<Image> _icon;
  Ref<Sprite> _lockedIcon;
  Ref<Label> _titleText;
  Ref<Label> _descriptionText;
  Ref<Image> _progressFill;
  Ref<Label> _completedText;
  Ref<GameObject> _reward;
  Ref<MetaItemImage> _rewardIcon;
  Ref<Label> _amountText;
  Ref<GameObject> _premiumMark;
  Ref<GameObject> _flagNew;
  Ref<GameObject> _readyFrame;
  Ref<GameObject> _collectedState;
  Ref<GameObject> _lockedState;
  Ref<UIButton> _collectButton;
  Ref<UIButton> _buyBattlePassButton;
  Ref<UIButton> _skipQuestButton;
  Ref<WatchAdsButton> _watchAdsButton;
  QuestRowModel _model;
};

class QuestRowPool final : public BaseLocalPool<QuestRow> {};

}  // namespace game::quests
