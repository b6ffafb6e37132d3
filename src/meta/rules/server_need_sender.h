// Hands what has happened to all holders of quest progress.
#pragma once

#include "meta/rules/messages.h"
#include "meta/rules/server_need_checker.h"

namespace game {

class ServerNeedSender {
 public:
  static void SendNeedEvent(protomodel::quest::NeedType type, const NeedParameter& parameter, Profile& profile,
                            const Config& config);
  // Call it when the rating or the league rewards have changed. Sprints earn their points at every call.
  static void UpdateProfileNeeds(Profile& profile, const Config& config);
  static void ProcessEndMatchEvents(const protomodel::requests::MatchStatistics& statistics,
                                    const protomodel::requests::MatchState& state, Profile& profile,
                                    const Config& config);
};

}  // namespace game
