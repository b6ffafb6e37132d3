// The catalogue of all assets, which says where they are.
#pragma once

#include <cstdint>
#include <deque>
#include <filesystem>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace game {

struct AssetLocation {
  std::string address;
  std::string source;  // a file, or the URL of a remote one
  std::int64_t size = 0;
  std::string hash;                // SHA-256, of remote ones
  std::vector<std::string> needs;  // addresses of remote ones that it can't be shown without

  bool IsRemote() const { return !hash.empty(); }
};

// An asset is found under its own address, and together with others under keys that they share.
class AssetCatalogue {
 public:
  AssetCatalogue(AssetCatalogue&&) noexcept = default;
  AssetCatalogue& operator=(AssetCatalogue&&) noexcept = default;

  // Every file below the folder, by its path; the ending ".json" is left out. A folder's path is the shared key of all
  // that lies in it.
  static AssetCatalogue OfFolder(const std::filesystem::path& folder);

  // { "Units/Tank.png": { "file": "3/tank.png", "size": 5120, "hash": "9f86…", "labels": ["USA_Meta"], "needs": [] } }
  // Files stand beside the catalogue, or below. Raises a FormatException when the text isn't one.
  static AssetCatalogue FromJson(std::string_view json, std::string_view url);
  // Writes the catalogue of all other files in the folder, which can then go to a server as it is.
  static void Write(const std::filesystem::path& folder);
  static constexpr const char* kFileName = "catalog_1.json";

  const std::vector<std::string>& Keys() const { return _keys; }
  // An asset whose own address is the key comes first.
  const std::vector<const AssetLocation*>& Find(const std::string& key) const;
  const std::deque<AssetLocation>& Locations() const { return _locations; }
  const std::string& Url() const { return _url; }  // empty for a folder's

 private:
  AssetCatalogue() = default;
  void Add(AssetLocation location, const std::vector<std::string>& labels);
  std::vector<const AssetLocation*>& LocationsOf(const std::string& key);

  std::string _url;
  std::deque<AssetLocation> _locations;
  std::vector<std::string> _keys;
  std::unordered_map<std::string, std::vector<const AssetLocation*>> _byKey;
};

}  // namespace game
