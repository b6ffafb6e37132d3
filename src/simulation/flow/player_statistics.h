// A battle's statistics of each player: for the result, and for conditions during the battle.
#pragma once

#include "simulation/buildings/construction_type.h"
#include "simulation/model/engine.h"
#include "simulation/model/entity_tag.h"
#include "simulation/squads/unit_type.h"

namespace game::simulation {

struct RecruitConfig;

enum class EntityType : std::int32_t { None, Building, Squad };

// The supply that a player spent, by purpose.
struct SupplySpendData {
  std::int32_t pillbox = 0;
  std::int32_t tier1units = 0;
  std::int32_t tier2units = 0;
  std::int32_t tier2unlock = 0;
  std::int32_t tier3units = 0;
  std::int32_t tier3unlock = 0;
  std::int32_t total = 0;
  std::int32_t upgradePillbox = 0;
  std::int32_t upgradeWatchTower = 0;
  std::int32_t watchTower = 0;
  void Visit(Fields& fields);
};

// A squad or building that the player can get.
struct BuildingOrderElementData {
  std::uint64_t id = 0;  // of a squad's prototype, or of a building's data
  EntityTag tags{};
  std::int32_t supply = 0;  // its price
  std::int32_t tier = 0;
  std::int32_t rarity = 0;
  UnitType unitType{};
  void Visit(Fields& fields);
};

struct ListIds {
  ListRef<BuildingOrderElementData> ids;
  void Visit(Fields& fields);
};

// On the player's avatar. "ById" means by the hash of the card's id.
struct PlayerStatistics {
  template <class Key, class Value>
  using By = DictionaryRef<Key, Value>;

  FP supplyCollected;
  SupplySpendData supplySpend;

  std::int32_t buildingsConstructed = 0;
  std::int32_t buildingsDestroyed = 0;
  std::int32_t killedSquadsAmount = 0;
  std::int32_t neutralCoverDestroyedAmount = 0;
  std::int32_t rankMaxUpgradedUnitsAmount = 0;
  std::int32_t resourcePackageCapturedAmount = 0;
  std::int32_t resourcePointsCapturedAmount = 0;  // all points, strategic ones too
  std::int32_t skillActivatedCount = 0;
  std::int32_t specializedBuildingAmount = 0;
  std::int32_t squadsCreatedAmount = 0;
  std::int32_t strategicPointsCapturedAmount = 0;
  std::int32_t unitsBuilt = 0;
  std::int32_t unitsKilled = 0;
  Bool32 firstBloodAchieved;

  By<ConstructionType, ListIds> availableBuildingsByType;
  By<std::int32_t, BuildingOrderElementData> availableUnitsById;
  By<std::int32_t, ListIds> availableUnitsByRarity;
  By<std::int32_t, ListIds> availableUnitsByTier;
  By<UnitType, ListIds> availableUnitsByType;
  By<std::int32_t, AssetRef<RecruitConfig>> recruitConfigsByMetaHashcode;

  By<std::int32_t, std::int32_t> createdUnitsById;
  By<EntityTag, std::int32_t> createdUnitsByTags;
  By<std::int32_t, std::int32_t> createdUnitsByTier;
  By<UnitType, std::int32_t> unitsBuiltByType;
  By<std::int32_t, std::int32_t> lostSquadsById;
  By<std::int32_t, std::int32_t> killedSquadsById;
  By<EntityTag, std::int32_t> killedSquadsByTags;
  By<std::int32_t, std::int32_t> killedSquadsByTier;
  By<UnitType, std::int32_t> killedSquadsByType;

  By<std::int32_t, FP> damageById;
  By<std::int32_t, FP> damageByInCover;  // the shooter's player index * 1000, + 1 from a cover
  By<EntityTag, FP> damageByEntityTags;
  By<EntityType, FP> damageByEntityType;
  By<std::int32_t, FP> receivedDamageById;
  By<std::int32_t, FP> blockDamageById;
  By<std::int32_t, FP> unitEfficiencyById;  // damage done, in supply
  By<std::int32_t, std::int32_t> restoredHealthById;
  By<EntityType, std::int32_t> restoredHealthByEntityType;
  By<UnitType, std::int32_t> restoredHealthByUnitType;
  By<ConstructionType, std::int32_t> restoredHealthByBuildingType;

  By<ConstructionType, std::int32_t> buildingsConstructedByType;
  By<ConstructionType, std::int32_t> buildingsDestroyedByType;
  By<ConstructionType, std::int32_t> ownBuildingsDestroyedByType;
  By<ConstructionType, std::int32_t> specializedBuildingsByType;

  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

}  // namespace game::simulation
