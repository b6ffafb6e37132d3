/*
 * Sets a player up when the first record arrives in a verified tick: the avatar gets the
 * modifiers, a second entity gets the economy, and the avatar's statistics get the lists of units
 * and buildings the player can have. The order matters, as the unit list needs the modifiers'
 * cards and the entity's Recruiter, and the building list needs its BuildingConstructor. Later
 * records of the same player are only logged and announced. When the battle starts, the distance
 * between the headquarters is stored.
 */
#include <algorithm>

#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/prototype.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/damageable.h"
#include "simulation/economy/economy_data.h"
#include "simulation/economy/player_state.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/events.h"
#include "simulation/flow/player_init_systems.h"
#include "simulation/flow/player_statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_player.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Neutral buildings use the mean of all players' building modifiers: 0.2 and 0.4 give 0.3. It is
// computed again for each player set up, so it shifts as players arrive.
void RecalculateNeutralModifiers(Frame& frame) {
  FP sum;
  int count = 0;
  for (const auto [entity, avatar, modifiers] : frame.Filter<PlayerAvatar, PlayerMetaModifiers>()) {
    sum += modifiers.buildings.modifier;
    ++count;
  }
  // The lower bound of 1 avoids a division by zero if there is no avatar.
  frame.Globals<Globals>().neutralBuildingModifiers.modifier = sum / std::max(count, 1);

  for (auto [entity, building, damageable] : frame.Filter<Building, Damageable>()) {
    const auto* const data = frame.Find(building.assetConf);
    // Type None marks the neutral buildings. They go through PostInitialize again, after the new
    // mean has been stored.
    if (data && data->buildingType == ConstructionType::None) PostInitialize(frame, entity, damageable, true);
  }
}

void UpdateMetaModifiers(Frame& frame, const RuntimePlayer& data, EntityRef avatar) {
  auto& modifiers = *frame.Get<PlayerMetaModifiers>(avatar);
  // Has to be written before the mean is computed, because that reads the modifiers back from the
  // avatars, this one included.
  modifiers.buildings = data.buildingsModifiers;
  for (const auto& card : data.modifiers) frame.Resolve(modifiers.byHashcode).Add(card.idHashcode, card);
  RecalculateNeutralModifiers(frame);
}

// The systems that set up recruiters and constructors need to know the player, who therefore comes first.
EntityRef InitializeEconomics(Frame& frame, PlayerRef player, const RuntimePlayer& data) {
  // Stands in when the tier table is missing or empty, so the player still gets all the
  // components, with default values. It is static because tier is only a reference to it.
  static const TierData::TierInfo kNone;
  const auto* const tiers = frame.Find(data.tierData);
  // Players start with the first tier.
  const auto& tier = tiers && !tiers->data.empty() ? tiers->data[0] : kNone;
  const auto entity = frame.Create();
  frame.Set(entity, PlayerComponent{player});
  frame.Set(entity, TeamComponent{data.team});
  frame.Set(entity, TeamPointsHolder{.value = tier.teamPoints, .enabled = true});
  frame.Set(entity, ResourceGenerator{
                        .debuffStagesData = tier.stagesData, .supplyPerSecond = tier.supplyPerSecond, .enabled = true});
  frame.Set(entity, Recruiter{.config = data.recruiterConfig, .globalSpawn = true});
  frame.Set(entity, BuildingConstructor{.constructionDataRef = data.constructionData});
  frame.Set(entity, BuffList{});
  return entity;
}

template <class Key>
void AddTo(Frame& frame, DictionaryRef<Key, ListIds> lists, Key key, const BuildingOrderElementData& element) {
  // GetOrAdd makes the entry for a key on first use, so callers needn't prepare the keys.
  frame.Allocate(frame.Resolve(lists).GetOrAdd(key).ids).Add(element);
}

// Goes through the recruits of the economy's Recruiter and files each available one by tier,
// rarity, type and id. Recruits whose assets can't be found are skipped without an error.
void SetupAvailableUnits(Frame& frame, PlayerRef player, EntityRef economy, EntityRef avatar) {
  auto& statistics = *frame.Get<PlayerStatistics>(avatar);
  const auto cards = frame.Resolve(frame.Get<PlayerMetaModifiers>(avatar)->byHashcode);
  if (const auto* const recruits = frame.Find(frame.Get<Recruiter>(economy)->config))
    for (const auto recruit : recruits->info.squads) {
      const auto* const config = frame.Find(recruit);
      if (!config) continue;
      const auto& info = config->info;
      // Add fails for a hashcode that is already there, so a recruit listed twice is taken once.
      // This comes before the check for a card: a recruit without one can still be looked up here,
      // but isn't offered as available.
      if (!frame.Resolve(statistics.recruitConfigsByMetaHashcode).Add(info.idHashcode, recruit)) continue;
      const auto* const card = cards.Find(info.idHashcode);
      const auto* const prototype = frame.Find(info.squadAsset);
      const auto* const squad = prototype ? prototype->Get<Squad>() : nullptr;
      const auto* const squadData = squad ? frame.Find(squad->assetConf) : nullptr;
      // The player must have a card for the unit, and its prototype must lead to squad data.
      if (!card || !squadData) continue;

      // Put together from three sources: tags and rarity come from the player's card, supply and
      // tier from the recruit's configuration, the unit type from the squad data.
      const BuildingOrderElementData element{.id = info.squadAsset.id,
                                             .tags = card->tags,
                                             .supply = info.price.supply,
                                             .tier = info.tier,
                                             .rarity = card->rarity,
                                             .unitType = squadData->UnitType};
      AddTo(frame, statistics.availableUnitsByTier, element.tier, element);
      AddTo(frame, statistics.availableUnitsByRarity, element.rarity, element);
      AddTo(frame, statistics.availableUnitsByType, element.unitType, element);
      if (const auto* const id = prototype->Get<MetaInfo>())
        frame.Resolve(statistics.availableUnitsById).Set(id->idHashcode, element);
    }
  // Raised even if the Recruiter has no configuration and the lists stay empty.
  frame.Raise<EventOnPlayerAvailableUnitsSet>(player, economy);
}

// The first building of each type.
void SetupAvailableBuildings(Frame& frame, const RuntimePlayer& data, EntityRef economy, EntityRef avatar) {
  const auto byType = frame.Get<PlayerStatistics>(avatar)->availableBuildingsByType;
  const auto add = [&](ConstructionType type, AssetRef<BuildingData> building) {
    // The dictionary is resolved anew for each building, as AddTo may have added to it since the
    // last one.
    if (!frame.Resolve(byType).Contains(type)) AddTo(frame, byType, type, {.id = building.id});
  };
  for (const auto [id, building] : frame.Resolve(frame.Get<BuildingConstructor>(economy)->availableBuildingData))
    if (const auto* const buildingData = frame.Find(building)) add(buildingData->buildingType, building);
  if (const auto* const construction = frame.Find(data.constructionData))
    add(ConstructionType::HQFortification, construction->headquartersInfo.hqPillboxRef);
}

}  // namespace

void PlayerInitSystem::OnInit(Frame& frame) {
  frame.Log(Severity::Info, Format("Started game with {0} players", frame.PlayerCount()));
}

void PlayerInitSystem::OnPlayerDataSet(Frame& frame, PlayerRef player) {
  if (frame.IsPredicted()) return;
  // The player's data must already be stored when the signal comes, as it is used without a check.
  const auto& data = *frame.PlayerData<RuntimePlayer>(player);
  const auto avatar = GetOrCreatePlayerAvatar(frame, player);
  // Players may send their record again. Without this check each repeat would create another
  // economy entity, with its own points and generator.
  if (!frame.Get<PlayerAvatar>(avatar)->initialized) {
    UpdateMetaModifiers(frame, data, avatar);
    const auto economy = InitializeEconomics(frame, player, data);
    SetupAvailableUnits(frame, player, economy, avatar);
    SetupAvailableBuildings(frame, data, economy, avatar);
    // Set only after all steps are done, as it keeps them from running again.
    frame.Get<PlayerAvatar>(avatar)->initialized = true;
  }
  frame.Log(Severity::Info, Format("Init player: {0}", data));
  frame.Raise<EventOnPlayerDataSet>(player);
}

void PlayerInitSystem::OnGameStateChanged(Frame& frame, GameState gameState) {
  if (gameState != GameState::Battle) return;
  for (const auto [entity, avatar, owner] : frame.Filter<PlayerAvatar, PlayerComponent>()) {
    const auto [own, other] = GetCommandCentersPositions(frame, GetPlayerTeamIdx(frame, owner.value));
    frame.Globals<Globals>().distanceBetweenHQs = Distance(own, other);
    // One avatar is enough: seen from the other team, own and other change places and the distance
    // stays the same.
    return;
  }
}

}  // namespace game::simulation
