// Addresses and keys of outside services. None is in the repository: a build for players brings them along.
#pragma once

#include <filesystem>
#include <string>

namespace game {

class OutsideSettings {
 public:
  // The environment variable of that name, or else what the optional file OutsideServices.json in the content folder
  // says, which uses the same names: {"GAME_HELP_DESK_URL": "https://..."}. Empty if neither has it. Some are secrets.
  static std::string Get(const std::string& name);
  static std::string Get(const std::string& name, const std::filesystem::path& file);
};

}  // namespace game
