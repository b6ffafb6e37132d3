// Configuration of what can be recruited.
#pragma once

#include "simulation/model/values.h"

namespace game::simulation {

struct SquadData;

struct TimeResourcePrice {
  std::int32_t supply = 0;
  FP time;  // seconds until the squad can be recruited again
  void Visit(Fields& fields);
};

struct RecruitConfig : Asset {
  struct SquadInfo {
    IdHashcode idHashcode;
    std::int32_t tier = 0;  // that the player needs
    TimeResourcePrice price;
    AssetRef<EntityPrototype> squadAsset;
    AssetRef<SquadData> descriptionAsset;
    void Visit(Fields& fields);
  };
  SquadInfo info;
  void Visit(Fields& fields);
};

// All squads of a faction.
struct RecruiterConfig : Asset {
  struct SquadsInfo {
    std::vector<AssetRef<RecruitConfig>> squads;
    void Visit(Fields& fields);
  };
  SquadsInfo info;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
