// Timed events: sprints, draws, gachas and quest events. Which of them start for a player, and how they end.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "meta/rules/condition_checker.h"
#include "meta/rules/quests.h"
#include "protomodel/events/in_game_event.h"

namespace protomodel::events {
struct SprintConfig;
}

namespace game {

class InGameEventsOps : public QuestHolder<InGameEventsOps> {
 public:
  using InGameEvent = protomodel::events::InGameEvent;
  using InGameEventConfig = protomodel::events::InGameEventConfig;

  // Returns the events that a trigger starts. They don't see one another: two that exclude each other can both start.
  static std::vector<InGameEvent> GenerateEvents(TriggerType trigger, const TriggerParameters& parameters,
                                                 const Profile& profile, const Config& config);
  static bool IsSuitable(TriggerType trigger, const TriggerParameters& parameters, std::int64_t now,
                         const InGameEventConfig& eventConfig, const Profile& profile, const Config& config);
  // There is no event, and an error in the log, when its sprint or one of its quests isn't configured.
  static std::optional<InGameEvent> CreateNew(const InGameEventConfig& eventConfig, std::int64_t now,
                                              const Config& config);
  static std::int64_t CalculateNewLifetime(std::int64_t now, const InGameEventConfig& eventConfig);
  static void ActivateEventById(std::string_view eventId, Profile& profile, const Config& config);

  // Drops the events that have ended, or are configured no longer. An ended sprint first pays the rewards that were
  // earned and not taken.
  static void UpdateExpired(Profile& profile, const Config& config);
  static void ProcessExpired(InGameEvent& event, Profile& profile, const Config& config);

  // Replaces a sprint whose rewards are all taken by the event that follows it. The given event is gone after that.
  static bool TryActivateNextEvent(const InGameEvent& currentEvent, Profile& profile, const Config& config);
  static bool IsAllRewardsCollected(const InGameEvent& event, const protomodel::events::SprintConfig& sprintConfig);
  static void CloseEvent(const InGameEvent& event, Profile& profile);

  // Whether this device hasn't shown the event yet. An event that starts again is new again.
  static bool IsNew(const InGameEvent& event);
  static void MarkAsOld(const InGameEvent& event);

  // Adds the points that the running sprints give for the report.
  static void Advance(const NeedReport& report, Profile& profile, const Config& config);
};

}  // namespace game
