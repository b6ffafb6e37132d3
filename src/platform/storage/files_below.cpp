/*
 * Walks down a folder, through links too, and collects the regular files. At a link that leads to
 * a folder on its own path the walk turns back, or it would go in circles.
 */
#include "platform/storage/files_below.h"

#include <algorithm>

namespace game {
namespace {

bool LeadsBack(const std::filesystem::path& link) {
  auto above = absolute(link);
  while (above != above.root_path()) {
    above = above.parent_path();
    // Compares the folders themselves and not their names, so a link is recognised by its target.
    if (equivalent(link, above)) return true;
  }
  return false;
}

}  // namespace

std::vector<std::filesystem::path> FilesBelow(const std::filesystem::path& folder) {
  constexpr auto kFollow = std::filesystem::directory_options::follow_directory_symlink;
  std::vector<std::filesystem::path> files;
  for (std::filesystem::recursive_directory_iterator entry(folder, kFollow), end; entry != end; ++entry) {
    if (entry->is_regular_file()) files.push_back(entry->path());
    if (entry->is_symlink() && entry->is_directory() && LeadsBack(entry->path())) entry.disable_recursion_pending();
  }
  std::ranges::sort(files);
  return files;
}

}  // namespace game
