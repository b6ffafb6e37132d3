/*
 * Runs the screen after a battle, from the report of the match to the way out. OnStart reports the
 * match, then opens the window or, on return from a sub-screen, takes up the loaded one, and
 * subscribes to its buttons and to the profile. Handlers end the state by settling _exit, for
 * which Execute waits; only the way to the lobby unloads the battle. What must outlast a visit to
 * a sub-screen, such as the outcome, the players and the use of the ad, is kept in the session's
 * Current and not in the state.
 */
#include "features/game_over/game_over_state.h"

#include <algorithm>

#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/session/battle_unload_tools.h"
#include "battle/session/session_context.h"
#include "features/game_over/game_over.h"
#include "features/game_over/graphs_state.h"
#include "features/game_over/match_players.h"
#include "features/game_over/mvp_offer.h"
#include "features/game_over/units_statistics_state.h"
#include "framework/locators/battle_services.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "meta/server/operations/begun_match.h"
#include "platform/core/call_safely.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/lobby_states.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/shop_states.h"
#include "ui/windows/hooks.h"
#include "ui/windows/ui_service.h"

namespace game::game_over {
namespace {

using Page = AnimatedGameOverUIView::Page;

const LoggerOf<GameOverState> s_log;

// The profile's last battle may still be an earlier one, hence the comparison of ids. A profile
// without a last battle has no rewards, so the answer is false.
bool IsRewardMultipliable() {
  const auto profile = MetaServer::Profile();
  const auto& battle = profile->gameInfo.OrEmpty().lastBattle.OrEmpty();
  return battle.matchId == BegunMatchId() && !battle.rewardsDoubled && !battle.rewards.empty();
}

// The result has to arrive, however long that takes, and a wheel alone doesn't say so. Where the line is lost, another
// window does.
Task<MatchOutcome> WaitForOutcome(Task<MatchOutcome> outcome) {
  constexpr std::chrono::seconds kLongestSilence{5};
  auto start = GameTime::SinceStart();
  co_await WaitUntil([&] {
    // The silence is counted only while the player is authenticated: if that happens at second 8,
    // the popup comes at second 13, unless the outcome is there first.
    if (!MetaServer::IsAuthenticated()) start = GameTime::SinceStart();
    return outcome.IsDone() || GameTime::SinceStart() - start > kLongestSilence;
  });
  if (outcome.IsDone()) co_return co_await outcome;

  // The pointer serves as a sign of life and its value is never read. It is moved into the popup's
  // callback, which becomes its sole owner; a copy kept here would stop isShown from ever
  // expiring, and the Hide below could then close a popup that belongs to somebody else.
  auto use = std::make_shared<bool>();
  const std::weak_ptr isShown = use;  // until the player closes the popup, or somebody else fills it
  UIServiceCritical::Get<WidgetPopupInfo>()->InitLocalizedText("GameOver/RESULT_WAITS_TITLE", "GameOver/RESULT_WAITS",
                                                               "Common/CONFIRM_COMMON", [use = std::move(use)] {});
  UIServiceCritical::Show<WidgetPopupInfo>(true).Forget();
  co_await outcome.Ended();
  if (!isShown.expired()) UIServiceCritical::Hide<WidgetPopupInfo>(true).Forget();
  co_return co_await outcome;
}

int CalculateCompletedQuestCount() {
  const auto& profile = *MetaServer::Profile();
  const auto& config = *MetaServer::Config();
  return profile.dailyQuestsSession.OrEmpty().GetReadyToTakeRewardCount(profile, config) +
         BattlePassOps::GetCurrentNotClaimedWeeklyQuests(profile, config);
}

}  // namespace

// Reporting the same match object again changes nothing, so a return from a sub-screen keeps the
// outcome, the players and the ad flags. A new match replaces them all. The subscription is noted
// now, so that Reopen can tell whether it was bought afterwards.
void GameOverSession::Report(std::shared_ptr<const MatchData> match) {
  if (Current.match == match) return;
  Current = {.match = match, .wasSubscriptionActive = IsSubscriptionActive()};
  Current.outcome = GameOverUtils::ProcessMatchResult(std::move(match));
}

GameOverState::GameOverState(std::shared_ptr<Resolver> resolver, std::shared_ptr<GameOverSession> session,
                             std::shared_ptr<MatchRewardMultiplierWithAdController> rewardMultiplier,
                             std::shared_ptr<AfterBattleAdController> afterBattleAd,
                             std::shared_ptr<MvpOfferProvider> mvpOffers,
                             std::shared_ptr<session::ISessionContextProvider> sessionContext,
                             std::shared_ptr<session::IProfileSnapshotCreator> snapshots,
                             std::shared_ptr<IGameOverObserver> observer,
                             std::shared_ptr<IFeatureControlSystem> featureControl)
    : _resolver(std::move(resolver)),
      _session(std::move(session)),
      _rewardMultiplier(std::move(rewardMultiplier)),
      _afterBattleAd(std::move(afterBattleAd)),
      _mvpOffers(std::move(mvpOffers)),
      _sessionContext(std::move(sessionContext)),
      _snapshots(std::move(snapshots)),
      _observer(std::move(observer)),
      _featureControl(std::move(featureControl)) {}

Task<> GameOverState::OnStart(GameOverStatePayload payload, ResourcesPtr, ChildrenPtr, CancellationToken token) {
  _payload = std::move(payload);
  try {
    _session->Report(_payload.MatchData);
    _sessionContext->IncrementBattlesCounter();
    CallSafely([this] { _observer->FireGameOver(*_payload.MatchData); });
    // Open sets the players and Report clears them for a new match, so their presence means that
    // this match has been opened before.
    co_await (Current().players ? Reopen() : Open(token));
    _rewardMultiplier->Attach(_payload.MatchData->matchState.battleMode, _view,
                              [this] { return IsDoubleRewardAvailable(); });
    ListenToWindow();
    ListenToSubScreenButtons();
    ListenToProfile();
  } catch (const std::exception& error) {
    // A cancelled state passes the exception on. Other failures lead to the lobby, so that the
    // player isn't left without a window; _view may still be null then.
    token.ThrowIfCancelled();
    s_log.Error("The result of the battle can't be shown: {0}", error.what());
    LeaveForLobby();
  }
}

Task<> GameOverState::Open(CancellationToken token) {
  const auto match = _payload.MatchData;
  // The token is taken before the waits, so that the check after them concerns this battle and not
  // one begun meanwhile.
  const auto battle = BattleServices::GetBattleCancellationToken();
  const auto players = Current().players = New<MatchPlayers>(match);
  {
    // The waiting screen lives until the end of this block, so it covers the loading and the
    // filling, and goes before the window is shown.
    const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    auto outcome = co_await WaitForOutcome(Current().outcome);
    co_await WaitPatiently(players->LoadInvitations()).Ended();
    _view = co_await UIService::PreloadWindow<AnimatedGameOverUIView>();
    battle.ThrowIfCancelled();  // The window shows what only a loaded battle can tell.
    players->SetBlocks(_view->Fill(MakeModel(std::move(outcome))));
  }
  _view->ShowView(token, true).Forget();
  _view->PlayJingle(GameOverUtils::GetGameResult(*match));

  const auto action = _view->SocialActionSelector().CurrentSocialActionType();
  players->OfferAction(action);
  if (action == SocialActionType::AddToFriends) players->ConfirmInvitations().Forget();
}

Task<> GameOverState::Reopen() {
  _view = UIService::TryGetLoadedWindow<AnimatedGameOverUIView>();
  // OnStart catches this and leaves for the lobby.
  if (!_view) throw InvalidOperationException("The window has been unloaded.");
  _view->AnimateReopen();
  // wasSubscriptionActive isn't updated after a purchase, so this holds on each later return too;
  // the check of rewardsDoubled in IsRewardMultipliable ends the repetition.
  if (!Current().wasSubscriptionActive && IsSubscriptionActive()) co_await DoubleReward();
}

// Whoever has subscribed on a sub-screen gets what other subscribers have had with the result. If that fails, the next
// return from a sub-screen tries again.
Task<> GameOverState::DoubleReward() {
  if (!IsRewardMultipliable()) co_return;
  const auto doubled =
      co_await AwaitAnswer([this] { return MetaServer::DoubleMatchReward(_payload.MatchData->matchState); });
  if (HasWorked(doubled) && _view) _view->UpdateRewardsView(doubled.items);
}

GameOverModel GameOverState::MakeModel(MatchOutcome outcome) const {
  const auto& match = *_payload.MatchData;
  auto& players = *Current().players;
  // Lessons don't show the points by which they are won.
  const bool isChapter = GameOverUtils::IsHardTutorialBattle();
  const bool isLessonPassed = isChapter && !match.isDefeat;
  // Made ahead of the model because two fields need it: nation reads the first ally before the
  // list is moved into allies.
  auto allies = players.Allies(outcome.playerRatingDelta);
  return {
      .mode = GameOverUtils::GetGameMode(match.matchState.battleMode),
      .result = GameOverUtils::GetGameResult(match),
      .reasonText = isLessonPassed ? Translate("GameOver/REASON_WIN_LESSON") : GameOverUtils::GetReasonText(match),
      .haveEnemiesWon =
          !match.goesOn && !std::ranges::all_of(match.enemyTeamData, &MatchData::WrappedPlayerData::hasLeft),
      .isReopen = _payload.IsReopening,
      .isChapter = isChapter,
      .nation = allies.empty() ? MetaServer::Profile()->SelectedNation() : allies.front().Nation,
      .allies = std::move(allies),
      .enemies = players.Enemies(outcome.opponentRatingDelta),
      .progressions = Progressions(),
      .addedItems = std::move(outcome.items),
      .ratingDelta = outcome.playerRatingDelta,
      .ownSide = match.playerTeamData,
  };
}

// Progress is measured from the profile as it was before the battle. Without a snapshot the
// present profile stands in for it.
std::vector<Progression> GameOverState::Progressions() const {
  const auto before = _snapshots->GetProfileBeforeBattle();
  return CalculateProgressions(before ? *before : *MetaServer::Profile(), *_featureControl);
}

void GameOverState::Listen(Event<>& event, std::function<void()> handler) {
  _subscriptions.push_back(event.Subscribe([this, handler = std::move(handler)] {
    const auto self = SharedOf(this);  // the handler may end the state
    handler();
  }));
}

void GameOverState::ListenToWindow() {
  Listen(_view->OnContinueClick, [this] { OnContinueClick(); });
  Listen(_view->OnReturnClick, [this] { _view->SwitchState(Page::Result).Forget(); });
  Listen(_view->OnWatchAdClick, [this] { WatchAd().Forget(); });
  Listen(_view->OnCloseClick, [this] {
    // Whoever has asked for the rewarded ad during this match is spared the interstitial, even if
    // that ad failed: WatchAd takes back isAdUsed but not hasAskedForAd.
    if (!Current().hasAskedForAd) _afterBattleAd->TryShowInterstitial();
    LeaveForLobby();
  });
  _subscriptions.push_back(_view->SocialActionSelector().OnSwitchSocialActionType.Subscribe(
      [this](SocialActionType type) { Current().players->OfferAction(type); }));
}

void GameOverState::ListenToSubScreenButtons() {
  Listen(_view->OnPlayerStatisticsClick,
         [this] { LeaveForSubScreen(GoTo<UnitsStatisticsState>(_resolver, {_payload.MatchData, Current().players})); });
  Listen(_view->OnGraphsClick, [this] {
    _graphsViewIsNew.SetValue(false);
    LeaveForSubScreen(GoTo<GameOverGraphsState>(_resolver, {_payload.MatchData, _payload.LocalPlayerId}));
  });
  Listen(_view->OnQuestsClick,
         [this] { LeaveForSubScreen(GoTo<IBattlePassWindowState>(_resolver, {.OpenOnQuestsPage = true})); });
  Listen(_view->OnMvpOfferClick, [this] {
    LeaveForSubScreen(GoTo<IOffersState>(
        _resolver,
        {.Model = _mvpOffers->MvpOffer(), .Source = Type::Of<AnimatedGameOverUIView>(), .AwaitOfferHide = false}));
  });
  _view->SetGraphsNewMarkVisibility(_graphsViewIsNew.Value());
}

void GameOverState::ListenToProfile() {
  // Subscribed ahead of the first UpdateViewWithNewProfile, so that a change of offer raised by
  // its RefreshMvpOffer already reaches the view.
  Listen(_mvpOffers->OfferChanged, [this] {
    _view->SetMVPOfferActive(_mvpOffers->MvpOffer() != nullptr, _mvpOffers->MvpUnitId(), _mvpOffers->Discount());
  });
  _subscriptions.push_back(FollowProfile(this, [this] { UpdateViewWithNewProfile(); }));
  UpdateViewWithNewProfile();
}

void GameOverState::UpdateViewWithNewProfile() {
  OfferSubscription();
  _view->SetCompletedQuestsCount(CalculateCompletedQuestCount());
  _view->UpdateWaitingRewards(Progressions());
  _mvpOffers->RefreshMvpOffer(MetaServer::Profile()->Id(),
                              _payload.MatchData->matchStatistics.matchStatistics.OrEmpty());
}

void GameOverState::OfferSubscription() {
  // This runs at each change of the profile. Without ending the old subscription first, a player
  // who has just subscribed would still be offered it on a click.
  _subscriptionOffer.End();
  if (!IsSubscriptionActive())
    _subscriptionOffer = _view->OnSubscriptionClick.Subscribe([this] {
      const auto self = SharedOf(this);
      LeaveForSubScreen(GoTo<IBuySubscriptionState>(_resolver));
    });
  _view->UpdateOfferedButtons();
}

bool GameOverState::IsDoubleRewardAvailable() const {
  const auto& match = *_payload.MatchData;
  return !IsSubscriptionActive() && IsRewardMultipliable() && !Current().isAdUsed && !match.matchState.isTraining &&
         !match.isDefeat;
}

void GameOverState::OnContinueClick() {
  if (!GameOverUtils::IsHardTutorialBattle()) return _view->SwitchState(Page::Rewards).Forget();
  const auto bootcamp = BattleManagerStatePayload::On(BattleManagerStatePayload::Tab::Bootcamp);
  LeaveForLobby(GoTo<IBattleManagerState>(_resolver, bootcamp));
}

// An ad that breaks off, or brings nothing, leaves the player his chance.
Task<> GameOverState::WatchAd() {
  // The flag is set before the first wait, so a second click while the ad is running returns here.
  if (std::exchange(Current().isAdUsed, true)) co_return;
  Current().hasAskedForAd = true;
  const auto match = _payload.MatchData;
  // By the end of the ad the player may have left for the lobby, which empties Current, or begun
  // another match; its flags must not be touched then.
  if (co_await _rewardMultiplier->ShowAdAndMultiplyMatchReward(match->matchState) || Current().match != match)
    co_return;
  // Cleared before the button is updated, because IsDoubleRewardAvailable, which the multiplier
  // was given in OnStart, reads it.
  Current().isAdUsed = false;
  _rewardMultiplier->UpdateRewardMultiplyButton(_rewardMultiplier->IsAdsAvailable());
}

// The window and the battle stay loaded, so that Reopen can find them. The first exit counts:
// TrySetResult leaves a settled _exit as it is.
void GameOverState::LeaveForSubScreen(InstructionPtr instruction) {
  Unsubscribe();
  _exit.TrySetResult(Exit{std::move(instruction)});
}

void GameOverState::LeaveForLobby(InstructionPtr firstScreen) {
  Unsubscribe();
  _exit.TrySetResult(Exit{GoTo<IRootLobbyState>(_resolver, {std::move(firstScreen)}), true});
}

// OnStart may have settled _exit already, after a failure; the wait then ends at once. The battle
// is unloaded before the instruction is returned, so the lobby doesn't start beside it.
Task<InstructionPtr> GameOverState::Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) {
  const auto exit = co_await WithCancellation(_exit.Task(), std::move(token));
  if (exit.unloadsBattle) co_await UnloadAll();
  co_return exit.instruction;
}

Task<> GameOverState::UnloadAll() {
  if (_view) _view->Unload();
  // Forgets the match, so the next report starts afresh and a WatchAd still waiting sees that its
  // match is over.
  Current() = {};
  if (const auto camera = camera::HomeCameraController::Instance()) camera->SetActiveInput(true);
  const auto battle = BattleServices::Get<battle::IBattleModeProvider>();
  if (!battle) return CompletedTask();  // Somebody else has unloaded it.
  return session::BattleUnloadTools::UnloadBattleAndLoadMeta(battle->CurrentMapName,
                                                             lockstep::SessionRunner::Default());
}

Task<> GameOverState::OnStop(CancellationToken) {
  // Both exits have unsubscribed by now; this serves a state that is stopped without one, as by
  // cancellation.
  Unsubscribe();
  return CompletedTask();
}

void GameOverState::Unsubscribe() {
  _subscriptions.clear();
  _subscriptionOffer.End();
  // The multiplier holds a callback that captures this state, so it has to be released along with
  // the subscriptions.
  _rewardMultiplier->Unload();
}

}  // namespace game::game_over
