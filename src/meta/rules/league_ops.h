// The rating: what a match does to it, the rewards along its road, and the growth funds.
#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "meta/rules/messages.h"

namespace protomodel::growthfund {
struct GrowthFund;
struct GrowthFundConfig;
}  // namespace protomodel::growthfund
namespace protomodel::leagues {
struct RatingReward;
}

namespace game {

class LeagueOps {
 public:
  // The rewards that are reached and not yet collected. The second count includes those of the road's fund.
  static int GetRewardsAmount(const Profile& profile, const Config& config);
  static int GetAllRatingRewardsAmount(const Profile& profile, const Config& config);
  // It is the last one when all are reached, and null when the road has none.
  static std::shared_ptr<const protomodel::leagues::RatingReward> GetNextRatingReward(const Profile& profile,
                                                                                      const Config& config);
  // The points of the next reward on the road, or the rating itself when none is left.
  static int GetRatingGoal(int rating, const Config& config);

  // Both return whether that has changed anything. The first activates the road's fund.
  static bool ActivateGrowthFund(Profile& profile);
  static bool ActivateGrowthFund(protomodel::growthfund::GrowthFund* fund);

  struct FoundFund {
    std::shared_ptr<const protomodel::growthfund::GrowthFundConfig> fundConfig;
    std::shared_ptr<protomodel::growthfund::GrowthFund> fund;  // null when the player doesn't have it
  };
  static std::optional<FoundFund> TryGetFundByItem(std::string_view itemId, const Config& config,
                                                   const Profile& profile);
};

class EloRating {
 public:
  struct Changes {
    int winner;
    int loser;  // never takes the rating below 0
  };
  static Changes Calculate(int winnerRating, int looserRating, int coefficient, bool draw);
};

}  // namespace game
