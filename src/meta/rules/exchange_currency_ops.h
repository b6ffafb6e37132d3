// The rate at which Tokens buy Coins.
#pragma once

#include <optional>

#include "meta/rules/messages.h"
#include "protomodel/common/common.proto.h"

namespace game {

// The coefficient is in Coins for one Token, and depends on the player's league. No other pair can be exchanged.
class ExchangeCurrencyOps {
 public:
  static std::optional<float> TryGetExchangeCoefficient(const Profile& profile, const Config& config,
                                                        protomodel::common::CurrencyId from,
                                                        protomodel::common::CurrencyId to);
  static std::optional<float> TryHardToSoftExchangeCoefficient(const Profile& profile, const Config& config);
};

}  // namespace game
