// Brings remote assets to this device, where they stay until no catalogue lists them any more.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "platform/assets/asset_catalogue.h"
#include "platform/assets/asset_operation.h"

namespace game {

class AssetDownloads {
 public:
  // The content at the URL; any answer but a success raises an error.
  static Task<std::string> Get(std::string url, CancellationToken token = {});

  static std::string HashOf(std::string_view content);  // as catalogues name it

  // Where the content lies, or will lie.
  static std::filesystem::path FileOf(const AssetLocation& location);
  static bool IsOnDevice(const AssetLocation& location);

  // Content that differs from what the catalogue says is refused. Two downloads of one file at once are one.
  static Task<> Fetch(AssetLocation location);
  static AssetOperation FetchAll(std::vector<AssetLocation> locations);

  // Deletes downloaded files that none of the catalogues lists, or that have lost a part.
  static void Tidy(const std::vector<AssetCatalogue>& catalogues);
};

}  // namespace game
