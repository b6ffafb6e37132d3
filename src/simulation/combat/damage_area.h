// Places that hurt whoever touches them, in every tick.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct DamageAreaData : Asset {
  FP damage;
  FP lifeTime;
  void Visit(Fields& fields);
};

struct DamageArea {
  AssetRef<DamageAreaData> assetRef;
  FP lifeTime;  // left
  void Visit(Fields& fields);
};

}  // namespace game::simulation
