// The leaderboards of sprints, as this device last saw them: the backend's answers, what the player has looked at, and
// which line between two rewards his place has crossed since.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "framework/feature_flags/feature_flags.h"
#include "platform/core/cancellation.h"
#include "platform/core/date_time.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"
#include "protomodel/config/config.h"
#include "protomodel/leaderboard/leaderboard.proto.h"
#include "protomodel/player/profile.h"

namespace protomodel::events {
struct InGameEvent;
struct SprintConfig;
}  // namespace protomodel::events

namespace game {
class ContainerBuilder;
}

namespace game::events {

using protomodel::config::Config;
using protomodel::config::GetConfig;
using protomodel::events::InGameEvent;
using protomodel::leaderboard::EventLeaderboardConfig;
using protomodel::leaderboard::LeaderboardStatus;
using protomodel::player::GetProfile;
using protomodel::player::Profile;

// Names the leaderboard of one sprint, also to the backend: "leaderboard|sprint".
class SprintAndLeaderboardCombinedKey {
 public:
  SprintAndLeaderboardCombinedKey(const std::string& leaderboardId, const std::string& sprintId);
  static SprintAndLeaderboardCombinedKey Create(std::string text);  // not valid when the text has no two parts

  const std::string& ToString() const { return _text; }
  bool IsValid(const Config& config) const;  // the configuration knows both
  const std::string& LeaderboardId() const { return _leaderboardId; }
  const std::string& SprintId() const { return _sprintId; }

 private:
  SprintAndLeaderboardCombinedKey() = default;

  std::string _text;
  std::string _leaderboardId;
  std::string _sprintId;
};

class LeaderboardConfigFacade {
 public:
  explicit LeaderboardConfigFacade(GetConfig getConfig) : _getConfig(std::move(getConfig)) {}

  struct Configs {
    std::shared_ptr<const protomodel::events::SprintConfig> sprint;
    std::shared_ptr<const EventLeaderboardConfig> leaderboard;

    SprintAndLeaderboardCombinedKey Key() const;
  };
  // Nullopt for an event that is no sprint, or has no leaderboard.
  std::optional<Configs> TryGetLeaderboardConfigs(std::string_view sprintId) const;

 private:
  const GetConfig _getConfig;
};

// Places count from 0, and -1 is none; lines are the last places of a reward, counted from 1. A status and its line
// count until the sprint comes back. That the player has looked at a leaderboard counts for good.
class LeaderboardStatusStorage final : public Object {
 public:
  LeaderboardStatusStorage(GetConfig getConfig, GetProfile getProfile);

  void SaveStatus(const SprintAndLeaderboardCombinedKey& key, const LeaderboardStatus& status);
  std::optional<LeaderboardStatus> TryGetLastStatus(const SprintAndLeaderboardCombinedKey& key) const;

  // The line that the player's place has crossed since he last looked, and whether upwards. 0 for none.
  std::pair<int, bool> IsPlayerCrossedRewardLine(const SprintAndLeaderboardCombinedKey& key) const;
  bool IsPlayerCrossedAnyLeaderboardRewardLine() const;

  void MarkLeaderboardWatched(const SprintAndLeaderboardCombinedKey& key);
  bool IsLeaderboardNew(const SprintAndLeaderboardCombinedKey& key) const;  // the player hasn't looked at it yet
  bool IsAnyLeaderboardNew() const;

 private:
  std::vector<SprintAndLeaderboardCombinedKey> RunningLeaderboards() const;
  bool IsKnown(const SprintAndLeaderboardCombinedKey& key, std::string_view operation) const;
  std::string StartOfSprint(const SprintAndLeaderboardCombinedKey& key) const;  // "0" while it doesn't run
  bool IsOfThisRound(const SprintAndLeaderboardCombinedKey& key) const;         // what is stored
  void ProcessTopCrossing(const SprintAndLeaderboardCombinedKey& key, const LeaderboardStatus& status);

  const GetConfig _getConfig;
  const GetProfile _getProfile;
  const LeaderboardConfigFacade _configs;
};

class LeaderboardsFeature final : public Object {
 public:
  explicit LeaderboardsFeature(std::shared_ptr<IFeatureFlags> featureFlags) : _featureFlags(std::move(featureFlags)) {}
  bool IsEnabled() const;

 private:
  const std::shared_ptr<IFeatureFlags> _featureFlags;
};

// Asks the backend for the leaderboards of all running sprints at once.
class LeaderboardStatusChecker final : public Object {
 public:
  LeaderboardStatusChecker(GetConfig getConfig, GetProfile getProfile, std::shared_ptr<LeaderboardsFeature> feature,
                           std::shared_ptr<LeaderboardStatusStorage> storage);

  Event<> OnUpdated;

  bool CanRun() const;
  Task<> RunChecker(CancellationToken token);  // refreshes them again and again until it is cancelled
  TimeSpan GetRemainingTime() const;           // to the next refresh; negative once that is overdue
  Task<> UpdateFromServer();                   // at once, and without telling anybody

 private:
  Task<> UpdateAllLeaderboardStatuses(CancellationToken token);

  const GetConfig _getConfig;
  const GetProfile _getProfile;
  const std::shared_ptr<LeaderboardsFeature> _feature;
  const std::shared_ptr<LeaderboardStatusStorage> _storage;
  const LeaderboardConfigFacade _configs;
  double _lastRefresh = 0;  // in seconds since the client has started
};

// The line that the player's place has crossed in the event's leaderboard; 0 for none.
class LeaderboardPlaceChangeCheckerFacade final : public Object {
 public:
  LeaderboardPlaceChangeCheckerFacade(std::shared_ptr<LeaderboardStatusStorage> storage, GetConfig getConfig,
                                      std::shared_ptr<LeaderboardsFeature> feature)
      : _storage(std::move(storage)), _configs(std::move(getConfig)), _feature(std::move(feature)) {}
  int IsPlayerCrossedRewardLine(const InGameEvent& event) const;

 private:
  const std::shared_ptr<LeaderboardStatusStorage> _storage;
  const LeaderboardConfigFacade _configs;
  const std::shared_ptr<LeaderboardsFeature> _feature;
};

// The running sprint that the season is about; null when there is none.
std::shared_ptr<const InGameEvent> TryFindActiveSeasonEvent(const Profile& profile, const Config& config);

void RegisterLeaderboardStatuses(ContainerBuilder& builder);

}  // namespace game::events
