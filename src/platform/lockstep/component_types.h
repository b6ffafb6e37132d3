// The component types of a game. Their order numbers them from 1, and is the same on every device.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "platform/core/fields.h"
#include "platform/lockstep/system.h"
#include "platform/lockstep/type_index.h"

namespace game::lockstep {

namespace detail {

// One component type, without the type.
struct ComponentType {
  Type type;
  std::uint32_t typeIndex;
  std::uint32_t size;            // 0 for a mere mark
  const FieldType& (*fields)();  // null for a mark
  std::vector<std::byte> initial;
  bool hasCollections;

  // The component's own part in being added.
  void (*prepare)(void* component, Frame& frame);
  // A system as the handler of additions or removals, or null; and the call of such a handler.
  void* (*asOnAdded)(System& system);
  void* (*asOnRemoved)(System& system);
  void (*callOnAdded)(void* handler, Frame& frame, EntityRef entity, void* component);
  void (*callOnRemoved)(void* handler, Frame& frame, EntityRef entity, void* component);
};

}  // namespace detail

// A component is a Plain record that lists its fields in Visit. One that can't do without its collections makes them in
// `void Prepare(Frame& frame)`, which runs when it is added, before systems learn of it.
class ComponentTypes {
 public:
  ComponentTypes();

  template <class... T>
  ComponentTypes& Add() {
    (Add(Describe<T>()), ...);
    return *this;
  }

  std::span<const detail::ComponentType> All() const { return _types; }  // the first one is a placeholder for number 0
  std::span<const std::uint32_t> Sizes() const { return _sizes; }
  const std::uint32_t* Ids() const { return _ids.data(); }  // by type index; 0 for other types

 private:
  template <class T>
  static detail::ComponentType Describe() {
    static_assert(Plain<T>, "a frame holds plain values only; see Plain");
    detail::ComponentType type{};
    type.type = Type::Of<T>();
    type.typeIndex = detail::kTypeIndex<T>;
    if constexpr (!std::is_empty_v<T>) {
      static const T kInitial{};
      const auto* const bytes = reinterpret_cast<const std::byte*>(&kInitial);
      type.initial.assign(bytes, bytes + sizeof(T));
      type.size = sizeof(T);
      type.fields = &FieldTypeOf<T>;
    }
    if constexpr (requires(T& component, Frame& frame) { component.Prepare(frame); })
      type.prepare = [](void* component, Frame& frame) { static_cast<T*>(component)->Prepare(frame); };
    type.asOnAdded = [](System& system) -> void* { return dynamic_cast<IOnAdded<T>*>(&system); };
    type.asOnRemoved = [](System& system) -> void* { return dynamic_cast<IOnRemoved<T>*>(&system); };
    type.callOnAdded = [](void* handler, Frame& frame, EntityRef entity, void* component) {
      static_cast<IOnAdded<T>*>(handler)->OnAdded(frame, entity, *static_cast<T*>(component));
    };
    type.callOnRemoved = [](void* handler, Frame& frame, EntityRef entity, void* component) {
      static_cast<IOnRemoved<T>*>(handler)->OnRemoved(frame, entity, *static_cast<T*>(component));
    };
    return type;
  }
  void Add(detail::ComponentType type);

  std::vector<detail::ComponentType> _types;
  std::vector<std::uint32_t> _sizes;
  std::vector<std::uint32_t> _ids;
};

}  // namespace game::lockstep
