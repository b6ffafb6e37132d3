// Folders that are read as a whole.
#pragma once

#include <filesystem>
#include <vector>

namespace game {

// In the order of their paths. Links to folders are followed, but not those that lead back to a folder above them.
std::vector<std::filesystem::path> FilesBelow(const std::filesystem::path& folder);

}  // namespace game
