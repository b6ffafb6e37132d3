// The state that follows every battle: it shows the result, and leads back to the lobby.
#pragma once

#include <memory>
#include <vector>

#include "battle/session/match_reporter.h"
#include "features/game_over/game_over_utils.h"
#include "features/game_over/game_over_window.h"
#include "framework/storage/player_prefs_wrap.h"
#include "platform/storage/player_keys.h"
#include "ui/routes/battle_states.h"

namespace game {
class IFeatureControlSystem;
}
namespace game::session {
class IProfileSnapshotCreator;
class ISessionContextProvider;
}  // namespace game::session

namespace game::game_over {

class IGameOverObserver;
class MatchPlayers;
class MvpOfferProvider;

// The last match, as it is known before its result is shown. It survives a visit to a sub-screen, after which the state
// machine makes the state anew.
class GameOverSession final : public Implements<session::IMatchReporter> {
 public:
  struct Visit {
    std::shared_ptr<const MatchData> match;
    Task<MatchOutcome> outcome;             // as the backend tells it
    std::shared_ptr<MatchPlayers> players;  // null until the result is shown
    bool wasSubscriptionActive = false;     // when the battle ended
    bool hasAskedForAd = false;             // which spares him the interstitial, whatever came of the ad
    bool isAdUsed = false;                  // or running
  };

  GameOverSession() = default;

  void Report(std::shared_ptr<const MatchData> match) override;

  Visit Current;
};

// The battle stays loaded until the player leaves for the lobby. Whatever fails on the way to the window leads there
// too. It is no WindowState, whose window ends with it: this one stays while the player visits a sub-screen.
class GameOverState final : public Implements<IGameOverState> {
 public:
  GameOverState(std::shared_ptr<Resolver> resolver, std::shared_ptr<GameOverSession> session,
                std::shared_ptr<MatchRewardMultiplierWithAdController> rewardMultiplier,
                std::shared_ptr<AfterBattleAdController> afterBattleAd, std::shared_ptr<MvpOfferProvider> mvpOffers,
                std::shared_ptr<session::ISessionContextProvider> sessionContext,
                std::shared_ptr<session::IProfileSnapshotCreator> snapshots,
                std::shared_ptr<IGameOverObserver> observer, std::shared_ptr<IFeatureControlSystem> featureControl);

  Task<> OnStart(GameOverStatePayload payload, ResourcesPtr, ChildrenPtr, CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override;
  Task<> OnStop(CancellationToken) override;

 private:
  struct Exit {
    InstructionPtr instruction;
    bool unloadsBattle = false;
  };

  Task<> Open(CancellationToken token);
  Task<> Reopen();
  Task<> DoubleReward();
  GameOverModel MakeModel(MatchOutcome outcome) const;
  std::vector<Progression> Progressions() const;
  void ListenToWindow();
  void ListenToSubScreenButtons();
  void ListenToProfile();
  void Listen(Event<>& event, std::function<void()> handler);
  void Unsubscribe();

  bool IsDoubleRewardAvailable() const;
  void UpdateViewWithNewProfile();
  void OfferSubscription();
  void OnContinueClick();
  Task<> WatchAd();
  void LeaveForSubScreen(InstructionPtr instruction);
  void LeaveForLobby(InstructionPtr firstScreen = nullptr);
  Task<> UnloadAll();

  GameOverSession::Visit& Current() const { return _session->Current; }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<GameOverSession> _session;
  const std::shared_ptr<MatchRewardMultiplierWithAdController> _rewardMultiplier;
  const std::shared_ptr<AfterBattleAdController> _afterBattleAd;
  const std::shared_ptr<MvpOfferProvider> _mvpOffers;
  const std::shared_ptr<session::ISessionContextProvider> _sessionContext;
  const std::shared_ptr<session::IProfileSnapshotCreator> _snapshots;
  const std::shared_ptr<IGameOverObserver> _observer;
  const std::shared_ptr<IFeatureControlSystem> _featureControl;
  PlayerPrefsWrapBool _graphsViewIsNew{KeyOfPlayer("GraphsViewIsNewMarkSaveKey"), true, nullptr, true};
  GameOverStatePayload _payload;
  Ref<AnimatedGameOverUIView> _view;
  TaskCompletionSource<Exit> _exit;
  std::vector<Subscription> _subscriptions;
  Subscription _subscriptionOffer;
};

}  // namespace game::game_over
