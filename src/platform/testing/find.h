// Look-ups of a view's parts in tests: as templates do, by a path whose names may skip the objects between them.
#pragma once

#include <string>
#include <string_view>

#include "platform/scene/field_binding.h"
#include "platform/ui/label.h"

namespace game {

// Null when there is none.
template <class T>
Ref<T> PartAt(Ref<SceneObject> top, std::string_view path) {
  const auto part = detail::FindByPath(*top->GetTransform(), path, detail::kComponentClass<T>);
  return Ref<T>(static_cast<T*>(part.Pointer()), part.Id());
}

inline std::string TextAt(Ref<SceneObject> top, std::string_view path) { return PartAt<Label>(top, path)->GetText(); }

inline bool IsShown(Ref<SceneObject> top, std::string_view path) {
  return PartAt<GameObject>(top, path)->IsActiveInHierarchy();
}

}  // namespace game
