/*
 * Answers which team a player is on and finds the team itself in the frame's globals. Everything
 * about a player starts from the team number in his data: comparing players needs just that
 * number, while GetPlayerTeam goes on to look the team up. The const TryGetTeam holds the one
 * range and validity check, and the other lookups differ from it in constness and in how they
 * report a miss.
 */
#include "simulation/flow/teams.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "simulation/model/runtime_player.h"

namespace game::simulation {

std::uint8_t GetPlayerTeamIdx(const Frame& frame, PlayerRef player) {
  const auto* const data = frame.PlayerData<RuntimePlayer>(player);
  return data ? data->team : 0;
}

bool IsPlayerInTeam(const Frame& frame, PlayerRef player, std::int32_t teamIdx) {
  return GetPlayerTeamIdx(frame, player) == teamIdx;
}

bool ArePlayersInSameTeam(const Frame& frame, PlayerRef a, PlayerRef b) {
  return a && b && GetPlayerTeamIdx(frame, a) == GetPlayerTeamIdx(frame, b);
}

bool IsProperPlayer(PlayerTarget target, const Frame& frame, PlayerRef source, PlayerRef player) {
  switch (target) {
    // The exact opposite of Team, so an empty source or player passes here.
    case PlayerTarget::Enemy: return !ArePlayersInSameTeam(frame, source, player);
    case PlayerTarget::Player: return source == player;
    case PlayerTarget::All: return true;
    case PlayerTarget::Team: return ArePlayersInSameTeam(frame, source, player);
  }
  throw ArgumentOutOfRangeException("target");
}

const Team* TryGetTeam(const Frame& frame, std::int32_t teamIdx) {
  const auto& teams = frame.Globals<Globals>().teams;
  // Must come before the index is computed: team 1 lies in slot 0, and 0 would wrap to a huge
  // unsigned index.
  if (teamIdx < 1 || teamIdx > kMostTeams) return nullptr;
  const auto& team = teams[static_cast<std::size_t>(teamIdx) - 1];
  // A slot in range whose team isn't valid gives null too, just like a number out of range.
  return team.IsValid() ? &team : nullptr;
}

Team* TryGetTeam(Frame& frame, std::int32_t teamIdx) {
  // as_const picks the const overload; without it this would call itself without end. Casting
  // const away is allowed because the caller's frame isn't const.
  return const_cast<Team*>(TryGetTeam(std::as_const(frame), teamIdx));
}

const Team& GetTeam(const Frame& frame, std::int32_t teamIdx) {
  const auto* const team = TryGetTeam(frame, teamIdx);
  if (!team) throw IndexOutOfRangeException(Format("There is no team {0}.", teamIdx));
  return *team;
}

Team& GetTeam(Frame& frame, std::int32_t teamIdx) { return const_cast<Team&>(GetTeam(std::as_const(frame), teamIdx)); }

const Team& GetPlayerTeam(const Frame& frame, PlayerRef player) {
  // Static, because a reference to it is returned and has to outlive the call.
  static const Team kNone;
  const auto teamIdx = GetPlayerTeamIdx(frame, player);
  if (const auto* const team = TryGetTeam(frame, teamIdx)) return *team;
  frame.Log(Severity::Error, player ? Format("Player team is invalid: {0}", teamIdx) : "playerRef is not valid");
  return kNone;
}

std::int32_t GetInitializedPlayerCount(const Team& team) {
  // Counts up to the first slot that isn't filled, so it relies on slots being filled from the
  // front: filled, filled, free gives 2. With no free slot the search ends at the end and gives
  // the full size.
  const auto free = std::ranges::find(team.slots, Bool32(false), &TeamPlayerSlot::filled);
  return static_cast<std::int32_t>(free - team.slots.begin());
}

}  // namespace game::simulation
