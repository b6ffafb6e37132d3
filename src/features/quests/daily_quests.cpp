/*
 * Gives the lists of daily quests their order, renews the quests when they are due and works out
 * the amount of a reward for this player.
 */
#include "features/quests/daily_quests.h"

#include <tuple>

#include "framework/utils/stable_sort.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/daily_quest_ops.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quest_config.h"
#include "protomodel/quest/daily_quests_session.h"
#include "ui/items/item_facts.h"

namespace game::quests {

using protomodel::quest::QuestState;

std::vector<std::string> DailyQuestSorter::SortQuests(const protomodel::quest::DailyQuestsSession& session,
                                                      const protomodel::config::Config& config) {
  std::vector<std::string> ids;
  // An id that the config lacks is left out, so At finds each one in the comparison below and in
  // callers that use the same config.
  for (const auto& [id, quest] : session.quests)
    if (config.dailyQuests.Find(id)) ids.push_back(id);
  // Those that were collected stand at the end, in the reverse order.
  StableSortBy(ids, [&](const std::string& id) {
    constexpr int kCompulsory = 4;
    const int complexity = config.dailyQuests.At(id)->complexity;
    const bool isCollected = session.GetQuestState(id, config) == QuestState::RewardCollected;
    const int direction = isCollected ? -1 : 1;
    // Smaller tuples come first, and false precedes true. Progress of 0.5 gives -0.5 and stands
    // before 0; with equal progress the complexity decides, where the compulsory 4 counts as 0 and
    // precedes 1. For collected quests both signs turn, so among equals the compulsory come last.
    return std::tuple(isCollected, -session.GetQuestProgression(id, config) * static_cast<float>(direction),
                      (complexity == kCompulsory ? 0 : complexity) * direction);
  });
  return ids;
}

Task<int> DailyQuestController::TryRefreshDailyQuests() {
  if (DailyQuestOps::NeedToRefresh(*MetaServer::Profile(), *MetaServer::Config()))
    co_await MetaServer::RefreshDailyQuests();
  // Asked after the renewal; milliseconds are cut to whole seconds, 59999 to 59.
  co_return DailyQuestOps::GetRemainTime(*MetaServer::Config()) / 1000;
}

ShownReward ShownReward::Of(std::string_view reward) {
  const auto config = MetaServer::Config();
  const auto item = FirstItemOf(reward);
  if (!item) return {};
  if (!item->As<PassPointsItem>()) return {item, item->Amount};
  return {item, BattlePassOps::WithBonus(item->Amount, *MetaServer::Profile(), *config)};
}

}  // namespace game::quests
