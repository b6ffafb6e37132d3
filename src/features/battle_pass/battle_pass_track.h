#pragma once

#include <functional>
#include <memory>
#include <string>

#include "features/battle_pass/battle_pass_level_item.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/widgets/pooled_scroll.h"

namespace game::battle_pass {

// The battle pass's page of rewards: a column for each level, and one behind them that restarts a finished pass.
class UIBattlePassRewardsWidget final : public Component {
 public:
  Event<> RestartClicked;
  Event<> LevelPurchaseAsked;               // the player has to confirm it
  AsyncEvent<bool, int> TakeRewardClicked;  // of the premium track or not, and the level
  AsyncEvent<> TakeAllRewardsClicked;

  // Shows the present profile. Only another season, level, purchase or language builds the track anew.
  void UpdateView();
  void BeginAnew() { _contents = {}; }  // at the first reward that waits, or else the present level
  void ScrollRewardsToElement(int elementIndex) { _levels.ScrollTo(elementIndex, _scrollMaxTime); }
  Task<> BuyLevelAsync();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { UpdateView(); }
  void OnDisable() override { _levels.StopScrolling(); }
  void OnFrame() override { UpdateScrollButtonsState(); }

 private:
  // The contents for which the track was built.
  struct Contents {
    std::string passId;
    int level = -1;
    bool isPurchased = false;
    std::string language;
    bool operator==(const Contents&) const = default;
  };
  static Contents Present();

  void UpdateScrollButtonsState();
  static void Fade(Ref<CanvasGroup> button, bool isShown, float seconds);
  void ScrollToCurrent();
  Task<> OnBuyClicked();
  void ShowBoughtLevel();

  Ref<InfiniteScrollRect> _infiniteScroll;
  Ref<UIBattlepassProgressItemsPool> _progressItemsPool;
  Ref<UIButton> _leftButton;
  Ref<UIButton> _rightButton;
  Ref<Label> _leftButtonText;
  Ref<Label> _rightButtonText;
  Ref<UIButton> _battlePassCollectAllButton;
  float _scrollMaxTime = 2;
  float _arrowFadeTime = 0.2f;
  std::string _levelUpSoundPath = "event:/JINGLES/BattlepassLevelUp";

  PooledScroll<UIBattlepassProgressItem> _levels;
  Contents _contents;
  OneAtATime _purchase;
};

}  // namespace game::battle_pass
