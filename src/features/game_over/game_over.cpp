/*
 * Wires the screens after a battle into the container and lets the achievements hear of the
 * result. RegisterGameOver announces the component classes of the windows and then the controllers
 * and services behind them. The observer registered there subscribes the achievements check to its
 * own event, so raising that event passes on the outcome and the decks' card levels.
 */
#include "features/game_over/game_over.h"

#include "battle/contracts/battle_profile_holder.h"
#include "battle/session/session_context.h"
#include "features/game_over/card_statistics_views.h"
#include "features/game_over/game_over_analytics_handler.h"
#include "features/game_over/game_over_reward_view.h"
#include "features/game_over/game_over_state.h"
#include "features/game_over/graphs_state.h"
#include "features/game_over/mvp_offer.h"
#include "features/game_over/progression_views.h"
#include "features/game_over/result_widgets.h"
#include "features/game_over/units_statistics_state.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"
#include "framework/state_machine/state_runner.h"
#include "services/ads/ads_manager.h"
#include "services/integrations/achievements_checker.h"
#include "ui/input/ui_input_actions.h"

namespace game::game_over {
namespace {

// Reads the profiles from the battle's services while OnGameOver is being raised, so the event has
// to come before the battle is unloaded.
void CheckAchievements(const MatchData& match) {
  const auto profiles = BattleServices::Get<battle::BattleProfileHolder>();
  const auto player = profiles->PlayerProfile();
  std::vector<AchievementsChecker::CardLevels> enemies;
  // Whoever has another team index is an enemy; teammates are left out. Two against two gives two
  // entries.
  for (const auto& profile : profiles->CachedBattleProfiles())
    if (profile->teamIdx != player->teamIdx) enemies.push_back(profile->cardLevels);
  GlobalServices::Get<AchievementsChecker>()->OnGameOver(!match.isDefeat, player->cardLevels, enemies);
}

class GameOverObserver final : public Implements<IGameOverObserver> {
  // Subscribed on construction and held as a member, so the check lasts as long as the observer.
  const Subscription _achievements = OnGameOver.Subscribe(&CheckAchievements);
};

}  // namespace

void RegisterGameOver(ContainerBuilder& builder) {
  ComponentClasses::Register<AnimatedGameOverUIView, GameOverWindowAnimator, GameOverRewardView,
                             UIGameOverRatingRewardCard, UIGameOverRewardCardView, UIGameOverRewardCardPool,
                             UIWatchAdCard, ProgressionListView, ProgressionView, ProgressionViewPool, MVPOfferView>();
  ComponentClasses::Register<PlayerBlocksView, PlayerBlockView, SocialActionView, SocialActionViewWithTooltip,
                             SocialActionSelectorViewBase, SocialActionSelectorView, SocialActionSelectorViewDivided>();
  ComponentClasses::Register<PlayersStatisticsWindow, PlayerSelectorView, CardsListView, CardView,
                             CardStatisticsView>();
  ComponentClasses::Register<GameOverGraphsWindow, Chart, TimelineRow, TimelineMark>();
  ComponentClasses::Register<UIGameOverBattleStatistics, PlayerInfoBlock, TutorialSlotView>();

  RegisterController<GameOverState>(builder);
  RegisterController<UnitsStatisticsState>(builder);
  RegisterController<GameOverGraphsState>(builder);
  // Reachable by its interface alone, as the class is local to this file.
  builder.Register<GameOverObserver>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<GameOverSession>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
  builder.Register<GameOverAnalyticsHandler>(Lifetime::Singleton);
  builder.Register<MvpOfferProvider>(Lifetime::Singleton);
  // Transient, because the controller keeps the view, the condition and the subscription of
  // whoever attached it; a shared instance would mix up two screens.
  builder.Register<MatchRewardMultiplierWithAdController>(Lifetime::Transient);
  builder.Register<AfterBattleAdController>(Lifetime::Transient);
}

}  // namespace game::game_over
