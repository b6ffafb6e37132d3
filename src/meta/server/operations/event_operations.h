// In-game events.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "meta/server/operations/results.h"
#include "platform/tasks/task.h"

namespace game {

// Static operations that differ in what they bring back: sprints give Rewards with one list of
// items, gachas and draws give Openings, and the rest an outcome, an optional list or a Purchased.
// They raise the matching client events before their tasks end, so callers needn't announce sprint
// rewards or openings again.
class EventOperations {
 public:
  static Task<Outcome<bool>> UpdateInGameEventsCollection(
      std::vector<std::shared_ptr<protomodel::events::InGameEvent>> items);
  static Task<Rewards<bool>> TakeSprintReward(std::string eventId, int points, int currentPoints, bool isPremium);
  static Task<Rewards<bool>> TakeAllSprintRewards(std::string eventId, int currentPoints);

  struct Openings {
    Outcome<bool> result;
    // Empty unless the result is a success.
    std::vector<Items> items;  // of each opening
  };
  static Task<Openings> BuyGacha(std::string eventId, int count, int currentStep);
  static Task<Openings> BuyDraw(std::string eventId, int count, bool adsWatched, int currentStep);
  static Task<std::optional<std::vector<std::string>>> GetSelectableFeaturedItems(std::string eventId);
  static Task<Outcome<bool>> SelectFeaturedItem(std::string eventId, std::string itemId);
  static Task<Purchased> PurchaseEventPass(std::string passId, std::string receipt);
};

}  // namespace game
