// The binding of a template's references to the objects that they name. Internal to the scene.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>
#include <vector>

#include "platform/scene/game_object.h"

namespace game::detail {

// What stands at the path, or else the nearest thing of the wanted class inside it; null when there is none. A name in
// the path may also stand for the nearest object of that name further down. Two equally near are a FormatException.
AnyRef FindByPath(Transform& start, std::string_view path, const ComponentClass& wanted);

// Sets the component's references that `written` doesn't mention, by their names and by the hints in its list of
// fields. Returns the names of those that stay empty although they aren't optional.
std::vector<std::string> BindFields(Component& component, const nlohmann::ordered_json& written);

}  // namespace game::detail
