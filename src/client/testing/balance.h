// The money of the player who is logged in.
#pragma once

#include <cstdint>

#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"

namespace game {

inline std::int64_t Balance(protomodel::common::CurrencyId currency) {
  return MetaServer::Profile()->GetCurrencyAmount(currency);
}
inline std::int64_t Coins() { return Balance(protomodel::common::CurrencyId::Coins); }
inline std::int64_t Tokens() { return Balance(protomodel::common::CurrencyId::Tokens); }

}  // namespace game
