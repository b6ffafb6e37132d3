// The surveys that players are asked to take. They are kept in the client's part of the profile.
#pragma once

#include <cstdint>
#include <vector>

#include "meta/events/meta_events.h"
#include "meta/rules/condition_checker.h"
#include "protomodel/poll/poll.h"

namespace game {

// A poll starts once: never while it is active, and never again after its time has run out.
class PollsOps {
 public:
  using PollsTriggerType = protomodel::poll::PollsTriggerType;

  // Starts the polls that the trigger calls for, and retires those whose time is over.
  static void Update(PollsTriggerType trigger, const TriggerParameters& parameters);

  static std::vector<protomodel::poll::Poll> GeneratePolls(PollsTriggerType trigger,
                                                           const TriggerParameters& parameters, const Profile& profile,
                                                           const Config& config);
  // Returns whether a poll was retired.
  static bool UpdateTimers(protomodel::poll::PollsCollection& polls, const Config& config);
  static bool IsPollSuitable(PollsTriggerType trigger, const TriggerParameters& parameters, std::int64_t now,
                             const protomodel::poll::PollConfig& poll, const Profile& profile, const Config& config);
};

class PollSubscriber final : public Object {
 public:
  void Subscribe(MetaEventBus& events);

 private:
  void OnLogin(const AuthenticatedEvent& event);
  void OnRatingReceived(const RatingReceivedEvent& event);
  void OnLeagueReward(const LeagueRewardEvent& event);
};

}  // namespace game
