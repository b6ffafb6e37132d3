// The owner of a thing, seen from the player at this device.
#pragma once

#include <cstdint>

#include "platform/lockstep/values.h"

namespace game::lockstep {
class Frame;
class Session;
}  // namespace game::lockstep

namespace game::battle {

enum class OwnerType : std::int32_t { None, Player, Ally, Enemy };

// Never None: things without an owner count as the enemy's.
OwnerType GetOwnerType(const lockstep::Frame& frame, lockstep::PlayerRef owner, lockstep::PlayerRef localPlayer);
OwnerType GetOwnerType(const lockstep::Session& game, lockstep::PlayerRef owner);

inline bool IsOwnTeam(OwnerType type) { return type == OwnerType::Player || type == OwnerType::Ally; }

// The first of the game's local players; empty in a game without any.
lockstep::PlayerRef LocalPlayerOf(const lockstep::Session& game);

}  // namespace game::battle
