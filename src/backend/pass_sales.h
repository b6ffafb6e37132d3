// The season's pass as goods. What each kind of it brings, the season says, whichever way it was paid.
#pragma once

#include <cstdint>
#include <string_view>

#include "meta/rules/messages.h"

namespace game {

// In the order in which an offer of the pass lists its parts.
enum class PassKind : std::uint8_t { Normal, Advanced, Superb };

// Whether a reward text names the pass, which a player can have only once a season.
bool HoldsPass(std::string_view reward, const Config& config);
bool CanHavePass(const Config& config, const Profile& profile);

// The price of a skin that the player owns already comes in place of it. Returns false, and does nothing, for one who
// can't have the pass.
bool GivePass(PassKind kind, const Config& config, Profile& profile);

}  // namespace game
