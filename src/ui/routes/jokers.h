// The exchange and the sale of jokers, as other screens know them.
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

// Offers the exchange once the player has jokers that he has had no chance to spend.
class IJokersFeaturePrioritization : public Implements<IPrioritizingFeature> {};

// Sells the last shards that a unit or a general lacks for its next level, as jokers for tokens. A unit may be given as
// a card that is ahead of the profile's.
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
