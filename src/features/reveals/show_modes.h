// The two ways in which the reward widget shows its cards. Each stands beside the widget, and animation events drive
// it.
#pragma once

#include <optional>
#include <vector>

#include "platform/tasks/frame_loop.h"
#include "platform/tasks/latest_load.h"
#include "services/guidance/game_triggers.h"
#include "ui/guidance/need_value_source.h"
#include "ui/items/lootbox_item.h"
#include "ui/routes/reward_states.h"

namespace game {
class CanvasGroup;
class PopupAnimationEvents;
class UIGlowRarityView;
}  // namespace game

namespace game::reveals {

class UILootboxRewardCardsPool final : public BaseLocalPool<UILootboxRewardCard> {};

// The widget's parts, which it lends to its modes.
struct RewardWidgetParts {
  Ref<CanvasGroup> canvasGroup;
  Ref<UIButton> invisibleButton;
  Ref<LootBoxSounds> sounds;
  Ref<Transform> cardsContainer;
  Ref<UILootboxRewardCardsPool> cardsPool;
  Ref<UILootboxItem> finalPanel;  // holds all cards
};

// The panel of all cards, and the way out.
class BaseRewardsShowMode : public Component {
 public:
  // Ends what is left of the reveal before, and fills a card for each item.
  virtual void Init(const RewardWidgetParts& parts, RewardScreenData data);
  virtual Task<> Show();

 protected:
  virtual void OnItemAdded(UILootboxRewardCard& /*card*/) {}
  virtual void OnAllRewardsShown() {}

  void ShowAllRewards();
  bool IsSpecial(const Item& item) const;
  bool MayClose() const { return !_data.isPossibleToClose || _data.isPossibleToClose(); }
  void Close();

  RewardWidgetParts _parts;
  RewardScreenData _data;
  CancellationToken _token;  // Cancelled by the data's token, by the next reveal, and with the widget.
  std::optional<GameTime::Duration> _firstRewardShownAt;
  bool _allRewardsShown = false;

 private:
  void AddItem(const std::shared_ptr<Item>& item);
  Task<> ShowAllRewardCardsAsync(CancellationToken token);

  std::vector<Ref<UILootboxRewardCard>> _cardsInstances;
  LatestLoad _reveal;
  Subscription _cancellation;
  Subscription _onFinalShown;
};

// Opens a lootbox in its own scene, and shows the cards one by one before it shows them all.
class LootboxRewardsShowMode final : public BaseRewardsShowMode, public Implements<INeedValueSource> {
 public:
  ShowingState State() const { return _showingState; }
  int NeedValue() const override { return static_cast<int>(State()); }

  void Init(const RewardWidgetParts& parts, RewardScreenData data) override;
  Task<> Show() override;
  Task<> UnloadLootboxAsync();
  void Visit(Fields& fields) override;

 private:
  void OnAllRewardsShown() override;

  Task<> LoadLootBoxScene();
  void ListenToSlot();
  Task<> ShowFirstReward(CancellationToken token);
  void ShowReward();
  void ApplyGlowSettings(const Item& item);
  void OnInSpawnEdgeFlashEvent();
  void OnInFinishEvent();
  void OnOutFinishEvent();
  void OnTap();
  void Skip();
  void EndWithAllRewards();
  void SetState(ShowingState state);
  void SetCountRewards(int value);

  Ref<GameObject> _lootboxBack;
  Ref<UIButton> _finalButton;
  Ref<UIRewardCardSlot> _currentReward;
  Ref<Label> _countText;
  Ref<GameObject> _counter;
  Ref<UIButton> _skipButton;
  Ref<UIGlowRarityView> _glowRarityView;
  Ref<UILootboxItem> _glowAnimController;
  Ref<Animator> _itemRarityVfx;         // has a trigger for the name of each rarity
  Ref<GameObject> _screenEdgeFlashVfx;  // may be left out

  Ref<GameObject> _camera;  // the one that is off meanwhile
  Ref<GameObject> _activeSceneBefore;
  ShowingState _showingState = ShowingState::None;
  int _countRewards = 0;  // the cards that haven't come in yet
  protomodel::cards::Rarity _itemRarity{};
  std::vector<Subscription> _onButtons;
  std::vector<Subscription> _onSlot;
};

// Shows all cards at once, above the current window. A single card that is new goes to its own reveal instead.
class PopupRewardsShowMode final : public BaseRewardsShowMode {
 public:
  void Init(const RewardWidgetParts& parts, RewardScreenData data) override;
  Task<> Show() override;
  void Visit(Fields& fields) override;

 private:
  void OnItemAdded(UILootboxRewardCard& card) override { card.clickShowsTooltip = false; }

  bool TryShowPopup();
  void OnTap();
  Task<> CloseAsync(CancellationToken token);

  Ref<PopupAnimationEvents> _popup;
  Ref<GameObject> _back;
  Subscription _onTap;
  Subscription _onShowEnd;
};

}  // namespace game::reveals
