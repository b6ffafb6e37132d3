/*
 * Turns prototypes read from data into components, and copies those onto the entities of a frame.
 * A prototype is itself an entity in the storage of a shared store. Reading fills it through Slot,
 * which shows each component type as an optional field that can be added, visited or cleared.
 * AddTo then copies the components one by one, has their collections and entity references settled
 * for the frame, and hands them over. Single entities and whole maps both end there; a map's
 * entities are all created before the first gets its components, so that they can name later ones.
 */
#include "platform/lockstep/prototype.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <memory_resource>

#include "platform/core/format.h"
#include "platform/lockstep/fields.h"

namespace game::lockstep {
namespace {

struct NoFields {
  void Visit(Fields&) {}
};

}  // namespace

// One component as an optional field.
struct EntityPrototype::Slot {
  detail::Storage& storage;
  EntityRef entity;
  std::uint32_t type;
  const detail::ComponentType& info;

  void* Get() const { return storage.Find(type, entity); }
  void* Add() const {
    auto* const component = storage.Attach(type, entity);
    std::copy(info.initial.begin(), info.initial.end(), static_cast<std::byte*>(component));
    return component;
  }
  void Clear() const {
    if (!Get()) return;
    // Collections go first, because they are reached through the component, which must still be
    // attached.
    if (info.hasCollections) detail::FreeCollections(storage, info.fields(), Get());
    storage.Detach(type, entity);
    storage.Reclaim([](std::uint32_t, void*) {});
  }
};

// _store is declared before _entity, so it is filled by the time the entity is created from it;
// the parameter has been moved from by then.
EntityPrototype::EntityPrototype(std::shared_ptr<PrototypeStore> store)
    : _store(std::move(store)), _entity(_store->_storage.Create()) {}

EntityPrototype::~EntityPrototype() {
  const auto types = _store->_types.All();
  for (std::uint32_t type = 1; type < types.size(); ++type) Slot{_store->_storage, _entity, type, types[type]}.Clear();
  _store->_storage.Doom(_entity);
  _store->_storage.Release(_entity);
}

const void* EntityPrototype::Find(std::uint32_t typeIndex) const {
  return _store->_storage.Find(_store->_types.Ids()[typeIndex], _entity);
}

void EntityPrototype::Visit(Fields& fields) {
  FieldType type{FieldKind::Record, 0};
  type.visit = [](void* prototype, Fields& inner) { static_cast<EntityPrototype*>(prototype)->VisitComponents(inner); };
  fields("components", this, type);
}

void EntityPrototype::VisitComponents(Fields& fields) {
  const detail::VisitScope scope(_store->_storage);
  FieldType optional{FieldKind::Optional, 0};
  optional.count = [](const void* slot) -> std::size_t { return static_cast<const Slot*>(slot)->Get() != nullptr; };
  optional.at = [](void* slot, std::size_t) { return static_cast<Slot*>(slot)->Get(); };
  optional.clear = [](void* slot) { static_cast<Slot*>(slot)->Clear(); };
  optional.add = [](void* slot, std::string_view) { return static_cast<Slot*>(slot)->Add(); };
  const auto types = _store->_types.All();
  for (std::uint32_t type = 1; type < types.size(); ++type) {
    Slot slot{_store->_storage, _entity, type, types[type]};
    // A type without fields still needs an element, so that {} in the data can stand for it.
    optional.element = slot.info.fields ? slot.info.fields : &FieldTypeOf<NoFields>;
    fields(slot.info.type.Name().c_str(), &slot, optional);
  }
}

void EntityPrototype::AddTo(Frame& frame, EntityRef entity, std::span<const EntityRef> map) const {
  const auto find = [&](std::int32_t number) {
    // Numbers count from 1: with two entities on the map, 2 gives map[1] and 3 is logged. The cast
    // makes a negative number huge, so it is logged too. What is logged becomes an empty
    // reference.
    if (static_cast<std::size_t>(number) <= map.size()) return map[static_cast<std::size_t>(number) - 1];
    frame.Log(Severity::Error, Format("{0} names entity {1}, which isn't on the map.", Path(), number));
    return EntityRef();
  };
  const detail::FindOnMap findOnMap = std::ref(find);
  const auto types = _store->_types.All();
  // Units and projectiles are made all the time: what they consist of fits in here, without asking for memory.
  std::array<std::uint64_t, 256> room;
  std::pmr::monotonic_buffer_resource memory(room.data(), sizeof(room));
  std::pmr::vector<std::uint64_t> component(&memory);
  component.reserve(room.size());
  for (std::uint32_t type = 1; type < types.size(); ++type) {
    const auto& info = types[type];
    const auto* const data = _store->_storage.Find(type, _entity);
    if (!data) continue;
    // Enough whole words, and at least one: 12 bytes take 2, 16 take 3. Components below 2048
    // bytes stay within the 256 words reserved; a larger one makes the vector grow beyond the
    // room.
    component.resize(info.size / sizeof(std::uint64_t) + 1);
    std::memcpy(component.data(), data, info.size);
    // Works on the copy, so that the prototype keeps its own numbers and collections for the next
    // entity.
    if (info.fields) detail::Settle(frame._storage, _store->_storage, info.fields(), component.data(), findOnMap);
    frame.SetComponent(info.typeIndex, entity, component.data(), "");
  }
}

EntityRef Frame::Create(const EntityPrototype& prototype) {
  const auto entity = Create();
  prototype.AddTo(*this, entity, {&entity, 1});
  return entity;
}

EntityRef Frame::Create(AssetRef<EntityPrototype> prototype) {
  const auto* const found = Find(prototype);
  return found ? Create(*found) : EntityRef();
}

std::vector<EntityRef> CreateMapEntities(Frame& frame, std::span<const EntityPrototype* const> prototypes) {
  std::vector<EntityRef> entities;
  for (std::size_t i = 0; i < prototypes.size(); ++i) entities.push_back(frame.Create());
  for (std::size_t i = 0; i < prototypes.size(); ++i) prototypes[i]->AddTo(frame, entities[i], entities);
  return entities;
}

}  // namespace game::lockstep
