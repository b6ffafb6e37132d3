// Configuration of what bots recruit and build.
#pragma once

#include "simulation/scenario/need.h"

namespace game::simulation {

struct BuildingOrderData : Asset {
  // Chooses by a card's id or by what a card is like. Of squads there are as many as entries up to this one that name
  // their type or card: an entry by tier or rarity alone recruits nothing.
  struct BuildingOrderInfo {
    FP delay;            // of the whole order, once it is done
    FP selfDelay;        // before this one again
    bool cheat = false;  // costs nothing
    bool instant = false;
    bool useSquadId = false;
    MetaConnector squadId;
    AssetRef<EntityPrototype> overrideSquadAsset;
    simulation::UnitType unitType = UnitType::NoType;
    std::int32_t rarity = 0;  // 0 for any, as the tier
    std::int32_t tier = 0;
    ConstructionType buildingType = ConstructionType::None;
    EntityTag tags{};
    std::vector<Need> needsOr;
    std::int32_t buildingEntityCount = 0;  // that is enough

    bool HasUnitType() const { return unitType != UnitType{} && unitType != UnitType::NoType; }
    void Visit(Fields& fields);
  };
  bool cheatTier = false;
  std::vector<BuildingOrderInfo> buildingsOrder;
  void Visit(Fields& fields);
};

struct BuildingOrderVariantsConfig : Asset {
  struct BuildingOrderVariant {
    AssetRef<BuildingOrderData> buildingsOrderRef;
    BuildingOrderData buildingsOrder;  // written here, not referred to
    void Visit(Fields& fields);
  };
  struct BuildingOrderConditionalVariant : BuildingOrderVariant {
    std::vector<Need> conditions;
    void Visit(Fields& fields);
  };
  // One of the entries is drawn before the battle.
  struct BuildingOrderRandomVariant : BuildingOrderConditionalVariant {
    struct Entry {
      FP value;  // rises to 1
      AssetRef<BuildingOrderData> buildingOrderDataRef;
      void Visit(Fields& fields);
    };
    std::vector<Entry> entries;

    // The order of the entry, or the variant's own order when there is no entry with that index.
    AssetRef<BuildingOrderData> GetOrderData(std::int32_t index) const {
      const auto entry = static_cast<std::size_t>(index);
      return entry < entries.size() ? entries[entry].buildingOrderDataRef : buildingsOrderRef;
    }
    void Visit(Fields& fields);
  };
  std::vector<BuildingOrderRandomVariant> buildingOrderVariants;  // the first that applies
  BuildingOrderVariant defaultBuildingOrder;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
