/*
 * Keeps one battle record for the whole process and turns it into analytics properties. The
 * profile setters and the battle's trackers write into the object that BattleStats returns, and
 * FillInBattleProperty reads it back, after taking the battle time and the victory points from the
 * running session. Nested structures are turned into JSON text first, so each travels as a single
 * property. Reset has to come before the profiles of a new battle, because enemies are appended to
 * those already there.
 */
#include "telemetry/analytics/battle_analytics.h"

#include <algorithm>

#include "platform/core/format.h"
#include "platform/lockstep_view/session_runner.h"
#include "protomodel/cards/nation_name.h"
#include "simulation/flow/teams.h"
#include "telemetry/analytics/analytics_properties.h"
#include "telemetry/metrics/metric_json.h"

namespace game {
namespace {

constexpr int kFractionBits = 16;

// A level below 1 is raised to 1, so a profile whose level was left at 0 reports level 1.
BattleAnalytics::NationStatsData NationOf(const BattleAnalytics::ProfileData& profile) {
  return {profile.SelectedNation, profile.CurrentRating, std::max(1, profile.SelectedNationLevel)};
}

// The keys become text because JSON names must be strings: a count of 2 under the key 0 gives
// {"0":2}.
template <class Key>
std::string CountsJson(const std::map<Key, int>& counts) {
  JsonObjectText object;
  for (const auto& [key, count] : counts) object.Add(Format("{0}", key), count);
  return object.Text();
}

const lockstep::Session* RunningGame() {
  const auto runner = lockstep::SessionRunner::Default();
  return runner && runner->IsRunning() ? &runner->Game() : nullptr;
}

int GetTimeInBattleInSeconds() {
  const auto* const game = RunningGame();
  // The shift rounds down, so negating before and after makes it round up: a raw 65537, just over
  // one second, becomes -65537, then -2, then 2, while 65536 stays 1.
  return game ? static_cast<int>(-(-game->VerifiedFrame().GameTime().raw >> kFractionBits)) : 0;  // rounded up
}

int GetDeltaVictoryPoints() {
  const auto* const game = RunningGame();
  if (!game || game->LocalPlayers().empty()) return 0;
  const auto& frame = game->VerifiedFrame();
  // A side with no valid team keeps its starting value of -1, and among several enemy teams the
  // last one counts. With 12 own points against 9 the result is 3; a fraction is rounded down, so
  // -0.5 becomes -1.
  simulation::FP own = -1, enemy = -1;
  for (const auto& team : frame.Globals<simulation::Globals>().teams)
    if (team.IsValid())
      (simulation::IsPlayerInTeam(frame, game->LocalPlayers()[0], team.index) ? own : enemy) = team.state.victoryPoints;
  return static_cast<int>((own - enemy).raw >> kFractionBits);
}

}  // namespace

void BattleAnalytics::ButtonClicked::Visit(Fields& fields) {
  fields("selectAllVisible", selectAllVisible);
  fields("selectAll", selectAll);
  fields("selectUnit", selectUnit);
  fields("selectFromPanel", selectFromPanel);
  fields("selectFrame", selectFrame);
  fields("deselect", deselect);
  fields("miniMap", miniMap);
  fields("message", message);
  fields("retreat", retreat);
  fields("disband", disband);
  fields("singleTapMovementOn", singleTapMovementOn);
  fields("singleTapMovementOff", singleTapMovementOff);
  fields("vibrationOn", vibrationOn);
  fields("vibrationOff", vibrationOff);
  fields("limitUnits", limitUnits);
}

void BattleAnalytics::CardStatsData::Visit(Fields& fields) {
  fields("lvl", lvl);
  fields("subLvl", subLvl);
  fields("mastery", mastery);
  fields("rec", rec);
  fields("missed", missed);
  fields("dmgTotal", dmgTotal);
  fields("dmgBuilding", dmgBuilding);
  fields("dmgUnit", dmgUnit);
  fields("totalLifetime", totalLifetime);
}

// The record is only ever written, and analytics spell nations their own way.
void BattleAnalytics::NationStatsData::Visit(Fields& fields) {
  auto spelled = protomodel::cards::NationName(name);
  fields("name", spelled);
  fields("rating", rating);
  fields("level", level);
}

void BattleAnalytics::CapturedStatsData::Visit(Fields& fields) {
  fields("captured", captured);
  fields("total", total);
}

void BattleAnalytics::CapturedStats::Visit(Fields& fields) {
  fields("supplyDrops", supplyDrops);
  fields("resourcePoints", resourcePoints);
  fields("strategyPoints", strategyPoints);
  fields("covers", covers);
}

void BattleAnalytics::SupplyGainStats::Visit(Fields& fields) {
  fields("supplyGainDrop", supplyGainDrop);
  fields("supplyGainTotal", supplyGainTotal);
}

BattleAnalytics& BattleAnalytics::BattleStats() {
  static BattleAnalytics current;
  return current;
}

// Assigns over the same object, which brings back the defaults, such as the zero entries of
// enemyCount, but drops the map nodes: a pointer to a deck entry must not be kept across this
// call.
void BattleAnalytics::Reset() { BattleStats() = {}; }

void BattleAnalytics::SetPlayerProfileData(const ProfileData& profile) {
  BattleStats().playerNation = NationOf(profile);
  // Replaces the whole general, including the skill counts, so this has to run before skill uses
  // are counted.
  BattleStats().general = {profile.GeneralId, std::max(1, profile.GeneralLevel)};
}

void BattleAnalytics::AddEnemyProfileData(const std::string& id, const std::optional<ProfileData>& profile,
                                          bool isBot) {
  auto& record = BattleStats();
  // The id is kept even without a profile, so enemyId and enemyNation can't be matched by index:
  // of three enemies with the second profile missing, the nation at index 1 belongs to the third.
  record.enemyId.push_back(id);
  if (!profile) return;
  record.enemyNation.push_back(NationOf(*profile));
  ++record.enemyCount[isBot ? "bot" : "player"];
}

void BattleAnalytics::SetAllyProfileData(const std::string& id, const std::optional<ProfileData>& profile) {
  if (!profile) return;
  BattleStats().allyNation = NationOf(*profile);
  BattleStats().allyId = id;
}

void BattleAnalytics::FillInBattleProperty(AnalyticsProperties& properties) {
  // Both values are read afresh and become 0 when no session is running, so the call has to come
  // before the session ends.
  battleTime = GetTimeInBattleInSeconds();
  deltaPoints = GetDeltaVictoryPoints();
  JsonObjectText generalJson, buildingsJson;
  generalJson.Add("name", general.name).Add("lvl", general.lvl).AddJson("skills", CountsJson(general.skills));
  for (const auto& [id, counts] : buildingStats) buildingsJson.AddJson(id, CountsJson(counts));
  properties.Add("battleMode", battleMode)
      .Add("battleTime", battleTime)
      .Add("avgZoom", avgZoom)
      .Add("buttonClicked", ToMetricJson(buttonClicked))
      .Add("deck", ToMetricJson(deck))
      .Add("enemyId", ToMetricJson(enemyId))
      .Add("enemyNation", ToMetricJson(enemyNation))
      .Add("enemyLeftCount", enemyLeft)
      .Add("enemyDisconnectCount", enemyDisconnectCount)
      .Add("enemyCount", ToMetricJson(enemyCount))
      .Add("playerDisconnectCount", playerDisconnectCount)
      .Add("enemyTimeLeft", enemyTimeLeft)
      .Add("deltaPoints", deltaPoints)
      .Add("enemyType", enemyType)
      .Add("playerNation", ToMetricJson(playerNation))
      .Add("general", generalJson.Text())
      .Add("mapName", mapName)
      .Add("tierUnlockTime", CountsJson(tierUnlockTime))
      .Add("capturedStat", ToMetricJson(capturedStat))
      .Add("buildingStats", buildingsJson.Text())
      .Add("skins", ToMetricJson(skins))
      .Add("allyType", allyType)
      .Add("allyId", allyId)
      .Add("allyLeft", allyLeft)
      .Add("allyTimeLeft", allyTimeLeft)
      .Add("allyNation", ToMetricJson(allyNation))
      .Add("matchId", matchId)
      .Add("supplyGain", ToMetricJson(supplyGain))
      .Add("supplySpend", ToMetricJson(supplySpend))
      .Add("captureOrder", captureOrder)
      .Add("unitAsCoverUsages", unitAsCoverUsages);
}

// The three signals that the map starts with are written even when nobody used them.
std::string BattleAnalytics::MapSignalsJson() const { return CountsJson(mapSignals); }

}  // namespace game
