// An event as it runs for the player.
#pragma once

#include <string>

#include "platform/core/date_time.h"
#include "protomodel/events/common.proto.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct Profile;
}

namespace protomodel::events {

struct InGameEvent final : InGameEventFields {
  // The tab of events without a category.
  static constexpr const char* kDefaultTabName = "All";

  bool IsActive() const;
  game::TimeSpan TimeRemaining() const;  // negative once the event has ended

  // How many things in the event wait for the player: rewards to take, or a draw that an ad pays for.
  int CalculateAttentionPointsCount(const config::Config& config, const player::Profile& profile) const;
  int CalculateSprintEventAttentionPointsCount(const config::Config& config) const;
  int CalculateDrawAttentionPoints(const config::Config& config, const player::Profile& profile) const;

  // How analytics call the event's look; empty for types without one.
  std::string GetVisualId(const config::Config& config) const;
};

}  // namespace protomodel::events
