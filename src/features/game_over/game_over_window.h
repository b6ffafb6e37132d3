// The window after a battle. It has two pages: the result with the players, and the rewards with the progress.
#pragma once

#include <string>
#include <vector>

#include "features/game_over/battle_ads.h"
#include "features/game_over/game_over_utils.h"
#include "features/game_over/player_block_view.h"
#include "features/game_over/progression_calculators.h"
#include "platform/animation/animator.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/windows/light_window.h"

namespace game {
class SoundEmitter;
}

namespace game::game_over {

class GameOverRewardView;
class MVPOfferView;
class ProgressionListView;
class UIGameOverBattleStatistics;

// Shows and hides one page. A show or a hide that begins cancels the one before.
class GameOverWindowAnimator final : public Component, public Implements<IAnimationListener> {
 public:
  bool Victory = false;
  bool Reopen = false;  // the page has been seen, and skips its entrance
  bool Tutorial = false;

  bool IsShown() const { return _shown; }
  void SetCurrent(bool isCurrent);  // at once
  Task<> PlayShowAnimation();
  Task<> PlayHideAnimation();

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 private:
  Task<> Play(AnimationId trigger, bool endsShown);

  Ref<Animator> _animator;
  bool _shown = false;
  LatestLoad _playing;
};

struct GameOverModel {
  GameMode mode{};
  GameResult result{};
  std::string reasonText;
  bool haveEnemiesWon = false;  // Not while the battle goes on without the player, nor if they have all left it.
  bool isReopen = false;
  bool isChapter = false;
  protomodel::cards::Nation nation{};  // of the rating card
  std::vector<PlayerBlockViewModel> allies;
  std::vector<PlayerBlockViewModel> enemies;
  std::vector<Progression> progressions;
  Items addedItems;
  int ratingDelta = 0;
  std::vector<MatchData::WrappedPlayerData> ownSide;
};

class AnimatedGameOverUIView final : public LightUIWindow<AnimatedGameOverUIView>,
                                     public Implements<IAdAndRewardsView> {
 public:
  enum class Page : std::uint8_t { Result, Rewards };

  Event<> OnContinueClick;
  Event<> OnReturnClick;
  Event<> OnWatchAdClick;
  Event<> OnSubscriptionClick;
  Event<> OnGraphsClick;
  Event<> OnQuestsClick;
  Event<> OnPlayerStatisticsClick;
  Event<> OnMvpOfferClick;

  // Turns to the result page. Returns the blocks of the layout that fits the mode and the result.
  PlayerBlocksById Fill(const GameOverModel& model);
  void PlayJingle(GameResult result);
  void Unload();

  Task<> SwitchState(Page page);
  void AnimateReopen();         // the rewards page, without its entrance
  void TryShowGameOverState();  // back from the rewards page

  SocialActionSelectorViewBase& SocialActionSelector() const { return *_socialActionSelectorView; }
  void UpdateRewardsView(const Items& addedItems) override;
  void UpdateAdButtonState(bool isShown) override;
  void SetMVPOfferActive(bool isActive, const std::string& unitId, int discount);
  void SetGraphsNewMarkVisibility(bool isVisible);
  void SetCompletedQuestsCount(int count);
  void UpdateWaitingRewards(const std::vector<Progression>& progressions);
  // Shows the buttons for quests and the subscription only while their events have listeners.
  void UpdateOfferedButtons();

  // From the rewards the close key leads back to the result, and from there nowhere.
  bool CanCloseByEsc() const override;
  bool OutlastsOpener() const override { return false; }
  void OnCloseKey() override { TryShowGameOverState(); }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  // The players' layout for one mode and result.
  struct PlayerBlock {
    GameMode mode{};
    GameResult result{};
    Ref<PlayerBlocksView> view;
    void Visit(Fields& fields);
  };

  void SetState(Page page);
  Task<> ShowRewardsPage();
  void ShowGains(bool isChapter);

  Ref<UIButton> _continueButton;
  Ref<UIButton> _exitButton;
  Ref<UIButton> _returnButton;
  Ref<UIButton> _subscriptionButton;
  Ref<UIButton> _openGraphsButton;
  Ref<GameObject> _openGraphsNewMark;
  Ref<UIButtonWithNumericNotificator> _questsButton;
  Ref<UIButton> _playerStatisticsButton;
  std::vector<Ref<Label>> _battleReasonTexts;
  std::vector<PlayerBlock> _playerBlocks;
  std::vector<Ref<GameObject>> _enemiesHaveWon;  // the marks of a team that has beaten the player's
  Ref<GameObject> _jointTotals;                  // says that the totals are those of two players
  Ref<SoundEmitter> _victoryJingle;
  Ref<SoundEmitter> _defeatJingle;
  Ref<SocialActionSelectorViewBase> _socialActionSelectorView;
  Ref<UIGameOverBattleStatistics> _battleStatistics;
  Ref<GameOverWindowAnimator> _resultPage;
  Ref<GameOverWindowAnimator> _rewardsPage;
  Ref<GameOverRewardView> _gameOverRewardView;
  Ref<ProgressionListView> _progressionListView;
  Ref<MVPOfferView> _offerView;
  std::vector<Ref<GameObject>> _details;  // of the result page, which chapters go without
  Ref<Transform> _gains;
  Ref<Transform> _chapterGains;  // where they stand after a chapter

  Page _page = Page::Result;
  OneAtATime _leavingPage;
  CancellationTokenSource _operations;
};

}  // namespace game::game_over
