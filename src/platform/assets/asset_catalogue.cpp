/*
 * Lists assets by address and label, either from a folder on disk or from a JSON catalogue.
 * OfFolder scans the files, Write turns such a scan into the catalogue with sizes and hashes, and
 * FromJson checks each entry and joins its file to the catalogue's own address. Both ways of
 * loading end in Add, which stores the location and files it under its keys for Find.
 */
#include "platform/assets/asset_catalogue.h"

#include <algorithm>
#include <map>
#include <utility>

#include "platform/assets/asset_downloads.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/storage/files.h"
#include "platform/storage/files_below.h"

namespace game {
namespace {

constexpr std::int64_t kLargestFile = std::int64_t{1} << 32;  // so that sizes can be added up

struct Entry {
  std::string file;
  std::int64_t size = 0;
  std::string hash;
  std::vector<std::string> labels;
  std::vector<std::string> needs;

  void Visit(Fields& fields) {
    fields("file", file);
    fields("size", size);
    fields("hash", hash);
    fields("labels", labels);
    fields("needs", needs);
  }
};

// It also names the file's copy on this device.
bool IsHash(std::string_view text) {
  // Capital letters are refused too, so one hash has just one spelling.
  return text.size() == 64 && text.find_first_not_of("0123456789abcdef") == std::string_view::npos;
}

// Whether the file stands beside the catalogue or below, and its name means the same in an address.
bool IsBelow(std::string_view file) {
  constexpr std::string_view kSafe = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-_./";
  // Only a whole part of the path counts as "..": "a..b" passes, "a/../b" doesn't.
  return !file.empty() && file.find_first_not_of(kSafe) == std::string_view::npos && file.front() != '/' &&
         std::ranges::count(std::filesystem::path(file), "..") == 0;
}

}  // namespace

AssetCatalogue AssetCatalogue::OfFolder(const std::filesystem::path& folder) {
  if (!is_directory(folder)) throw Exception(Format("There is no folder {0} to load assets from.", folder.string()));
  AssetCatalogue catalogue;
  for (const auto& file : FilesBelow(folder)) {
    if (file.filename().string().starts_with('.')) continue;
    auto address = file.lexically_relative(folder);
    // Only .json is dropped: "ui/menu/start.json" has the address "ui/menu/start" and the labels
    // "ui/menu" and "ui", while a picture keeps its extension.
    if (address.extension() == ".json") address.replace_extension();
    std::vector<std::string> folders;
    for (auto above = address.parent_path(); !above.empty(); above = above.parent_path())
      folders.push_back(above.generic_string());
    const auto size = static_cast<std::int64_t>(file_size(file));
    catalogue.Add({address.generic_string(), file.string(), size, {}, {}}, folders);
  }
  return catalogue;
}

void AssetCatalogue::Write(const std::filesystem::path& folder) {
  const auto all = OfFolder(folder);
  std::string text;
  for (const auto& [address, source, size, hash, needs] : all.Locations()) {
    const auto file = std::filesystem::path(source).lexically_relative(folder).generic_string();
    // A catalogue from an earlier run lies in the same folder and mustn't list itself.
    if (file == kFileName) continue;
    if (!IsBelow(file)) throw FormatException(Format("\"{0}\": Names hold letters, digits, - _ and . only.", file));
    text += Format("{0}  {1}: {2}", text.empty() ? "" : ",\n", ToJson(address),
                   ToJson(Entry{.file = file, .size = size, .hash = AssetDownloads::HashOf(ReadFile(source))}));
  }
  ReplaceFile(folder / kFileName, Format("{{\n{0}\n}}\n", text));
}

AssetCatalogue AssetCatalogue::FromJson(std::string_view json, std::string_view url) {
  AssetCatalogue catalogue;
  catalogue._url = url;
  // It keeps the last slash, so "a/b/list.json" gives "a/b/". Without a slash, rfind's npos plus 1
  // wraps to 0 and the base is empty.
  const auto base = url.substr(0, url.rfind('/') + 1);
  for (auto& [address, entry] : game::FromJson<std::map<std::string, Entry>>(json)) {
    // One bad entry throws and gives up the whole catalogue, so no part of it is returned.
    if (!IsBelow(entry.file)) throw FormatException(Format("{0}: \"{1}\" leads elsewhere.", address, entry.file));
    if (!IsHash(entry.hash)) throw FormatException(Format("{0}: The hash \"{1}\" isn't one.", address, entry.hash));
    if (entry.size < 0 || entry.size > kLargestFile)
      throw FormatException(Format("{0}: No file has the size {1}.", address, entry.size));
    catalogue.Add({address, Format("{0}{1}", base, entry.file), entry.size, entry.hash, entry.needs}, entry.labels);
  }
  return catalogue;
}

void AssetCatalogue::Add(AssetLocation location, const std::vector<std::string>& labels) {
  // The keys hold pointers to the stored locations, so _locations must be a container that doesn't
  // move its elements as it grows.
  const auto& added = _locations.emplace_back(std::move(location));
  auto& own = LocationsOf(added.address);
  // An asset's own address goes before labels of the same name: for "menu", the asset with that
  // address comes ahead of those labelled "menu".
  own.insert(own.begin(), &added);
  for (const auto& label : labels) LocationsOf(label).push_back(&added);
}

std::vector<const AssetLocation*>& AssetCatalogue::LocationsOf(const std::string& key) {
  const auto [found, isNew] = _byKey.try_emplace(key);
  // A key is noted only when first seen, so _keys has no duplicates and keeps the order of
  // arrival.
  if (isNew) _keys.push_back(key);
  return found->second;
}

const std::vector<const AssetLocation*>& AssetCatalogue::Find(const std::string& key) const {
  // An unknown key gives this shared empty list and, unlike LocationsOf, adds no key.
  static const std::vector<const AssetLocation*> none;
  const auto found = _byKey.find(key);
  return found == _byKey.end() ? none : found->second;
}

}  // namespace game
