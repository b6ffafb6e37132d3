/*
 * Reads model files, merges them with their bases and with the names joined by "+", and keeps the
 * built shapes for the rest of the program. Shape goes through the Library, which finds or makes
 * an entry under the lock and then builds it outside the lock, once per name. Files are cached
 * apart from shapes, so models with a common base share its parsed content.
 */
#include "platform/world/models.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <mutex>
#include <nlohmann/json.hpp>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/device/application.h"
#include "platform/logging/console.h"
#include "platform/storage/json_file.h"
#include "platform/world/solids.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

// Joined names and bases both use up this depth, so a base that leads back to itself ends in an
// exception, not in endless recursion.
constexpr int kDeepestBase = 8;
constexpr std::string_view kStandIn = R"({
  "palette": {"missing": "#ff00ff", "side": "#ffffff"}, "coats": {},
  "parts": {"Body": {"solids": [{"box": [1, 1, 1], "paint": "missing"}]}}})";

std::filesystem::path Folder() { return Application::ContentFolder() / "Models"; }

// Names can come from the backend's configuration, so they mustn't lead out of the folder.
bool IsFile(const std::string& name) {
  // The characters are checked first, so a name like "../x" never reaches the file system.
  return name.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_") == std::string::npos &&
         is_regular_file(Folder() / (name + ".json"));
}

// A model that is being built keeps only those waiting who want the same one.
class Library {
 public:
  static Library& Get() {
    static Library library;
    return library;
  }

  const ModelShape& Shape(const std::string& name) {
    auto& entry = EntryOf(name);
    // The lock is already released, so other names can be built meanwhile. Map nodes don't move,
    // so the entry stays valid while others are added.
    std::call_once(entry.isBuilt, [&] { entry.shape = Build(name); });
    return entry.shape;
  }

 private:
  struct Entry {
    std::once_flag isBuilt;
    ModelShape shape;
  };

  Entry& EntryOf(const std::string& name) {
    const std::lock_guard lock(_mutex);
    return _shapes[name];
  }

  ModelShape Build(const std::string& name) {
    try {
      return BuildModelShape(name, [this](const std::string& file) { return Merged(file, 0); });
    } catch (const Exception& error) {
      Console::Error("Can't build the model \"{0}\": {1}", name, error.Message());
      // Returning a shape, not throwing, completes the call_once; that is why the error is logged
      // once per name.
      return BuildModelShape(name, [](const std::string&) { return ParseJson(kStandIn); });
    }
  }

  const Json& File(const std::string& name) {
    {
      const std::lock_guard lock(_mutex);
      if (const auto known = _files.find(name); known != _files.end()) return known->second;
    }
    if (!IsFile(name)) throw FormatException(Format("There is no file for \"{0}\".", name));
    auto content = ReadJsonFile(Folder() / (name + ".json"));
    const std::lock_guard lock(_mutex);
    // Two threads may have read the same file at once; the first content stays and both get it.
    return _files.try_emplace(name, std::move(content)).first->second;
  }

  Json Merged(const std::string& name, int depth) {
    if (depth > kDeepestBase) throw FormatException("It is its own base.");
    // Splits at the last plus: "a+b+c" becomes "a+b" with "c" laid over it.
    if (const auto plus = name.rfind('+'); plus != std::string::npos) {
      auto merged = Merged(name.substr(0, plus), depth + 1);
      merged.merge_patch(Merged(name.substr(plus + 1), depth + 1));
      return merged;
    }
    const auto& own = File(name);
    if (!own.contains("base")) return own;
    auto merged = Json::object();
    // Later bases win over earlier ones, and the file itself wins over them all. In a merge patch
    // a null removes the key, and a list replaces the whole list.
    for (const auto& base : own["base"]) merged.merge_patch(Merged(base, depth + 1));
    merged.merge_patch(own);
    return merged;
  }

  std::mutex _mutex;
  std::map<std::string, Json> _files;
  std::map<std::string, Entry> _shapes;
};

}  // namespace

bool Models::Exists(const std::string& name) {
  const auto plus = name.find('+');
  return IsFile(name.substr(0, plus)) && (plus == std::string::npos || Exists(name.substr(plus + 1)));
}

std::vector<std::string> Models::Names() {
  std::vector<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator(Folder())) {
    if (file.path().extension() != ".json") continue;
    const auto data = ReadJsonFile(file.path());
    if (data.contains("base") || data.contains("/parts/Body"_json_pointer)) names.push_back(file.path().stem());
  }
  std::ranges::sort(names);
  return names;
}

const ModelShape& Models::Shape(const std::string& name) { return Library::Get().Shape(name); }

Ref<Mesh> Models::MeshOf(const ModelShape::Part& part, bool isCloseUp) {
  // Keyed by the part's address, so the part must come from Shape, whose results stay in place.
  // The map has no lock: calls mustn't overlap.
  static std::map<std::pair<const ModelShape::Part*, bool>, std::shared_ptr<Mesh>> meshes;
  if (part.fine.indices.empty()) return {};
  auto& mesh = meshes[{&part, isCloseUp}];
  if (!mesh) mesh = New<Mesh>(part.name, part.fine, isCloseUp ? Geometry() : part.coarse);
  return mesh.get();
}

}  // namespace game
