// Entities as data: squads, buildings, places on a map.
//
//   {"type": "EntityPrototype", "components": {"Unit": {"assetConf": "Units/Rifleman"}, "Selectable": {}}}
//
// Fields that the data doesn't name keep the value that the component has by itself. A collection is an array, a
// dictionary an object; empty ones aren't allocated. A reference to another entity is its number on the map; in a
// prototype that stands on none, 1 is the entity itself.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "platform/lockstep/asset.h"
#include "platform/lockstep/component_types.h"
#include "platform/lockstep/frame.h"

namespace game::lockstep {

// Holds the components of all prototypes of a game.
class PrototypeStore {
 public:
  explicit PrototypeStore(ComponentTypes types) : _types(std::move(types)), _storage(_types.Sizes(), 0) {}

 private:
  friend class EntityPrototype;

  const ComponentTypes _types;
  detail::Storage _storage;
};

// For a database: assets.AddType<EntityPrototype>("EntityPrototype", store).
class EntityPrototype : public Asset {
 public:
  explicit EntityPrototype(std::shared_ptr<PrototypeStore> store);
  ~EntityPrototype() override;

  template <class T>
  const T* Get() const {
    return static_cast<const T*>(Find(detail::kTypeIndex<T>));
  }
  // A list in one of its components.
  template <class T>
  List<const T> Resolve(ListRef<T> list) const {
    return {_store->_storage, list.handle};
  }
  template <class T>
  bool Has() const {
    return Get<T>() != nullptr;
  }

  void Visit(Fields& fields);

  // Gives the components to an entity, in the order of their types; systems react to each.
  void AddTo(Frame& frame, EntityRef entity, std::span<const EntityRef> map) const;

 private:
  struct Slot;

  void VisitComponents(Fields& fields);
  const void* Find(std::uint32_t typeIndex) const;

  const std::shared_ptr<PrototypeStore> _store;
  const EntityRef _entity;
};

// Makes the entities of a map. Their references to each other are numbers in this list, from 1.
std::vector<EntityRef> CreateMapEntities(Frame& frame, std::span<const EntityPrototype* const> prototypes);

}  // namespace game::lockstep
