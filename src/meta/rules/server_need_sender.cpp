/*
 * Passes each occurrence on to the four systems that track needs: the marathon, daily quests, the
 * battle pass and in-game events. They run one after another on the same mutable profile, so a
 * later one sees whatever an earlier one has changed in it. A new system with needs has to be
 * added to all three functions.
 */
#include "meta/rules/server_need_sender.h"

#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/daily_quest_ops.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/rules/marathon.h"

namespace game {

void ServerNeedSender::SendNeedEvent(protomodel::quest::NeedType type, const NeedParameter& parameter, Profile& profile,
                                     const Config& config) {
  Quests::Marathon::CheckNeedEvent(type, parameter, profile, config);
  DailyQuestProgressChecker::CheckNeedEvent(type, parameter, profile, config);
  BattlePassOps::CheckNeedEvent(type, parameter, profile, config);
  InGameEventsOps::CheckNeedEvent(type, parameter, profile, config);
}

// No occurrence is passed, so the profile has to be up to date before this call.
void ServerNeedSender::UpdateProfileNeeds(Profile& profile, const Config& config) {
  Quests::Marathon::CheckProfileStateNeedEvent(profile, config);
  DailyQuestProgressChecker::CheckProfileStateNeedEvent(profile, config);
  BattlePassOps::CheckProfileStateNeedEvent(profile, config);
  InGameEventsOps::CheckProfileStateNeedEvent(profile, config);
}

// The battle pass comes before daily quests here, the reverse of the functions above. Don't align
// the order without checking what each leaves in the profile.
void ServerNeedSender::ProcessEndMatchEvents(const protomodel::requests::MatchStatistics& statistics,
                                             const protomodel::requests::MatchState& state, Profile& profile,
                                             const Config& config) {
  Quests::Marathon::ProcessEndMatchEvent(statistics, state, profile, config);
  BattlePassOps::ProcessEndMatchEvent(statistics, state, profile, config);
  DailyQuestProgressChecker::ProcessEndMatchEvent(statistics, state, profile, config);
  InGameEventsOps::ProcessEndMatchEvent(statistics, state, profile, config);
}

}  // namespace game
