/*
 * Works out what an event of the player means right now by joining its own state, such as start,
 * progress and collected rewards, with the configuration entries under the same id. The type in
 * the configuration, not in the event, decides which rules apply. The questions about time read
 * the synchronized time or the global time service, so the latter has to be registered before the
 * remaining time is asked for.
 */
#include "protomodel/events/in_game_event.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "platform/logging/console.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/gacha.proto.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/player/profile.h"

namespace protomodel::events {
namespace {

const game::LoggerOf<InGameEvent> s_log;

// The key of a reward is the number of points it takes, and reaching it exactly is enough. With
// rewards at 100, 200 and 300, 200 points and 100 collected, one is waiting.
int CountWaiting(const Map<std::int32_t, Part<SprintRewardConfig>>& rewards, int points,
                 const std::vector<std::int32_t>& collected) {
  return static_cast<int>(std::ranges::count_if(rewards, [&](const auto& reward) {
    return reward.first <= points && std::ranges::find(collected, reward.first) == collected.end();
  }));
}

}  // namespace

// The comparison is strict: at the very moment of its end the event is no longer active.
bool InGameEvent::IsActive() const { return EndOf(startTime, lifetime) > SynchronizedNow(); }

game::TimeSpan InGameEvent::TimeRemaining() const {
  return game::GetRemainTime(*game::GlobalServices::Get<game::ITimeService>(), EndOf(startTime, lifetime));
}

int InGameEvent::CalculateAttentionPointsCount(const config::Config& config, const player::Profile& profile) const {
  // An id that the configuration doesn't know reads as an empty entry here, so that counting never
  // fails for it.
  switch (config.events.Get(id).OrEmpty().type) {
    case InGameEventType::Draw: return CalculateDrawAttentionPoints(config, profile);
    case InGameEventType::Sprint: return CalculateSprintEventAttentionPointsCount(config);
    default: return 0;
  }
}

int InGameEvent::CalculateSprintEventAttentionPointsCount(const config::Config& config) const {
  const auto& sprint = config.sprintEvents.Get(id);
  if (!sprint) {
    game::Console::Error("Invalid type for ingame event {0}. Got {1}", id, InGameEventType::Sprint);
    return 0;
  }
  // The two tracks are counted apart, each with its own list of collected rewards, so a threshold
  // found in both can count twice.
  return CountWaiting(sprint->rewards, progress, collectedRewards) +
         (isPremium ? CountWaiting(sprint->premiumRewards, progress, collectedPremiumRewards) : 0);
}

int InGameEvent::CalculateDrawAttentionPoints(const config::Config& config, const player::Profile& profile) const {
  const bool hasAds = config.eventsCollection.OrEmpty().draws.Get(id).OrEmpty().adsSlot;
  // The wait is over when nothing of it remains, zero included. A draw adds one point at most.
  return hasAds && config.IsFeatureEnabled("feature_draw_ads") && profile.GetAdCooldown(id) <= game::TimeSpan() ? 1 : 0;
}

std::string InGameEvent::GetVisualId(const config::Config& config) const {
  // A generic lambda, since the two maps hold different types that share only the field read here.
  const auto visualId = [&](const auto& events, const char* failure) -> std::string {
    if (const auto& event = events.Get(id)) return event->visualId;
    s_log.Error(failure, id);
    return {};
  };
  // Unlike the counting above, this lookup throws for an unknown id.
  switch (config.events.At(id)->type) {
    case InGameEventType::Sprint:
      return visualId(config.sprintEvents, "[GetVisualId] failed to find sprint event by id {0}");
    case InGameEventType::Gacha:
      return visualId(config.gachaEvents, "[GetVisualId] failed to find gacha event by id {0}");
    default: return {};
  }
}

}  // namespace protomodel::events
