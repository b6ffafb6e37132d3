#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace game {

// The words that no player may be named after, as far as the client brings them along: one a line. A file that can't be
// read is an error in the log and an empty list.
std::vector<std::string> LoadWordsBlacklist(const std::filesystem::path& file);

}  // namespace game
