// Jokers stand for shards of any card of their rarity, and mastery jokers for any unit's mastery points.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "meta/rules/messages.h"
#include "protomodel/cards/card.proto.h"

namespace game {

class JokerRules {
 public:
  // Cards that the player owns and sees, and that aren't at their top in what the jokers feed. The general of the
  // tutorial is never among them.
  static std::vector<std::string> UsableCards(protomodel::cards::Rarity rarity, const Profile& profile,
                                              const Config& config);
  static std::vector<std::string> UsableMasteryCards(protomodel::cards::Rarity rarity, const Profile& profile,
                                                     const Config& config);

  // The shards that a card lacks for its next level, as jokers for tokens.
  struct Offer {
    protomodel::cards::Rarity rarity{};
    int jokers = 0;
    int price = 0;
  };
  // Nullopt unless the card is nearly there. When `card` is null, the profile's own is used.
  static std::optional<Offer> FindOffer(std::string_view cardId, const protomodel::cards::Card* card,
                                        const Profile& profile, const Config& config);
};

}  // namespace game
