// Milestones of the player's progress, for ZellAnalytics::EngagementEvent.
#pragma once

#include <cstdint>
#include <string>

namespace game {

// Supplies the names of progress events, either as fixed constants or built from a number, so that
// senders share one spelling.
struct EngagementEvents {
  static constexpr auto firstCollectDailyOffer = "firstCollectDailyOffer";
  static constexpr auto hardTutorialFinished = "hardTutorialFinished";
  static constexpr auto battle2Start = "battle2Start";
  static constexpr auto battle2Finished = "battle2Finished";
  static constexpr auto battle6Finished = "battle6Finished";
  static constexpr auto firstShopVisit = "firstShopVisit";
  static constexpr auto clickSpecialOffer = "clickSpecialOffer";
  static constexpr auto BPassPremium = "BPassPremium";
  static constexpr auto BPassPremiumPlus = "BPassPremiumPlus";
  static constexpr auto BPassElite = "BPassElite";

  // The number is appended as it is, so a rating of 1500 gives reachRatingOverall1500, and each
  // distinct value makes a separate name.
  static std::string GetReachRatingOverall(int rating) { return "reachRatingOverall" + std::to_string(rating); }
  static std::string GetReachLeague(int league) { return "reachLeague" + std::to_string(league); }
  // Seven days give Sub7d.
  static std::string GetSubscription(std::int64_t days) { return "Sub" + std::to_string(days) + "d"; }
};

}  // namespace game
