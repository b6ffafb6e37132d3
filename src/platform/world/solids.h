// Triangles of the solids in a model's file. Only for this folder's files.
#pragma once

#include <functional>
#include <nlohmann/json_fwd.hpp>
#include <string>

#include "platform/world/models.h"

namespace game {

// Gives the file of that name with its bases merged in.
using ModelFiles = std::function<nlohmann::ordered_json(const std::string& name)>;

// Raises a FormatException when the data isn't a model.
ModelShape BuildModelShape(const std::string& name, const ModelFiles& files);

}  // namespace game
