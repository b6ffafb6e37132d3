// The files of the battles' data, as people write them. content/README.md says how.
#pragma once

#include <filesystem>
#include <memory>
#include <string_view>

#include "platform/lockstep/asset.h"

namespace game::simulation {

// The content that the program has come with.
std::filesystem::path ContentFolder();

// Reads all files below its folder "Battle". Raises one FormatException for all mistakes, with a line for each that
// names file, record and field. To name an asset that doesn't exist, or one of the wrong type, is a mistake too.
std::shared_ptr<lockstep::AssetDatabase> LoadBattleContent(const std::filesystem::path& content = ContentFolder());

}  // namespace game::simulation

namespace game::battle {

namespace detail {
const lockstep::Asset& FindSettings(const lockstep::AssetDatabase& assets, std::string_view name);
}

// A record of Battle/Settings.json. Raises a KeyNotFoundException where there is none.
template <class T>
const T& FindSettings(const lockstep::AssetDatabase& assets, std::string_view name) {
  return dynamic_cast<const T&>(detail::FindSettings(assets, name));
}

}  // namespace game::battle
