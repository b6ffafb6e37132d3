// Settings of the developers' message queue for technical metrics.
#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/tasks/task.h"

namespace game {

struct MetricsQueueSettings {
  std::string topicPath = "projects/brackenloft-analytics/topics/kro-rts-live-brackenloft";
  // Where the queue is, and what its access tokens are asked for: the settings GAME_METRICS_URL and GAME_METRICS_SCOPE.
  // The stand-in backend has a queue of its own and needs none of them.
  std::string url;
  std::string scope;
  std::chrono::seconds publishPeriod{10};
  // The key of 32 characters for the asset with the service account's credentials; both are no part of this repository.
  // The setting GAME_METRICS_KEY names it.
  std::string credentialsKey;

  static MetricsQueueSettings Load();  // from BuildSettings
};

// Neither key nor credentials belong into logs.
Task<std::vector<std::uint8_t>> LoadMetricsCredentials(std::string credentialsKey);

}  // namespace game
