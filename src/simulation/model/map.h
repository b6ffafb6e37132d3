// The map on which a battle takes place.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/lockstep/navigation/map_geometry.h"
#include "platform/lockstep/prototype.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct EntityPrewarmConfig;

// The entities that stand on a map from the start. In data a list of {"components": {...}}; they name each other by
// their place in it, from 1.
class MapEntities {
 public:
  explicit MapEntities(std::shared_ptr<PrototypeStore> store) : _store(std::move(store)) {}

  EntityPrototype& Add();
  void Create(Frame& frame) const;

  static FieldType DescribeField();

 private:
  std::shared_ptr<PrototypeStore> _store;
  std::vector<std::unique_ptr<EntityPrototype>> _all;
};

struct Map : Asset {
  explicit Map(std::shared_ptr<PrototypeStore> store) : entities(std::move(store)) {}

  std::string scene;  // that shows it
  MapGeometry geometry;
  MapEntities entities;
  AssetRef<EntityPrewarmConfig> AdditionalEntityPrewarmConfig;  // for tutorials; most maps have none
  void Visit(Fields& fields);
};

}  // namespace game::simulation
