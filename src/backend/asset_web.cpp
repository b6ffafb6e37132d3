#include "backend/asset_web.h"

#include "platform/core/text.h"
#include "platform/storage/files.h"

namespace game {

WebAnswer GetRemoteAsset(const std::filesystem::path& folder, std::string_view path) {
  constexpr int kPartsOfBuild = 4;
  for (int i = 0; i < 2 + kPartsOfBuild; ++i) TakePart(path, '/');  // nothing stands before the first
  const std::filesystem::path name(path);
  // A link in the folder leads no further than the folder, either.
  const auto file = std::filesystem::weakly_canonical(folder / name);
  const auto inside = file.lexically_relative(std::filesystem::weakly_canonical(folder));
  if (path.empty() || name.is_absolute() || *inside.begin() == ".." || !is_regular_file(file)) return {404, ""};
  return {200, ReadFile(file)};
}

}  // namespace game
