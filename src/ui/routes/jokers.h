// The exchange of jokers, as other screens know it.
#pragma once

#include <functional>
#include <string>

#include "ui/routes/feature_control.h"

namespace protomodel::cards {
struct Card;
}
namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct Profile;
}

namespace game {

// Offers the exchange while the player has jokers to spend.
class IJokersFeaturePrioritization : public Implements<IPrioritizingFeature> {};

// Sells the last shards of a unit's or a general's next level for jokers. A unit may be given as a card that is ahead
// of the profile's.
class IJokerOfferService : public virtual Object {
 public:
  using Card = protomodel::cards::Card;
  using Config = protomodel::config::Config;
  using Profile = protomodel::player::Profile;
  using Finished = std::function<void(bool isExchanged)>;

  // Whether so few shards are missing that the offer would open.
  virtual bool IsPossibleToUpgrade(const std::string& cardId, const Config& config, const Profile& profile) = 0;
  virtual bool IsPossibleToUpgrade(const Card& card, const Config& config, const Profile& profile) = 0;

  // Opens the offer together with a card's window, from time to time. Says whether it does.
  virtual bool TryShowOfferOnWindowOpen(const std::string& cardId, const Config& config, const Profile& profile) = 0;
  // With `checkWindowShown` not again after the offer that came with the window.
  virtual bool TryShowOfferByShards(const std::string& cardId, const Config& config, const Profile& profile,
                                    bool checkWindowShown, Finished success) = 0;
  virtual bool TryShowOfferByShards(const Card& card, const Config& config, const Profile& profile,
                                    bool checkWindowShown, Finished success) = 0;
  virtual void WindowClosed() = 0;
};

}  // namespace game
