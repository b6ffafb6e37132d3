// The player's running events, as the events window and the main menu list them.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"
#include "ui/routes/progress_states.h"

namespace game::events {

using protomodel::config::Config;
using protomodel::config::GetConfig;
using protomodel::events::InGameEvent;
using protomodel::events::InGameEventConfig;
using protomodel::player::GetProfile;
using protomodel::player::Profile;

using EventPtr = std::shared_ptr<const InGameEvent>;
using Events = std::vector<EventPtr>;

// Puts the known categories of draws into their order. All others are one, behind them.
struct TabComparer {
  bool operator()(std::string_view left, std::string_view right) const;
};
using EventsByTab = std::map<std::string, Events, TabComparer>;

class ActiveEventsGetter final : public Object {
 public:
  ActiveEventsGetter(GetConfig getConfig, GetProfile getProfile)
      : _getConfig(std::move(getConfig)), _getProfile(std::move(getProfile)) {}

  // Both give the highest priority first.
  Events GetActiveEvents(InGameEventsUIWindowMode mode) const;
  EventsByTab GetCategorizedEvents(InGameEventsUIWindowMode mode) const;

  static std::string GetCategoryName(const InGameEventConfig& eventConfig);

 private:
  const GetConfig _getConfig;
  const GetProfile _getProfile;
};

// Searches in the player's events, whether they still run or not. Null when there is none.
class InGameEventUtils {
 public:
  // The event with the highest priority. Among equal ones it is the first.
  static EventPtr TryFindFirstSuitableEventPrioritized(const Events& events, const Config& config);
  static EventPtr TryFindActiveEventById(const Profile& profile, std::string_view id);
  // For a Premise: whether the player's event still runs, and not its next round.
  static std::function<bool()> StaysOn(const std::string& id);
};

}  // namespace game::events
