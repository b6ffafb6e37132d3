// JSON documents that lie in files.
#pragma once

#include <filesystem>
#include <nlohmann/json_fwd.hpp>

namespace game {

// Raises a FormatException that names the file when it isn't JSON.
nlohmann::ordered_json ReadJsonFile(const std::filesystem::path& file);

}  // namespace game
