/*
 * Keeps the prototypes of a map's entities and creates the entities in a frame. Data fills the
 * list through DescribeField, which ends in the same Add that code can call.
 */
#include "simulation/model/map.h"

#include "platform/core/fields.h"
#include "platform/lockstep/links.h"

namespace game::simulation {

// Each prototype has its own allocation, so the reference stays good while the list grows.
EntityPrototype& MapEntities::Add() { return *_all.emplace_back(std::make_unique<EntityPrototype>(_store)); }

void MapEntities::Create(Frame& frame) const {
  std::vector<const EntityPrototype*> prototypes;
  for (const auto& prototype : _all) prototypes.push_back(prototype.get());
  std::int32_t number = 0;
  // Numbers run from 1 in the order of the list, which relies on the entities coming back in that
  // order.
  for (const auto entity : CreateMapEntities(frame, prototypes)) frame.Set(entity, MapEntityLink{++number});
}

FieldType MapEntities::DescribeField() {
  FieldType type{FieldKind::List, 0};
  type.element = &FieldTypeOf<EntityPrototype>;
  type.count = [](const void* all) { return static_cast<const MapEntities*>(all)->_all.size(); };
  // Gives the prototype itself, not the pointer that owns it.
  type.at = [](void* all, std::size_t index) -> void* { return static_cast<MapEntities*>(all)->_all[index].get(); };
  type.clear = [](void* all) { static_cast<MapEntities*>(all)->_all.clear(); };
  type.add = [](void* all, std::string_view) -> void* { return &static_cast<MapEntities*>(all)->Add(); };
  return type;
}

}  // namespace game::simulation
