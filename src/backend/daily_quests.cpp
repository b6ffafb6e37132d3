/*
 * Fills a player's session with quests once a day and moves their steps on after a battle.
 * RenewDailyQuests replaces the whole session and then calls AddDailyQuest for each quest wanted,
 * which needs that session to exist. CountBattle needs it too, so a renewal has to come before the
 * first battle is counted.
 */
#include "backend/daily_quests.h"

#include <vector>

#include "backend/players.h"
#include "protomodel/clock.h"
#include "protomodel/quest/daily_quest_config.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/quest/need_config.h"
#include "protomodel/quest/quest_progression.h"
#include "protomodel/quest/quest_step_progression.h"
#include "protomodel/subscription/subscription.proto.h"

namespace game {
namespace {

using protomodel::kDay;
using protomodel::quest::NeedType;

// The needs that the game's content has quests for.
int CountOf(NeedType need, const protomodel::requests::MatchStatistics& statistics) {
  switch (need) {
    case NeedType::WonBattle: return statistics.won ? 1 : 0;
    case NeedType::SquadCreated: return statistics.createdUnitsAmount;
    case NeedType::SquadDestroyed: return statistics.killedUnitsAmount;
    case NeedType::BuildingBuilt: return statistics.createdBuildingAmount;
    case NeedType::StrategicPointCaptured: return statistics.strategicPointsCapturedAmount;
    case NeedType::SkillActivated: return statistics.skillActivatedCount;
    default: return 0;
  }
}

}  // namespace

void RenewDailyQuests(const Config& config, Profile& profile) {
  const auto& settings = *config.dailyQuestSettings;
  // The day turns at refreshTime: with that at three hours after midnight, 02:00 still belongs to
  // the day before and 03:00 starts the new one.
  const auto dayOf = [&](std::int64_t time) { return (time - settings.refreshTime) / kDay; };
  if (profile.dailyQuestsSession && dayOf(profile.dailyQuestsSession->startTime) == dayOf(Now())) return;
  profile.dailyQuestsSession = protomodel::quest::DailyQuestsSession();
  profile.dailyQuestsSession->startTime = Now();
  const int counts[] = {settings.easyQuestCount, settings.mediumQuestCount, settings.hardQuestCount,
                        settings.compulsoryQuestCount, config.subscriptionSettings->bonusDailyQuestsCount};
  // The place in the list is the complexity asked for, from 1 to 5, so the order of the counts
  // matters.
  for (int complexity = 1; const int count : counts) {
    for (int i = 0; i < count; ++i) AddDailyQuest(complexity, config, profile);
    ++complexity;
  }
}

std::string AddDailyQuest(int complexity, const Config& config, Profile& profile) {
  auto& quests = profile.dailyQuestsSession->quests;
  const auto league = profile.LeagueIdx(config);
  std::vector<std::string> others;
  // A quest needs a reward for the player's league and must not be in the session yet. When such
  // quests run out, the player gets fewer than the settings ask for.
  for (const auto& [id, quest] : config.dailyQuests)
    if (quest->complexity == complexity && quest->leagueRewards.Find(league) && !quests.Find(id)) others.push_back(id);
  if (others.empty()) return {};

  const auto& id = others[static_cast<std::size_t>(Draw(static_cast<int>(others.size())))];
  const auto& drawn = *config.dailyQuests.At(id);
  auto& quest = quests[id].Set();
  quest.questId = id;
  quest.isNew = true;
  quest.reward = drawn.leagueRewards.At(league);
  // Each step gets its record now, because CountBattle goes through the quest's own steps and not
  // through those of the configuration.
  for (const auto& [stepId, step] : drawn.steps) quest.steps[stepId].Set().stepId = stepId;
  return id;
}

void CountBattle(const protomodel::requests::MatchStatistics& statistics, const protomodel::requests::MatchState& state,
                 const Config& config, Profile& profile) {
  for (auto& [id, quest] : profile.dailyQuestsSession->quests) {
    for (auto& [stepId, step] : quest->steps) {
      const auto need = step->GetNeed(config);
      // Progress stops at the need: with 8 of 10 reached, a battle that counts 5 gives 10.
      if (need && need->battleMode == state.battleMode)
        step->param = std::min(need->value, step->param + CountOf(static_cast<NeedType>(need->needType), statistics));
    }
    quest->isComplete = quest->IsCompleted(config);
  }
}

}  // namespace game
