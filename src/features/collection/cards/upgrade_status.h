// The next step up that a card can take.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "ui/routes/card_sources.h"
#include "ui/visual/shop_looks.h"

namespace protomodel::cards {
struct Card;
struct CardConfig;
}  // namespace protomodel::cards

namespace game::collection {

struct UpgradeCardResult {
  UpgradeCardState State{};
  std::string Source;  // the offer that sells the card
  game::ProposalType ProposalType{};
  bool operator==(const UpgradeCardResult&) const = default;
};

inline bool HasAny(UpgradeCardState state, UpgradeCardState flags) {
  return (static_cast<int>(state) & static_cast<int>(flags)) != 0;
}
// The flag that screens show when there are several.
UpgradeCardState GetStateByPriority(UpgradeCardState state);

// They judge by the current profile and configuration.
class CollectionExtensions {
 public:
  using Card = protomodel::cards::Card;

  // The card may be ahead of the profile's.
  static UpgradeCardResult CanUpgradeStatus(const Card& card, const protomodel::cards::CardConfig& cardConfig,
                                            std::int64_t coins);
  static bool IsMasteryUpgradeAvailable(const Card& card);
  static std::optional<std::string> HasOffer(const std::string& cardId);  // the offer's id
  static bool CanUseJokers(const Card& card);
  static bool CanUseJokers(const std::string& cardId);
};

}  // namespace game::collection
