// The models of leaderboards. Places count from 1 here; below 1 there is none.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "features/events/leaderboards/leaderboard_statuses.h"
#include "features/events/window/rewards_list_view.h"

namespace game::events {

struct PlayerPlaceModel {
  int Place = 0;
  int Points = 0;
  std::shared_ptr<const protomodel::player::IProfile> Profile;
  bool IsMyPlayer = false;
};

// A row that names a place, to part those that don't follow one another.
struct PlacesDelimiterModel {
  int Place = 0;
};

using LeaderboardElementModel = std::variant<PlayerPlaceModel, PlacesDelimiterModel>;

struct LeaderboardModel {
  std::vector<LeaderboardElementModel> Places;  // the best first
  int RemainPointsToParticipate = 0;
  std::optional<int> MyPlayerIndex;
};

// Puts the top and the player's neighbours together, without a delimiter. The own row is made when the backend has left
// it out.
LeaderboardModel CreateLeaderboardModel(int eventPoints, int thresholdPoints, const LeaderboardStatus& status,
                                        const Profile& profile);

struct TournamentInfoPlayerPlaceModel {
  int Place = 0;
  int RemainingPoints = 0;  // to enter the leaderboard
};

// The rows and rewards of the leaderboards that the player is in.
class LeaderboardModelCreator final : public Object {
 public:
  LeaderboardModelCreator(GetConfig getConfig, GetProfile getProfile, std::shared_ptr<LeaderboardStatusStorage> storage,
                          std::shared_ptr<LeaderboardStatusChecker> checker)
      : _getConfig(std::move(getConfig)),
        _getProfile(std::move(getProfile)),
        _configs(_getConfig),
        _storage(std::move(storage)),
        _checker(std::move(checker)) {}

  bool HasLeaderboard(const std::string& sprintId) const {
    return _configs.TryGetLeaderboardConfigs(sprintId).has_value();
  }
  TournamentInfoPlayerPlaceModel CreatePlayerPlace(const std::string& sprintId) const;
  RewardItems CreatePreviewRewards(const std::string& sprintId) const;
  // The last known status. The backend is asked when there is none yet.
  Task<LeaderboardStatus> GetLeaderboardStatus(LeaderboardConfigFacade::Configs configs) const;

 private:
  const GetConfig _getConfig;
  const GetProfile _getProfile;
  const LeaderboardConfigFacade _configs;
  const std::shared_ptr<LeaderboardStatusStorage> _storage;
  const std::shared_ptr<LeaderboardStatusChecker> _checker;
};

}  // namespace game::events
