/*
 * Sorts owners into the local player, allies and enemies by comparing teams in a simulation frame.
 */
#include "battle/contracts/owner_type.h"

#include "platform/lockstep/session.h"
#include "simulation/flow/teams.h"

namespace game::battle {

OwnerType GetOwnerType(const lockstep::Frame& frame, lockstep::PlayerRef owner, lockstep::PlayerRef localPlayer) {
  if (!simulation::ArePlayersInSameTeam(frame, owner, localPlayer)) return OwnerType::Enemy;
  // Both are in one team here, so only the player's own things need telling apart from an ally's.
  return owner == localPlayer ? OwnerType::Player : OwnerType::Ally;
}

OwnerType GetOwnerType(const lockstep::Session& game, lockstep::PlayerRef owner) {
  // Teams are read from the verified frame, not a predicted one.
  return GetOwnerType(game.VerifiedFrame(), owner, LocalPlayerOf(game));
}

lockstep::PlayerRef LocalPlayerOf(const lockstep::Session& game) {
  return game.LocalPlayers().empty() ? lockstep::PlayerRef() : game.LocalPlayers().front();
}

}  // namespace game::battle
