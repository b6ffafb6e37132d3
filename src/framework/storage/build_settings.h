// Addresses, keys and passwords that a build for players brings along. None is in the repository.
#pragma once

#include <filesystem>
#include <string>

namespace game {

class BuildSettings {
 public:
  // The environment variable of that name, or else what the optional file BuildSettings.json in the content folder
  // says, which uses the same names: {"GAME_HELP_DESK_URL": "https://..."}. Empty if neither has it. Some are secrets.
  static std::string Get(const std::string& name);
  static std::string Get(const std::string& name, const std::filesystem::path& file);
};

}  // namespace game
