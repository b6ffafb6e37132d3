/*
 * Turns a player's request for a squad into entities on the map. A new recruiter is filled with
 * those cards of its player that its configuration knows, each with a cooldown and a team point
 * price under the card's hash. TryRecruitUnit looks a request up there, checks and charges it, and
 * hands a SquadSpawn to InstantiateUnitSquad, which makes the squad, then its units, and then
 * announces it. The tables are filled together and share their keys, so cooldowns and prices are
 * read without a test once the hash is known.
 */
#include "simulation/squads/recruitment.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/prototype.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buffs/triggers.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/movement/own_place.h"
#include "simulation/movement/position_utils.h"
#include "simulation/movement/squads_group.h"
#include "simulation/scenario/need_events.h"
#include "simulation/squads/events.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/signals.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_life.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Squads and units both get their owner, team and place here, before anything else is set on them.
EntityRef CreateFor(Frame& frame, AssetRef<EntityPrototype> prototype, const SquadSpawn& spawn) {
  const auto entity = frame.Create(prototype);
  if (!entity) return {};
  frame.Set(entity, PlayerComponent{spawn.player});
  frame.Set(entity, TeamComponent{GetPlayerTeamIdx(frame, spawn.player)});
  frame.Set(entity, Transform3D{spawn.position, spawn.rotation});
  return entity;
}

// Squads called by a general's skill get the upgrades of the skill's card.
IdHashcode FindModifiers(const Frame& frame, PlayerRef player, IdHashcode card, bool isSkill) {
  // A skill's card is searched by its hash among the player's cards. Without a match, or for an
  // ordinary squad, the card's own hash is the answer.
  const auto* const setup = frame.PlayerData<RuntimePlayer>(player);
  if (isSkill && setup)
    for (const auto& own : setup->cards)
      if (own.idHash == card && own.isSkill > 0) return {own.idModifierHash};
  return card;
}

// The units come first, because the leader, the cover mark, the modifiers hash and the sums are
// all taken from them.
void InitSquad(Frame& frame, EntityRef entity, Squad& squad, const SquadSpawn& spawn) {
  const auto units = frame.Allocate(squad.units);
  squad.createdBySkill = spawn.isSkill;
  squad.recruitTime = frame.GameTime();
  bool isCover = false;
  if (const auto* const data = frame.Find(squad.assetConf)) {
    // The test for an empty list avoids a division by zero. A cost of 12 for 4 units gives 3 for
    // each.
    squad.teamPointsPerUnit = data->Units.empty() ? 0 : data->TeamPointsCost / std::ssize(data->Units);
    for (const auto prototype : data->Units) {
      const auto entityOfUnit = InstantiateUnit(frame, prototype, spawn);
      auto* const unit = frame.Get<Unit>(entityOfUnit);
      if (!unit) continue;
      // The count is read before the unit is added, so it is the unit's position in the list. A
      // prototype that yields no unit leaves no gap: if the second of three fails, the others get
      // 0 and 1.
      unit->squadIndex = units.Count();
      unit->squad = entity;
      units.Add(entityOfUnit);
      // The first unit made becomes the leader.
      if (!squad.leader) squad.leader = entityOfUnit;
      isCover = isCover || frame.Has<Cover>(entityOfUnit);
      // Listeners can already go from the unit to its squad and back, but the squad's sums aren't
      // calculated yet and later units are still to come.
      frame.Signal(&ISignalOnUnitCreated::OnUnitCreated, entityOfUnit, false);
    }
  }
  // One unit with a cover is enough to mark the whole squad.
  if (isCover) frame.Set(entity, CoverSquad{});
  if (const auto* const card = frame.Get<MetaModifiersIdHash>(squad.leader)) frame.Set(entity, *card);
  // Has to follow the loop, since health and the number of units are sums over the finished list.
  RecalculateValues(frame, squad, true);
  MoveTo(frame, entity, {.target = FindOwnPlace(frame, entity, spawn.destination)});
  frame.Set(entity, SquadMovementIdlingTime{});
}

// A spawn point in the request is both position and destination, so the squad stays there.
// Otherwise it appears at the headquarters and goes to the rally point. The result is empty when
// the headquarters has no transform.
std::optional<SquadSpawn> FindSpawn(const Frame& frame, const Recruiter& recruiter, const Recruitment& recruitment) {
  SquadSpawn spawn{.player = recruitment.player,
                   .rotation = FPQuaternion::Yaw(recruiter.spawnRotation),
                   .isSkill = recruitment.isSkill};
  if (recruitment.spawnPoint) {
    spawn.position = spawn.destination = *recruitment.spawnPoint;
    return spawn;
  }
  const auto& team = GetPlayerTeam(frame, recruitment.player);
  const auto* const headquarters = frame.Get<Transform3D>(team.state.headquartersRef);
  if (!headquarters) return {};
  // The spawn point is relative to the headquarters and has to be converted, while the rally point
  // is used as it is.
  spawn.position = headquarters->ToWorld(recruiter.spawnPoint);
  spawn.destination = recruiter.rallyPoint;
  return spawn;
}

// Returns the counter itself so that the caller can add to it. Other tiers than 1 to 3 have none,
// and their supply goes uncounted.
std::int32_t* SupplySpentOn(PlayerStatistics& statistics, std::int32_t tier) {
  switch (tier) {
    case 1: return &statistics.supplySpend.tier1units;
    case 2: return &statistics.supplySpend.tier2units;
    case 3: return &statistics.supplySpend.tier3units;
    default: return nullptr;
  }
}

// The supply comes last in the condition because that call takes it; a refusal for tier or team
// points must not cost anything. With 95 of 100 team points in use, a squad of 5 passes and one of
// 6 is refused. The player's state is used without a test, so the caller must have made sure that
// it exists.
bool TryPay(Frame& frame, PlayerRef player, const RecruitConfig::SquadInfo& squad, std::int32_t teamPoints) {
  const auto& state = *TryGetPlayerState(frame, player);
  if (state.tier < squad.tier || state.teamPointsMax - state.teamPoints < teamPoints ||
      !TryAddResource(frame, player, BattleResourceType::Supply, -FP(squad.price.supply), true))
    return false;
  auto* const statistics = TryGetStatistics(frame, player);
  if (auto* const spent = statistics ? SupplySpentOn(*statistics, squad.tier) : nullptr) *spent += squad.price.supply;
  return true;
}

void UpdateStatistics(Frame& frame, EntityRef entity, PlayerRef player, const RecruitConfig& config) {
  for (const auto needType : {NeedType::SquadCreated, NeedType::SquadOfTypeCreated, NeedType::AvailableSquads,
                              NeedType::AvailableSquadsOfType})
    SendNeedEvent(frame, needType, {.playerRef = player, .entityRef = entity});
  const auto* const data = SquadDataOf(frame, entity);
  if (auto* const statistics = data ? TryGetStatistics(frame, player) : nullptr) {
    // A squad of five adds 5 here, but 1 to the number of squads and 1 to the entry of its type.
    statistics->unitsBuilt += static_cast<std::int32_t>(data->Units.size());
    ++statistics->squadsCreatedAmount;
    ++frame.Resolve(statistics->unitsBuiltByType).GetOrAdd(data->UnitType);
  }
  ProcessSquadCreatedStatistics(frame, entity, player, config);
}

// The squad's own modifiers change the configured time first, and the battle's global modifier is
// applied to that result. It needs the created squad, so it can't be asked before recruiting.
FP GetCooldown(const Frame& frame, EntityRef squad, const RecruitConfig& config) {
  return frame.Setup<RuntimeConfig>().GlobalBattleModifiers.ApplyModifier(
      NumericModifierKey::SquadRecruitmentCooldownModifier,
      GetModifiers(frame, squad).squadCooldown.GetModifiedBase(config.info.price.time));
}

}  // namespace

void RecruitmentSystem::Update(Frame& frame) {
  // Cooldowns advance in verified ticks only, not in predicted ones.
  if (frame.IsPredicted()) return;
  for (auto [entity, recruiter] : frame.Filter<Recruiter>()) {
    const auto* const buffs = frame.Get<BuffList>(entity);
    // A negative value stands for no limit.
    const auto limit = buffs ? buffs->GetEffectValue(frame, EffectType::ReducedRecruitCooldown) : -1;
    const auto cooldowns = frame.Resolve(recruiter.recruitCooldowns);
    for (const auto hash : frame.Resolve(recruiter.recruitHashIndexes)) {
      auto& cooldown = *cooldowns.Find(hash);
      // A buff cuts a longer cooldown down to its limit at once, and from there it runs on as
      // usual. With a limit of 5, a cooldown of 20 becomes 5 in this tick and falls by the tick's
      // length in the next. Without a limit it stops at 0.
      cooldown = limit >= 0 && limit < cooldown ? limit : Max(0, cooldown - frame.DeltaTime());
    }
  }
}

// The owner must be on the entity before the recruiter is added; otherwise the tables stay empty
// and nothing can be recruited here.
void RecruitmentInitSystem::OnAdded(Frame& frame, EntityRef entity, Recruiter& recruiter) {
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  const auto* const setup = owner ? frame.PlayerData<RuntimePlayer>(owner->value) : nullptr;
  const auto* const all = frame.Find(recruiter.config);
  if (!setup || !all) return;
  for (const auto& card : setup->cards) {
    const auto& squads = all->info.squads;
    const auto found = std::ranges::find_if(squads, [&](AssetRef<RecruitConfig> squad) {
      const auto* const config = frame.Find(squad);
      return config && config->info.idHashcode == card.idHash;
    });
    // Cards that the configuration doesn't know are passed over. So is a card that is already in
    // the table, which keeps each hash in the index list once.
    if (found == squads.end() || !frame.Resolve(recruiter.recruits).Add(card.idHash, *found)) continue;
    // The inner lookup needs no test, because the search accepts only squads whose configuration
    // was found.
    const auto* const description = frame.Find(frame.Find(*found)->info.descriptionAsset);
    frame.Resolve(recruiter.recruitHashIndexes).Add(card.idHash);
    frame.Resolve(recruiter.recruitCooldowns).Add(card.idHash, 0);
    frame.Resolve(recruiter.recruitTeampointsPriceCache)
        .Add(card.idHash, description ? description->TeamPointsCost : 0);
  }
}

EntityRef InstantiateUnitSquad(Frame& frame, AssetRef<EntityPrototype> prototype, const SquadSpawn& spawn) {
  auto own = spawn;
  // The position is corrected only if both the request and the runtime configuration want it. The
  // destination stays as requested.
  if (spawn.findFreeSpawnPoint && frame.Setup<RuntimeConfig>().MovementCheats.EnableSpawnPointCorrection)
    own.position = FindFreeSpawnPoint(frame, spawn.position);
  const auto entity = CreateFor(frame, prototype, own);
  auto* const squad = frame.Get<Squad>(entity);
  if (!squad) return entity;
  // Must come before the event and the signal, whose listeners then find a squad with its units
  // and its first order.
  InitSquad(frame, entity, *squad, own);
  frame.Raise<EventOnSquadCreated>(entity, spawn.isSkill);
  frame.Signal(&ISignalOnSquadCreated::OnSquadCreated, entity);
  // Squads that the player begins with don't count as created, but they do count as available
  // below.
  if (!spawn.isDefaultSquad)
    for (const auto needType : {NeedType::SquadCreated, NeedType::SquadOfTypeCreated})
      SendNeedEvent(frame, needType, {.value = 1, .entityRef = entity});
  SendNeedEvent(frame, NeedType::AvailableSquads, {.playerRef = spawn.player, .entityRef = entity});
  SendNeedEvent(frame, NeedType::AvailableSquadsOfType);
  return entity;
}

EntityRef InstantiateUnit(Frame& frame, AssetRef<EntityPrototype> prototype, const SquadSpawn& spawn) {
  const auto entity = CreateFor(frame, prototype, spawn);
  if (!entity) return {};
  const auto* const card = frame.Get<MetaInfo>(entity);
  // A unit without MetaInfo gets the modifiers of an empty id.
  frame.Set(entity, MetaModifiersIdHash{
                        FindModifiers(frame, spawn.player, card ? card->idHashcode : IdHashcode(), spawn.isSkill)});
  if (auto* const damageable = frame.Get<Damageable>(entity)) PostInitialize(frame, entity, *damageable, false);
  frame.Set(entity, TriggerSource{});
  frame.Set(entity, TriggerBuffTarget{});
  // Keeps a buff list that the prototype may already have brought.
  frame.GetOrAdd<BuffList>(entity);
  if (auto* const unit = frame.Get<Unit>(entity)) unit->type = prototype;
  frame.Raise<EventOnUnitCreated>(entity);
  return entity;
}

EntityRef TryRecruitUnit(Frame& frame, const Recruitment& recruitment) {
  const auto& [player, creator, squadHash, isSkill, cheat, instant, spawnPoint] = recruitment;
  const auto* const recruiter = frame.Get<Recruiter>(creator);
  const auto* const recruit = recruiter ? frame.Resolve(recruiter->recruits).Find(squadHash) : nullptr;
  const auto* const config = recruit ? frame.Find(*recruit) : nullptr;
  // The check for the player's state belongs here because TryPay relies on it.
  if (squadHash == 0 || !config || !frame.Find(config->info.squadAsset) || !TryGetPlayerState(frame, player)) return {};
  auto& cooldown = *frame.Resolve(recruiter->recruitCooldowns).Find(squadHash);
  // An instant request ignores a running cooldown and, further down, doesn't start a new one.
  if (cooldown > 0 && !instant) return {};
  // All reasons to refuse are checked before the player pays.
  const auto spawn = FindSpawn(frame, *recruiter, recruitment);
  const auto teamPoints = *frame.Resolve(recruiter->recruitTeampointsPriceCache).Find(squadHash);
  // The spawn is tested before TryPay, so a missing headquarters costs the player nothing. A cheat
  // skips the whole payment, and with it the demands for tier and team points.
  if (!spawn || (!cheat && !TryPay(frame, player, config->info, teamPoints))) return {};

  const auto entity = InstantiateUnitSquad(frame, config->info.squadAsset, *spawn);
  if (auto* const squad = frame.Get<Squad>(entity)) squad->tier = config->info.tier;
  UpdateStatistics(frame, entity, player, *config);
  // The cooldown can be set only now, since the new squad's modifiers have a part in it.
  if (!instant) cooldown = GetCooldown(frame, entity, *config);
  return entity;
}

// Goes through all recruiters and takes the first one with this owner.
EntityRef TryGetRecruiterRef(const Frame& frame, PlayerRef player) {
  for (const auto [entity, recruiter, owner] : frame.Filter<Recruiter, PlayerComponent>())
    if (owner.value == player) return entity;
  return {};
}

const Recruiter* TryGetRecruiter(const Frame& frame, PlayerRef player) {
  return frame.Get<Recruiter>(TryGetRecruiterRef(frame, player));
}

// The type must match exactly: a search for DefaultSoldier doesn't fall back on a Global point.
EntityRef TryGetSpawnPoint(const Frame& frame, PlayerRef player, SpawnPointType type) {
  for (const auto [entity, point, transform, owner] : frame.Filter<SpawnPoint, Transform3D, PlayerComponent>())
    if (owner.value == player && point.type == type) return entity;
  return {};
}

}  // namespace game::simulation
