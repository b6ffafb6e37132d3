// The battle pass: a season's ladder of levels with a free and a premium reward each, and its weekly quests.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "meta/items/item.h"
#include "meta/rules/quests.h"
#include "platform/core/date_time.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

struct BattlePassConstants {
  static constexpr std::string_view PremiumItemId = BattlePassPremiumItem::PassPremiumId;
  static constexpr std::string_view LevelItemId = BattlePassLevelItem::PassLevelId;
};

// An operation that fails says why in the log, and leaves the pass as it was. Those that are named like a call of the
// backend return that call's result.
class BattlePassOps : public QuestHolder<BattlePassOps> {
 public:
  using Season = protomodel::battlepass::BattlePassConfig;
  using Weeks = decltype(protomodel::battlepass::BattlePass::weeks);
  using Error = std::optional<std::string>;  // empty after a success

  template <class Response>
  struct Reward {
    Items items;
    Response::Result result;
  };

  // Seasons.
  static std::shared_ptr<const Season> GetConfig(const Config& config, std::string_view passId);  // null when unknown
  static bool IsActive(const Season& season);
  static bool IsActive(const Season& season, std::int64_t now);
  static bool IsActive(const Config& config, std::string_view passId);
  static std::string GetActiveFamily(const Config& config);  // "NONE" when no season runs
  // A fresh pass takes an initial season; a restarted one takes the season for what the player had bought.
  static const Season* ChooseSuitable(const Profile& profile, const Config& config, const Season* oldSeason,
                                      std::string_view family, bool fresh);
  static Error InitializeNew(Profile& profile, const Config& config, const Season* oldSeason, std::string_view family,
                             bool fresh);
  // Moves the player to the running season. The rewards that were reached in the old one are granted.
  static void Update(Profile& profile, const Config& config);
  static void CompleteOld(Profile& profile, const Season& season, const Config& config);
  static void Reset(Profile& profile);
  // Restarts a premium pass that has reached its top level, after granting the rewards that still wait.
  static protomodel::rpc::RefreshBattlePassResponse::Result Refresh(Profile& profile, const Config& config);

  // Points and levels. A match returns its points as an item token, or nothing when the pass has gained none.
  static std::optional<std::string> ProcessMatchEnd(Profile& profile, const Config& config, bool win);
  static auto ProcessWin(Profile& profile, const Config& config) { return ProcessMatchEnd(profile, config, true); }
  static auto ProcessLose(Profile& profile, const Config& config) { return ProcessMatchEnd(profile, config, false); }
  static int IncBattlesCount(Profile& profile, const Season& season, std::int64_t now);
  static std::int64_t WithBonus(std::int64_t points, const Profile& profile, const Config& config);  // of subscribers
  static void AddPassPoints(Profile& profile, const Config& config, int delta);
  static protomodel::rpc::BuyBattlePassLevelResponse::Result AddPassLevels(Profile& profile, const Config& config,
                                                                           int delta, bool forFree);
  static bool ApplyLevelItem(Profile& profile, const Config& config, int amount);

  // The premium track.
  static protomodel::rpc::PurchaseBattlePassResponse::Result PreparePurchase(const Profile& profile,
                                                                             const Config& config,
                                                                             std::string_view passId,
                                                                             std::string_view productId);
  static void Purchase(Profile& profile, const Config& config, const Season& season, bool advanced, bool superb);
  static bool ApplyPremiumItem(Profile& profile, const Config& config);

  // The rewards of the levels. The counts pass over skins that the player owns already.
  static Reward<protomodel::rpc::TakeBattlePassRewardResponse> GetBlockReward(Profile& profile, const Config& config,
                                                                              int level, bool premium);
  static Items TakeAllAvailableBattlePassRewards(Profile& profile, const Season& season, const Config& config);
  static int GetAvailableRewardsCount(const Profile& profile, const Config& config);
  static int GetFirstRewardOrCurrentLevelIndex(const Profile& profile, const Config& config);

  // Weeks are counted from 0, and begin at midnight UTC of the day on which the season starts.
  static int CurrentWeekIndex(std::string_view passId, const Config& config);  // -1 for an unknown season
  static bool IsWeekAvailable(const Season& season, int week);
  static DateTime GetWeekUnlockTime(const Season& season, int week);

  // Weekly quests. Unless the generation is hard, it keeps the quests that the player has begun and not cashed.
  struct GeneratedWeeks {
    Weeks weeks;
    Error error;
  };
  static GeneratedWeeks GenerateWeeksQuests(const Config& config, const Season& season,
                                            const protomodel::battlepass::BattlePass& pass, bool hard);
  // Gives the weeks of the running season that have no quest of the configuration any more those that are in it now.
  // Where a quest may be in any week, it does so only while none has any.
  static void FollowWeeks(Profile& profile, const Config& config);
  // Grants the reward. The caller records the quest in its week's `completedQuests`.
  static Reward<protomodel::rpc::TakeWeeklyQuestRewardResponse> GetQuestReward(Profile& profile, const Config& config,
                                                                               int week, std::string_view questId);
  static std::shared_ptr<const protomodel::quest::WeeklyQuestConfig> GetWeeklyQuestConfig(const Profile& profile,
                                                                                          const Config& config,
                                                                                          int week,
                                                                                          std::string_view questId);
  static void MarkWeeklyQuestsAsOld(Profile& profile, const Config& config);
  static int GetCurrentNotClaimedWeeklyQuests(const Profile& profile, const Config& config);
  static void Advance(const NeedReport& report, Profile& profile, const Config& config);

 private:
  // Returns the season of the player's pass, or logs under the operation's name why there is none.
  static const Season* FindSeason(const Profile& profile, const Config& config, std::string_view operation);
};

}  // namespace game
