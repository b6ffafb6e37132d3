/*
 * Turns the verified frame of a decided battle into one MatchData. ExtractMatchData first sorts
 * the participants into the local player's team and the enemies, because both later steps read
 * those lists: the statistics report looks up the local player there, and the match state takes
 * its opponent from there. The report is built under CallSafely and may stay at its defaults,
 * while an exception from the match state reaches the caller. The battle holds ids as hashes, so
 * the participants' snapshots translate them back through the cachers and the config.
 */
#include "battle/statistics/match_data_utils.h"

#include <string>

#include "battle/content/runtime_config_container.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/statistics/hashcode_cachers.h"
#include "framework/logging/log_manager.h"
#include "platform/core/call_safely.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep/session.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/find_by_hash.h"
#include "protomodel/match/match.proto.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/economy_data.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/model/map.h"
#include "simulation/scenario/need.h"

namespace game::statistics {
namespace {

using namespace simulation;
using protomodel::cards::Nation;
using protomodel::tutorial::TutorialBattle;
using protomodel::tutorial::TutorialStage;
using Sources = MatchDataUtils::Sources;

const LoggerOf<MatchDataUtils> s_log;

// A participant without a RuntimePlayer is left out of both lists, and so out of the report and
// the match state.
void FillPlayerDataByTeam(const Frame& frame, PlayerRef localPlayer, MatchData& data) {
  const auto ownTeam = GetPlayerTeamIdx(frame, localPlayer);
  for (const auto [entity, owner, team, statistics] :
       frame.Filter<PlayerComponent, TeamComponent, PlayerStatistics>()) {
    const auto* const setup = frame.PlayerData<RuntimePlayer>(owner.value);
    if (!setup) continue;
    const auto* const bot = frame.Get<Bot>(TryGetBotRef(frame, owner.value));
    (team.index == ownTeam ? data.playerTeamData : data.enemyTeamData)
        .push_back({owner.value, *setup, statistics, bot && bot->isReplacingPlayer});
    // The optional tells whether a value was taken, so a team at 0 points isn't read again for its
    // next player. The last charge can take the points below zero: -3 is stored as 0.
    if (team.index != ownTeam && !data.enemyVictoryPoints)
      data.enemyVictoryPoints = std::max(GetTeam(frame, team.index).state.victoryPoints.ToInt(), 0);
  }
}

// The caller decides what a miss means: MakeSnapshot leaves a card out, but keeps a general or a
// skin with an empty id.
std::optional<std::string> FindId(BaseHashCodeToStringCacher& ids, const char* kind, std::int32_t hash,
                                  const RuntimePlayer& player) {
  auto id = ids.TryGetStringByHashCode(hash);
  if (!id) s_log.Warning("Failed to find {0} by hashcode {1} for playerId: {2}", kind, hash, player.id);
  return id;
}

protomodel::match::PlayerProfileSnapshot MakeSnapshot(const RuntimePlayer& player, const Sources& sources) {
  protomodel::match::PlayerProfileSnapshot snapshot;
  snapshot.rating = player.rating;
  snapshot.nation = static_cast<Nation>(player.nation);
  snapshot.nationLevel = player.nationLevel;
  snapshot.name = player.name;
  snapshot.general.Set().id = FindId(sources.generalIds, "generalId", player.general.idHash, player).value_or("");
  snapshot.general->level = player.general.level;
  // An icon or frame hash that the config doesn't know leaves the field at its default, without a
  // warning.
  if (const auto avatar = TryGetByHashcode(sources.config.profileAvatars, player.icon)) snapshot.icon = avatar->id;
  if (const auto frame = TryGetByHashcode(sources.config.profileFrames, player.frame)) snapshot.frame = frame->id;

  for (const auto& card : player.cards) {
    const auto id = FindId(sources.cardIds, "cardId", card.idHash, player);
    if (!id) continue;
    // The first card with an id wins, and a later one changes neither its levels nor its skin.
    if (snapshot.cards.Find(*id)) {
      // The general's skills may bring in squads that the deck holds too.
      if (!card.isSkill) s_log.Warning("Already has card {0} for playerId: {1}", *id, player.id);
      continue;
    }
    auto& entry = snapshot.cards[*id].Set();
    entry.id = *id;
    entry.level = card.level;
    entry.subLevel = card.subLevel;
    entry.masteryLevel = card.masteryLevel;
    if (card.skinIdHash != IdHash(""))
      entry.skin = FindId(sources.skinIds, "skinId", card.skinIdHash, player).value_or("");
  }
  return snapshot;
}

// FirstBattle has no case here and ends as NoStage; CreateMatchState marks it through
// tutorialBattle instead.
TutorialStage ToTutorialStage(TutorialId tutorialId) {
  switch (tutorialId) {
    case TutorialId::FTUE2: return TutorialStage::FTUE2;
    case TutorialId::ThirdBattle: return TutorialStage::FTUE3;
    case TutorialId::FourthBattle: return TutorialStage::FTUE4;
    case TutorialId::FifthBattle: return TutorialStage::FTUE5;
    default: return TutorialStage::NoStage;
  }
}

protomodel::requests::MatchState CreateMatchState(const Frame& frame, const MatchData& data, std::uint8_t teamIdx,
                                                  const Sources& sources) {
  const auto& provider = sources.battleModeProvider;
  // Throws before anything is built. The call isn't wrapped in CallSafely, so ExtractMatchData
  // fails with it.
  if (provider.BattleMode == battle::BattleMode::None) throw ArgumentOutOfRangeException("BattleMode");
  const auto& config = frame.Setup<RuntimeConfig>();
  const auto tutorialId = static_cast<TutorialId>(config.currentTutorialId);
  // at() throws for an empty enemy list. With several enemies, the first one found gives the
  // opponent's rating and nation.
  const auto& enemy = data.enemyTeamData.at(0).playerData;

  protomodel::requests::MatchState state;
  state.isTraining = provider.IsTraining;
  state.surrender = data.reason == DefeatReason::Surrender;
  state.opponentRating = enemy.rating;
  state.opponentNation = static_cast<Nation>(enemy.nation);
  state.battleMode = battle::BattleModeExtension::ToProtocol(provider.BattleMode);
  state.tutorialBattle = tutorialId == TutorialId::FirstBattle ? TutorialBattle::Hard : TutorialBattle::None;
  state.tutorialStage = ToTutorialStage(tutorialId);
  state.defeatReason = static_cast<std::int32_t>(data.reason);
  state.mapId = frame.Find(config.Map)->scene;
  // The cast drops the fraction: 183.9 seconds become 183.
  state.durationSec = static_cast<std::int32_t>(data.time);
  state.loseTeamId = std::to_string(teamIdx);
  for (const auto* const team : {&data.playerTeamData, &data.enemyTeamData})
    for (const auto& [player, setup, statistics, hasLeft] : *team) {
      if (state.playerStates.Find(setup.id)) continue;  // the statistics log a repeated id
      auto& entry = state.playerStates[setup.id].Set();
      entry.playerId = setup.id;
      entry.teamId = std::to_string(setup.team);
      entry.isBot = setup.activateBot;
      entry.profileSnapshot = MakeSnapshot(setup, sources);
    }
  return state;
}

}  // namespace

MatchData MatchDataUtils::ExtractMatchData(const Session& game, DefeatReason reason, std::uint8_t teamIdx,
                                           const Sources& sources) {
  const auto& frame = game.VerifiedFrame();
  const auto localPlayer = game.LocalPlayers().at(0);
  // teamIdx names the losers, so membership in that team is the local player's defeat. A battle
  // that isn't online counts as one against a bot.
  MatchData data{.reason = reason,
                 .isDefeat = IsPlayerInTeam(frame, localPlayer, teamIdx),
                 .time = ToDouble(frame.GameTime()),
                 .isEnemyBot = !game.IsOnline()};
  FillPlayerDataByTeam(frame, localPlayer, data);
  const bool isFirstTeam = GetPlayerTeamIdx(frame, localPlayer) == 1;
  // The two sides may number the same point differently. The map leads from the number that the
  // local player sees to the one for the first player: a point with 1 for the first and 3 for the
  // second gives [3] = 1 in team 2, and [1] = 1 in team 1.
  for (const auto [entity, point, debiting] : frame.Filter<CapturePoint, VictoryPointsDebiting>())
    data.shownStrategyPoints[isFirstTeam ? point.idForFirstPlayer : point.idForSecondPlayer] = point.idForFirstPlayer;

  // The fields below are set after this call, since its assignment replaces the whole
  // matchStatistics, and so they are there even when it fails.
  CallSafely([&] { data.matchStatistics = CreatePlayerMatchStatistics(frame, localPlayer, data, sources); });
  const auto initialPoints = GetTeam(frame, teamIdx).state.initialVictoryPoints;  // the same for all teams
  data.matchStatistics.battleResultType = static_cast<std::int32_t>(reason);
  data.matchStatistics.won = !data.isDefeat;
  // What the enemy has lost, not what he has left: with 500 points at the start and 120 remaining,
  // 380 is reported.
  data.matchStatistics.opponentVictoryPoints = initialPoints.ToInt() - data.enemyVictoryPoints.value_or(0);
  data.matchState = CreateMatchState(frame, data, teamIdx, sources);
  return data;
}

}  // namespace game::statistics
