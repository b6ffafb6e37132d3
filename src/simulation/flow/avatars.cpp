/*
 * Makes the entity that stands for a player and finds it again through Globals::playerAvatarRefs,
 * which is indexed by player. The avatar is made on the first request and put in that table, so
 * later requests get the same one. The other functions look up a player by actor and a team's
 * rally point.
 */
#include "simulation/flow/avatars.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/player_statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/map_points.h"

namespace game::simulation {
namespace {

// Without player data, or with an idHash of 0, the avatar still gets SkillStates, only with no
// entries. Ids for which no skill is found are left out. The lowest time stands for a skill not
// yet activated.
void InitializeSkillStates(Frame& frame, EntityRef avatar, PlayerRef player) {
  SkillStates states;
  const auto byId = frame.Allocate(states.skillStates);
  const auto* const data = frame.PlayerData<RuntimePlayer>(player);
  if (data && data->general.idHash != 0)
    for (const auto id : data->general.skillIds)
      if (const auto* const skill = GetSkillDataByHashcode(frame, id))
        byId.Add(id, {.activateTime = FP::kMin, .type = skill->type, .idHashcode = id});
  frame.Set(avatar, states);
}

EntityRef CreatePlayerAvatar(Frame& frame, PlayerRef player) {
  const auto avatar = frame.Create();
  frame.Set(avatar, PlayerAvatar{});
  frame.Set(avatar, PlayerComponent{player});
  frame.Set(avatar, TeamComponent{GetPlayerTeamIdx(frame, player)});
  frame.Set(avatar, TeamPlayerSpawnSpot{});
  frame.Set(avatar, PlayerStatistics{});
  frame.Set(avatar, MakePlayerState(frame, player));
  // The dictionary has to be allocated before Set, because the local variable is gone afterwards
  // and the component must hold the reference.
  PlayerMetaModifiers modifiers;
  frame.Allocate(modifiers.byHashcode);
  frame.Set(avatar, modifiers);
  InitializeSkillStates(frame, avatar, player);
  // Comes last, so that isReady is true only when all the components above are in place.
  frame.Get<PlayerAvatar>(avatar)->isReady = true;
  return avatar;
}

}  // namespace

// A negative index becomes a huge one through the cast and fails the range check, so it gives an
// empty reference, as does an entity that no longer exists.
EntityRef TryGetPlayerAvatarRef(const Frame& frame, PlayerRef player) {
  const auto& avatars = frame.Globals<Globals>().playerAvatarRefs;
  const auto index = static_cast<std::size_t>(player.Index());
  return index < avatars.size() && frame.IsValid(avatars[index]) ? avatars[index] : EntityRef();
}

EntityRef GetOrCreatePlayerAvatar(Frame& frame, PlayerRef player) {
  if (const auto avatar = TryGetPlayerAvatarRef(frame, player)) return avatar;
  const auto avatar = CreatePlayerAvatar(frame, player);
  // An avatar that has been destroyed is replaced here. An index beyond the table makes at()
  // throw.
  return frame.Globals<Globals>().playerAvatarRefs.at(static_cast<std::size_t>(player.Index())) = avatar;
}

PlayerRef ActorIdToFirstPlayer(const Frame& frame, std::int32_t actor) {
  // Players without data are passed over, even if their actor matches.
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i)
    if (const PlayerRef player(i); frame.PlayerData<RuntimePlayer>(player) && frame.ActorOf(player) == actor)
      return player;
  return {};
}

std::optional<FPVector3> TryGetGlobalRallyPoint(Frame& frame, PlayerRef player) {
  const auto teamIdx = GetPlayerTeamIdx(frame, player);
  for (auto [entity, point, transform, owner, team] :
       frame.Filter<RallyPoint, Transform3D, PlayerComponent, TeamComponent>()) {
    if (team.index != teamIdx) continue;
    // Writing the owner is why the frame isn't const: of several team mates, the last to ask owns
    // the point.
    owner.value = player;
    return transform.position;
  }
  return std::nullopt;
}

}  // namespace game::simulation
