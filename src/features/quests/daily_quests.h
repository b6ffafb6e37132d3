// The base of every list of daily quests.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "meta/items/item.h"
#include "platform/tasks/task.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct Profile;
}
namespace protomodel::quest {
struct DailyQuestsSession;
}

namespace game::quests {

class DailyQuestSorter {
 public:
  // Begun quests come first, the furthest on top, then the others from the compulsory to the subscribers' ones, and
  // last those whose reward is taken.
  static std::vector<std::string> SortQuests(const protomodel::quest::DailyQuestsSession& session,
                                             const protomodel::config::Config& config);
};

class DailyQuestController {
 public:
  // Asks the backend for new quests once the day is over. Gives the seconds until the next ones.
  static Task<int> TryRefreshDailyQuests();
};

// What a reward text gives to this player: its first item, of which subscribers get more when it is pass points. Null
// for an empty text.
struct ShownReward {
  std::shared_ptr<const Item> item;
  std::int64_t amount = 0;

  static ShownReward Of(std::string_view reward);
};

}  // namespace game::quests
