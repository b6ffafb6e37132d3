// The record of the current battle, which everything in a battle adds to and the battle's events report:
//
//   ++BattleAnalytics::BattleStats().buttonClicked.retreat;
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/object.h"
#include "protomodel/cards/common.proto.h"
#include "simulation/flow/player_statistics.h"
#include "telemetry/analytics/signal_type.h"

namespace game {

class AnalyticsProperties;

enum class EnemyType : std::uint8_t { NotAvailable, Bot, Player };
enum class AllyType : std::uint8_t { None, Random, Friend, Bot };
enum class Win : std::uint8_t { None, True, False, Surrender };

struct BattleAnalytics {
  struct ButtonClicked {
    int selectAllVisible = 0;
    int selectAll = 0;
    int selectUnit = 0;
    int selectFromPanel = 0;
    int selectFrame = 0;
    int deselect = 0;
    int miniMap = 0;
    int message = 0;
    int retreat = 0;
    int disband = 0;
    int singleTapMovementOn = 0;
    int singleTapMovementOff = 0;
    int vibrationOn = 0;
    int vibrationOff = 0;
    int limitUnits = 0;
    void Visit(Fields& fields);
  };
  struct CardStatsData {
    int lvl = 0;
    int subLvl = 0;
    int mastery = 0;
    int rec = 0;     // squads recruited
    int missed = 0;  // times that a squad called for attention
    int dmgTotal = 0;
    int dmgBuilding = 0;
    int dmgUnit = 0;
    int totalLifetime = 0;  // seconds
    void Visit(Fields& fields);
  };
  struct NationStatsData {
    protomodel::cards::Nation name{};
    int rating = 0;
    int level = 0;
    void Visit(Fields& fields);
  };
  struct GeneralStatsData {
    std::string name;
    int lvl = 0;
    std::map<int, int> skills;  // uses by slot
  };
  struct CapturedStatsData {
    int captured = 0;
    int total = 0;
    void Visit(Fields& fields);
  };
  struct CapturedStats {
    CapturedStatsData supplyDrops;
    CapturedStatsData resourcePoints;
    CapturedStatsData strategyPoints;
    CapturedStatsData covers;
    void Visit(Fields& fields);
  };
  struct SupplyGainStats {
    int supplyGainDrop = 0;
    int supplyGainTotal = 0;
    void Visit(Fields& fields);
  };
  // The part of a player's battle profile that the record needs.
  struct ProfileData {
    protomodel::cards::Nation SelectedNation{};
    int CurrentRating = 0;
    int SelectedNationLevel = 0;
    std::string GeneralId;
    int GeneralLevel = 0;
  };

  static BattleAnalytics& BattleStats();  // stays current until the next Reset
  static void Reset();
  static void SetPlayerProfileData(const ProfileData& profile);
  static void AddEnemyProfileData(const std::string& id, const std::optional<ProfileData>& profile, bool isBot);
  static void SetAllyProfileData(const std::string& id, const std::optional<ProfileData>& profile);
  static void IncrementMapSignalUsage(SignalType type) { ++BattleStats().mapSignals[type]; }
  void IncrementBuildingStat(const std::string& id, int specialisation) { ++buildingStats[id][specialisation]; }

  // Takes the time and the victory points from the battle that is running, and adds the record's keys.
  void FillInBattleProperty(AnalyticsProperties& properties);
  std::string MapSignalsJson() const;

  std::string battleMode;  // the mode's label, or "tutorial"
  std::string mapName;
  std::string matchId;
  std::int64_t enemySearchTimeSeconds = 0;
  int battleTime = 0;   // seconds
  int deltaPoints = 0;  // own minus enemy victory points

  NationStatsData playerNation;
  GeneralStatsData general;
  int playerDisconnectCount = 0;

  EnemyType enemyType = EnemyType::NotAvailable;
  std::map<std::string, int> enemyCount = {{"bot", 0}, {"player", 0}};
  std::vector<std::string> enemyId;
  std::vector<NationStatsData> enemyNation;
  int enemyLeft = 0;               // enemies who are disconnected now
  std::int64_t enemyTimeLeft = 0;  // the second of the last disconnect
  int enemyDisconnectCount = 0;

  AllyType allyType = AllyType::None;
  std::string allyId;
  NationStatsData allyNation;
  int allyLeft = 0;
  std::int64_t allyTimeLeft = 0;

  float avgZoom = 0;
  ButtonClicked buttonClicked;
  std::map<std::string, CardStatsData> deck;  // by card id
  std::map<std::string, std::string> skins;
  CapturedStats capturedStat;
  std::optional<std::string> captureOrder;
  std::map<std::string, std::map<int, int>> buildingStats;  // counts by building id and specialisation
  std::map<int, int> tierUnlockTime;                        // seconds by tier
  SupplyGainStats supplyGain;
  simulation::SupplySpendData supplySpend;
  std::map<SignalType, int> mapSignals = {
      {SignalType::Attack, 0}, {SignalType::NeedHelp, 0}, {SignalType::Attention, 0}};
  int unitAsCoverUsages = 0;
};

// The number of messages in the chat before a battle, which the events of the search and the start report.
class ChatMessagesTracker final : public Object {
 public:
  ChatMessagesTracker() = default;

  int LastChannelMessageCount() const { return _count; }
  void Update(int count) { _count = count; }
  void Reset() { _count = 0; }

 private:
  int _count = 0;
};

}  // namespace game
