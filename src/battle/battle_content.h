// The data of battles, as people write it. content/README.md says how.
#pragma once

#include <filesystem>
#include <memory>

#include "platform/lockstep/asset.h"

namespace game::simulation {

// "content" of the sources that this was built from.
std::filesystem::path ContentFolder();

// Reads all files below its folder "Battle". Raises one FormatException for all mistakes, which names the asset and the
// field of each, names of assets that don't exist included.
std::shared_ptr<lockstep::AssetDatabase> LoadBattleContent(const std::filesystem::path& content = ContentFolder());

}  // namespace game::simulation
