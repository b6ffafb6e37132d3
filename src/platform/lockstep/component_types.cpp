/*
 * Numbers component types in the order of Add, keeping _types and _sizes in step under that
 * number.
 */
#include "platform/lockstep/component_types.h"

#include "platform/core/errors.h"
#include "platform/lockstep/fields.h"

namespace game::lockstep {

// Slot 0 is taken from the start, so that 0 in _ids can mean "not listed".
ComponentTypes::ComponentTypes() : _types(1), _sizes(1), _ids(detail::TypeCount()) {}

void ComponentTypes::Add(detail::ComponentType type) {
  auto& id = _ids[type.typeIndex];
  if (id) throw DuplicateKeyException(type.type.Name() + " is in the list of components twice.");
  id = static_cast<std::uint32_t>(_types.size());
  type.hasCollections = type.fields && detail::HasCollections(type.fields(), type.initial.data());
  _sizes.push_back(type.size);
  _types.push_back(std::move(type));
}

}  // namespace game::lockstep
