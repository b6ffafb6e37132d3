/*
 * Turns a finished match into calls to the backend, tutorial steps and analytics, and into the
 * texts and modes that the result window shows. ProcessMatchResult is the way in: it branches to
 * the victory or the defeat path, waits for the backend's outcome, and only then sends the battle
 * statistics. An ordinary victory is also written to local storage before it is reported.
 * TellLastVictory reads that record at start and again when another player logs in, and reports
 * the victory once more if the profile still shows that battle as not completed.
 */
#include "features/game_over/game_over_utils.h"

#include <limits>

#include "battle/content/engine_db.h"
#include "battle/content/runtime_config_container.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/rts_game.h"
#include "battle/launch/bot_profile_creator.h"
#include "battle/session/gameplay_stopwatch.h"
#include "features/game_over/game_over.h"
#include "framework/locators/battle_services.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/storage/data_provider.h"
#include "meta/events/meta_events.h"
#include "meta/needs/need_event_sender.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "meta/server/operations/begun_match.h"
#include "platform/core/call_safely.h"
#include "platform/core/container.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_keys.h"
#include "protomodel/clock.h"
#include "protomodel/match/match.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_step_data.h"
#include "telemetry/analytics/battle_analytics.h"
#include "telemetry/analytics/engagement_events.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game::game_over {
namespace {

using simulation::DefeatReason;
using simulation::TutorialId;
using MatchPtr = std::shared_ptr<const MatchData>;

const LoggerOf<GameOverUtils> s_log;

// ProcessVictory passes this count to the backend along with an ordinary win.
int BotsAmount() {
  const auto& container = battle::RuntimeConfigContainerAsset::Of(battle::EngineDB::Assets());
  return static_cast<int>(container.botComplexityConfigurationData.dynamicComplexityBots.size());
}

Task<MatchOutcome> CompleteHardTutorialBattle(MatchPtr match, battle::BattleDescription battle) {
  const auto profile = MetaServer::Profile();
  // Asked before the backend hears of this win, so that the event goes out for a player who has
  // won nothing yet and not when a chapter is replayed later.
  if (profile->gameInfo.OrEmpty().battlesWon == 0) {
    s_log.Information("Hard tutorial finished");
    ZellAnalytics::EngagementEvent(EngagementEvents::hardTutorialFinished);
  }
  // Only winning the chapter that is next in line moves the player on. With chapter 3 next,
  // winning 3 makes it 4, while winning 1 again leaves it at 3.
  if (const int chapter = battle.TutorialBattleNumber; profile->clientInfo.OrEmpty().nextTutorialChapter == chapter)
    MetaServer::ModifyClientInfo([chapter](auto& info) { info.nextTutorialChapter = chapter + 1; });
  return MetaServer::CompleteTutorialBattle(battle.TutorialBattleId, match->matchStatistics);
}

// KeepVictory writes under this key and TellVictoryOfPlayer reads under it, so both have to build
// it here.
std::string VictoryKey() { return KeyOfPlayer("LastVictory"); }

// For the player's next login, if the game is closed before the backend has answered.
void KeepVictory(const MatchData& match) {
  protomodel::rpc::WinMatchRequest victory;
  victory.matchId = BegunMatchId();
  victory.EndMatchParameters = match.matchStatistics;
  victory.matchState = match.matchState;
  // The write isn't waited for, so it doesn't hold up the report to the backend that follows.
  GlobalServices::Get<IDataProvider>()->SetAsync(VictoryKey(), protomodel::ToJson(victory)).Forget();
}

void TellVictoryOfPlayer() {
  CallSafely([] {
    const auto kept = GlobalServices::Get<IDataProvider>()->Get<std::string>(VictoryKey());
    // Nothing has been kept for this player.
    if (kept.empty()) return;
    const auto victory = protomodel::FromJson<protomodel::rpc::WinMatchRequest>(kept, true);
    const auto profile = MetaServer::Profile();
    const auto& battle = profile->gameInfo.OrEmpty().lastBattle.OrEmpty();
    // The kept record isn't deleted after use. This check is what stops a victory from being told
    // again: the profile's last battle must be the same match and must still be open.
    if (battle.completed || battle.matchId != victory.matchId) return;
    auto state = victory.matchState.OrEmpty();
    state.matchId = victory.matchId;
    // A live victory passes isEasyGame and BotsAmount() as the last two arguments. The record
    // holds neither, so fixed values take their place.
    MetaServer::WinMatch(victory.EndMatchParameters.OrEmpty(), std::move(state), false, std::numeric_limits<int>::max())
        .Forget();
  });
}

Task<MatchOutcome> ProcessVictory(MatchPtr match) {
  MetaServer::ModifyClientInfo([](auto& info) { ++info.battlesBot; });
  // Read before the first wait, while the battle's stopwatch is still there to be asked.
  const bool isEasyGame = session::GameplayStopwatch::Instance()->IsEasyGame() && !launch::BotSettingsContainer::IsFTUE;
  NeedEventSender::SendNeedEvent(simulation::NeedType::BattleFinished);

  const auto battle = BattleServices::Get<battle::IBattleModeProvider>();
  const bool isHardTutorial = GameOverUtils::IsHardTutorialBattle();
  const auto tutorials = TutorialController::Instance();
  // A hard tutorial battle is left out here, as CompleteHardTutorialBattle looks after its
  // progress.
  if (!isHardTutorial && tutorials->CurrentTutorial && tutorials->CurrentTutorial->completeTutorialOnBattleWin)
    tutorials->FinishCurrentTutorialImmediately(true);

  MatchOutcome outcome;
  if (isHardTutorial) {
    outcome = co_await CompleteHardTutorialBattle(match, *battle);
  } else if (TutorialController::IsCompleted(TutorialId::FirstBattle, true) &&
             !TutorialController::IsCompleted(TutorialId::FTUE2, true)) {
    // The player is between two tutorials: FirstBattle is done and FTUE2 isn't. A win then counts
    // as the hard tutorial battle, even though this battle isn't marked as one, and like the
    // branch above it isn't kept for a later login.
    outcome =
        co_await MetaServer::CompleteTutorialBattle(protomodel::tutorial::TutorialBattle::Hard, match->matchStatistics);
    ZellAnalytics::EngagementEvent(EngagementEvents::hardTutorialFinished);
  } else {
    // Kept before the call, since the game may be closed while the call is waiting.
    KeepVictory(*match);
    outcome = co_await MetaServer::WinMatch(match->matchStatistics, match->matchState, isEasyGame, BotsAmount());
  }

  // This comes after the wait, so if the backend call throws, the soft tutorial stays where it
  // was.
  if (battle->IsSoftTutorial)
    MetaServer::ModifyClientInfo(
        [next = battle->TutorialBattleNumber + 1](auto& info) { info.nextSoftTutorialGame = next; });
  co_return outcome;
}

Task<MatchOutcome> ProcessDefeat(MatchPtr match) {
  const auto battle = BattleServices::Get<battle::IBattleModeProvider>();
  // Unlike a victory, a defeat isn't kept locally, and the need event and the tutorial wait for
  // the backend's answer.
  auto outcome = co_await MetaServer::LoseMatch(match->matchStatistics, match->matchState);
  NeedEventSender::SendNeedEvent(simulation::NeedType::BattleFinished);

  const auto tutorials = TutorialController::Instance();
  // A tutorial that asks to be closed on a loss is finished as not completed, except in a tutorial
  // battle, where it stays open.
  if (tutorials->CurrentTutorial && tutorials->CurrentTutorial->closeTutorialOnBattleLose &&
      !battle->IsTutorialBattle())
    tutorials->FinishCurrentTutorialImmediately(false);
  co_return outcome;
}

// Surrender counts only when the local side gave up. If the enemy surrenders, isDefeat is false
// and the result is a plain win.
Win WinOf(const MatchData& match) {
  if (!match.isDefeat) return Win::True;
  return match.reason == DefeatReason::Surrender ? Win::Surrender : Win::False;
}

void ProcessStatistics(const MatchData& match, lockstep::PlayerRef localPlayer) {
  const auto& unitsByPlayer = match.matchStatistics.matchStatistics.OrEmpty().unitsStatisticsByPlayer;
  // A reference to the shared record, not a copy: the supply figures below are written into it,
  // and the gain is added to what it already holds. Running this twice for one match would count
  // the supply twice.
  auto& record = BattleAnalytics::BattleStats();
  BattleFinishData finish{.reason = match.reason};
  for (const auto* const team : {&match.playerTeamData, &match.enemyTeamData})
    for (const auto& [player, data, statistics, hasLeft] : *team) {
      // Players of both teams go into the list. One without unit statistics gets the card id of an
      // empty entry.
      finish.players.push_back(
          {unitsByPlayer.Get(data.id).OrEmpty().MostValuableCardId, data.team, player == localPlayer});
      if (player != localPlayer) continue;
      record.supplyGain.supplyGainTotal += statistics.supplyCollected.ToInt();
      record.supplySpend = statistics.supplySpend;
    }
  ZellAnalytics::BattleFinish(record, WinOf(match), finish);
}

}  // namespace

Task<MatchOutcome> GameOverUtils::ProcessMatchResult(MatchPtr match) {
  // The battle may be unloaded by the time the backend answers.
  const auto localPlayer = BattleServices::Get<battle::IRTSGame>()->Player();
  // If this throws, no statistics are sent. The coroutine holds its own pointer to the match, so
  // the data outlives the wait.
  auto outcome = co_await (match->isDefeat ? ProcessDefeat(match) : ProcessVictory(match));
  ProcessStatistics(*match, localPlayer);
  co_return outcome;
}

GameResult GameOverUtils::GetGameResult(const MatchData& match) {
  return match.isDefeat ? GameResult::Defeat : GameResult::Victory;
}

GameMode GameOverUtils::GetGameMode(protomodel::requests::BattleMode battleMode) {
  using protomodel::requests::BattleMode;
  // Every mode other than these two is shown with the solo layout.
  const bool isTeams = battleMode == BattleMode::PvpMode2X2 || battleMode == BattleMode::CustomPvpMode2X2;
  return isTeams ? GameMode::Double : GameMode::Solo;
}

std::string GameOverUtils::GetReasonText(const MatchData& match) {
  // The reason is the same for both sides, so the verdict picks the wording: a surrender reads as
  // REASON_LOSE_SURRENDER for the side that lost and as REASON_WIN_SURRENDER for the other.
  const bool lost = match.isDefeat;
  switch (match.reason) {
    case DefeatReason::OutOfPoints:
      return Translate(lost ? "GameOver/REASON_LOSE_POINTS" : "GameOver/REASON_WIN_POINTS");
    case DefeatReason::LostBuildings:
      return Translate(lost ? "GameOver/REASON_LOSE_BUILDINGS" : "GameOver/REASON_WIN_BUILDINGS");
    case DefeatReason::Surrender:
      return Translate(lost ? "GameOver/REASON_LOSE_SURRENDER" : "GameOver/REASON_WIN_SURRENDER");
    default: return Translate("GameOver/REASON_NONE");
  }
}

// False as well when there is no battle mode provider. A soft tutorial is a tutorial battle too,
// and is ruled out explicitly.
bool GameOverUtils::IsHardTutorialBattle() {
  const auto battle = BattleServices::Get<battle::IBattleModeProvider>();
  return battle && battle->IsTutorialBattle() && !battle->IsSoftTutorial;
}

void TellLastVictory(Resolver& services) {
  TellVictoryOfPlayer();
  // Players may change while the client runs, and a call that still waits ends with its player's login.
  LastPlayer player;
  // The result is dropped because the call is made for what it stores. It has to come before the
  // lambda copies the player, or the first login event of the same player would look like a change
  // and tell the victory again.
  player.IsReplacedBy(*MetaServer::Profile());
  MetaServer::Subscribe<AuthenticatedEvent>(services.Resolve<IGameOverObserver>().get(),
                                            [player](const AuthenticatedEvent& event) mutable {
                                              if (player.IsReplacedBy(*event.profile)) TellVictoryOfPlayer();
                                            });
}

bool IsSubscriptionActive() {
  return MetaServer::Profile()->GetSubscriptionStatus(protomodel::SynchronizedNow(), false);
}

}  // namespace game::game_over
