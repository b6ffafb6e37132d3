/*
 * Reads how many Coins one Token buys from the profile's league under the given config, and
 * answers an unsupported pair with an error in the log and no value.
 */
#include "meta/rules/exchange_currency_ops.h"

#include "platform/logging/console.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"

namespace game {

using protomodel::common::CurrencyId;

std::optional<float> ExchangeCurrencyOps::TryGetExchangeCoefficient(const Profile& profile, const Config& config,
                                                                    CurrencyId from, CurrencyId to) {
  if (from == CurrencyId::Tokens && to == CurrencyId::Coins) return TryHardToSoftExchangeCoefficient(profile, config);
  Console::Error("[ExchangeCurrencyOps::TryGetExchangeCoefficient] there is no coef for exchange {0} -> {1}", from, to);
  return std::nullopt;
}

std::optional<float> ExchangeCurrencyOps::TryHardToSoftExchangeCoefficient(const Profile& profile,
                                                                           const Config& config) {
  const auto league = profile.League(config);
  const auto coefficient = league ? static_cast<float>(league->hardToSoftExchangeRate) : 0;
  // No league and a rate of 0 both become an empty result, so a coefficient that a caller does get
  // is nonzero.
  return coefficient != 0 ? std::optional(coefficient) : std::nullopt;
}

}  // namespace game
