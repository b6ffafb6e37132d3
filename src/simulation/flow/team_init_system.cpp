/*
 * Sets up the teams and seats the players in them. OnInit numbers the teams and gives them their
 * victory points. OnPlayersInitialized then walks over the economies and makes a Seat for each
 * player, which carries his team and index through the helpers. Their order matters: the
 * headquarters come first, since the spawn point is stored relative to them, then the player
 * claims his places on the map, and only then are these looked up for the recruiter and the first
 * squad.
 */
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/prototype.h"
#include "platform/lockstep/transform.h"
#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/economy/economy_data.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/player_init_systems.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/markers.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/movement/position_utils.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"

namespace game::simulation {
namespace {

// A player who takes his place.
struct Seat {
  PlayerRef player;
  // Only a reference to the player's data, so a Seat is meant for the turn of the loop that made
  // it.
  const RuntimePlayer& data;
  std::int32_t teamIdx;
  std::int32_t index;  // in the team
};

ConstructionData::HeadquartersInfo HeadquartersOf(const Frame& frame, const Seat& seat) {
  const auto* const data = frame.Find(seat.data.constructionData);
  return data ? data->headquartersInfo : ConstructionData::HeadquartersInfo();
}

EntityRef InstantiateHeadquarters(Frame& frame, const Seat& seat) {
  const auto& setup = frame.Setup<RuntimeConfig>();
  const bool isTutorialBot = (setup.isTutorial || setup.isNewTutorial) && seat.player.Index() > 0;
  // A player without modifiers gets no headquarters, except in a tutorial, where anyone with an
  // index above 0 counts as the bot.
  if (seat.data.modifiers.empty() && !isTutorialBot) return {};
  for (auto [entity, point, transform, owner, team] :
       frame.Filter<ConstructionPoint, Transform3D, PlayerComponent, TeamComponent>()) {
    // The point must be ownerless, of the seat's team and open to headquarters, with no radius
    // above 0. The seat's index plays no part, since the team shares one headquarters.
    if (owner.value || team.index != seat.teamIdx || point.zoneRadius > 0 ||
        !HasAny(point.constructionsFilter, ConstructionType::Headquarters))
      continue;
    const auto building =
        InstantiateBuilding(frame, HeadquartersOf(frame, seat).headquartersRef,
                            AttachToTerrain(frame, transform.position), transform.rotation, seat.player);
    point.construction = building;
    frame.Set(building, Headquarters{});
    return building;
  }
  return {};
}

// Gives the player the free place of the map that was made for his seat.
template <class Point, class Accepts>
void ClaimPoint(Frame& frame, const Seat& seat, Accepts accepts) {
  for (auto [entity, point, owner, team, spot] :
       frame.Filter<Point, PlayerComponent, TeamComponent, TeamPlayerSpawnSpot>()) {
    if (!accepts(point)) continue;
    // A place that already has an owner is only marked as taken, and the search goes on. A free
    // one must match both team and index, and the first match ends the search.
    if (owner.value) {
      spot.spawned = true;
    } else if (team.index == seat.teamIdx && !spot.spawned && spot.index == seat.index) {
      owner.value = seat.player;
      spot.spawned = true;
      return;
    }
  }
}

void SetRecruiterPoints(Frame& frame, const Seat& seat, Recruiter& recruiter) {
  if (const auto point = TryGetGlobalRallyPoint(frame, seat.player)) recruiter.rallyPoint = *point;
  const auto spawnPoint = TryGetSpawnPoint(frame, seat.player, SpawnPointType::DefaultSoldier);
  if (!spawnPoint) return;
  const auto& place = *frame.Get<Transform3D>(spawnPoint);
  const auto yaw = place.rotation.EulerAngles().y;
  // Lifts a negative yaw by a full turn, so -90 becomes 270.
  recruiter.spawnRotation = yaw < 0 ? yaw + 360 : yaw;
  // Kept in the local space of the headquarters, so it can be worked out only when the team has
  // them. Otherwise spawnPoint keeps its former value, though the rotation is already set.
  if (const auto* const headquarters = frame.Get<Transform3D>(GetTeam(frame, seat.teamIdx).state.headquartersRef))
    recruiter.spawnPoint = headquarters->ToLocal(place.position);
  else
    frame.Log(Severity::Warning, Format("Team {0} has no headquarters where squads could appear", seat.teamIdx));
}

void InstantiateDefaultSoldierSquad(Frame& frame, const Seat& seat, const Recruiter& recruiter) {
  const auto* const recruits = frame.Find(recruiter.config);
  const auto spawnPoint = TryGetSpawnPoint(frame, seat.player, SpawnPointType::DefaultSoldier);
  if (!recruits || !spawnPoint) return;
  auto& wasSpawned = frame.Get<SpawnPoint>(spawnPoint)->wasSpawned;
  for (const auto recruit : recruits->info.squads) {
    const auto* const config = frame.Find(recruit);
    if (!config || config->info.idHashcode != seat.data.defaultSquadIdHash) continue;
    // Ends the search instead of trying the next recruit: this is the wanted squad, and either the
    // point has been used or the squad's data is missing.
    if (wasSpawned || !frame.Find(config->info.squadAsset)) return;
    // The flag is set and the place copied before the squad is made, so neither reference is used
    // once new entities come in.
    wasSpawned = true;
    const auto place = *frame.Get<Transform3D>(spawnPoint);
    const auto squad = InstantiateUnitSquad(frame, config->info.squadAsset,
                                            {.player = seat.player,
                                             .position = place.position,
                                             .rotation = place.rotation,
                                             .destination = place.position,
                                             .isDefaultSquad = true});
    // Kills are later counted by the tier on the squad itself, so it has to be written here.
    if (auto* const component = frame.Get<Squad>(squad)) component->tier = config->info.tier;
    ProcessSquadCreatedStatistics(frame, squad, seat.player, *config);
    return;
  }
}

void InstantiateDefaultPillboxes(Frame& frame, const Seat& seat) {
  const auto pillbox = HeadquartersOf(frame, seat).hqPillboxRef;
  const auto* const data = frame.Find(pillbox);
  if (!data || !frame.Find(data->prototype)) return;
  for (auto [entity, point, owner, transform, team, spot] :
       frame.Filter<SpawnPoint, PlayerComponent, Transform3D, TeamComponent, TeamPlayerSpawnSpot>()) {
    // Unlike the first squad, this doesn't stop at a match: each unused pillbox point of the seat
    // gets its building.
    if (point.type != SpawnPointType::DefaultPillbox || point.wasSpawned || team.index != seat.teamIdx ||
        spot.index != seat.index)
      continue;
    const auto building = InstantiateBuilding(frame, pillbox, transform.position, transform.rotation, seat.player);
    point.wasSpawned = true;
    owner.value = seat.player;
    if (auto* const site = frame.Get<ConstructionPoint>(entity)) site->construction = building;
  }
}

}  // namespace

void TeamInitSystem::OnInit(Frame& frame) {
  const auto& setup = frame.Setup<RuntimeConfig>();
  const auto* const initial = frame.Find(setup.initialPlayerStateRef);
  const auto points = setup.GlobalBattleModifiers.ApplyModifier(NumericModifierKey::InitialVictoryPoints,
                                                                initial ? initial->victoryPoints : 0);
  auto& teams = frame.Globals<Globals>().teams;
  for (std::int32_t i = 1; i <= setup.teamCount; ++i) {
    // Team numbers start at 1 and the places in teams at 0, so team 2 lies at 1. teamCount must
    // not exceed the size of teams.
    auto& team = teams.at(static_cast<std::size_t>(i) - 1);
    team.index = i;
    team.state.initialVictoryPoints = team.state.victoryPoints = points;
    frame.Log(Severity::Info, Format("Init team: {0}", i));
  }
}

void TeamInitSystem::OnPlayersInitialized(Frame& frame) {
  for (auto [entity, owner, ownTeam, recruiter] : frame.Filter<PlayerComponent, TeamComponent, Recruiter>()) {
    const auto player = owner.value;
    const auto avatar = TryGetPlayerAvatarRef(frame, player);
    const auto* const data = frame.PlayerData<RuntimePlayer>(player);
    // Such a player is passed over before an index is given out, so he leaves no gap in his team.
    if (!avatar || !data) continue;
    auto& team = GetTeam(frame, data->team);
    const Seat seat{player, *data, team.index, GetInitializedPlayerCount(team)};
    // Filled before the next player comes, because an index is the number of players already
    // initialized: the first two of a team get 0 and 1.
    team.slots.at(static_cast<std::size_t>(seat.index)) = {player, true};
    frame.Get<TeamPlayerSpawnSpot>(avatar)->index = seat.index;
    ownTeam.index = data->team;
    // Made once for a team. If the attempt for one player gives an empty reference, the next of
    // the team tries with his own data.
    if (!team.state.headquartersRef) team.state.headquartersRef = InstantiateHeadquarters(frame, seat);

    ClaimPoint<RetreatPoint>(frame, seat, [](const auto&) { return true; });
    ClaimPoint<SpawnPoint>(frame, seat,
                           [](const SpawnPoint& point) { return point.type == SpawnPointType::DefaultSoldier; });
    SetRecruiterPoints(frame, seat, recruiter);
    InstantiateDefaultSoldierSquad(frame, seat, recruiter);
    InstantiateDefaultPillboxes(frame, seat);
  }
}

}  // namespace game::simulation
