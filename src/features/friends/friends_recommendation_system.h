#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/core/object.h"
#include "protomodel/runtime/map.h"

namespace game {
class ITimeService;
}
namespace game::simulation {
struct EventOnPlayerDefeated;
}

namespace game::friends {

// Remembers on this device the people with whom the player has fought side by side, so that they can be recommended as
// friends.
class FriendsRecommendationSystem final : public Object {
 public:
  explicit FriendsRecommendationSystem(std::shared_ptr<ITimeService> timeService);

  // Reads what is stored, without those who are friends by now. Called before the login and after it.
  void Initialize();

  std::vector<std::string> GetSortedRecommendations() const;  // the latest meeting first
  void AddFriendRecommendation(const std::string& id, std::int64_t ticks);
  void RemoveFriendsRecommendation(const std::string& id);
  std::string CurrentFriendsRecommendationsString() const;

 private:
  void OnPlayerDefeated(const simulation::EventOnPlayerDefeated& event);
  void Save() const;

  const std::shared_ptr<ITimeService> _timeService;
  protomodel::Map<std::string, std::int64_t> _meetings;  // when, in ticks of 100 ns since the year 1
};

}  // namespace game::friends
