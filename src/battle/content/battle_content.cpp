#include "battle/content/battle_content.h"

#include <map>
#include <nlohmann/json.hpp>
#include <set>
#include <utility>
#include <vector>

#include "battle/content/runtime_config_container.h"
#include "battle/content/runtime_player_data_container.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/storage/files.h"
#include "platform/storage/files_below.h"
#include "simulation/flow/battle_rules.h"

namespace game::simulation {
namespace {

using Json = nlohmann::ordered_json;

constexpr const char* kBase = "base";
constexpr std::string_view kFolder = "Battle/";
constexpr int kMostBases = 16;  // more of them go in a circle

// Calls back for each text at any depth.
template <class Visitor>
void VisitTexts(Json& json, const Visitor& visit) {
  if (auto* const text = json.get_ptr<std::string*>()) visit(*text);
  if (json.is_structured())
    for (auto& element : json) VisitTexts(element, visit);
}

const std::string* FindBase(const Json& json) {
  const auto base = json.is_object() ? json.find(kBase) : json.end();
  return base == json.end() ? nullptr : base->get_ptr<const std::string*>();
}

// The text that has this number as the name of an asset.
std::string FindName(Json& json, std::uint64_t id) {
  std::string name;
  VisitTexts(json, [&](const std::string& text) {
    if (AssetIdOf(text) == id) name = text;
  });
  return name;
}

class Documents {
 public:
  explicit Documents(const std::filesystem::path& content) {
    for (const auto& file : FilesBelow(content / kFolder)) {
      if (file.extension() != ".json") continue;
      const auto path = file.lexically_relative(content).replace_extension().generic_string();
      Guard(path, [&] { _files[path] = ParseFile(file); });
    }
    for (const auto& [path, file] : _files) Guard(path, [&] { TakeApart(path, Complete(file)); });
  }

  void LoadInto(AssetDatabase& assets) {
    std::vector<std::pair<const Asset*, Json>> loaded;
    for (const auto& [path, asset] : _assets)
      Guard(path, [&] {
        auto complete = Complete(asset, true);
        ReportIdleNulls(path, complete);
        loaded.emplace_back(&assets.Load(path, complete.dump()), std::move(complete));
      });
    for (auto& [asset, json] : loaded) CheckReferences(assets, *asset, json);
    std::string text;
    for (const auto& [file, mistake] : _mistakes)
      if (!IsOfBase(file, mistake)) text += Format("{0}{1}.json: {2}", text.empty() ? "" : "\n", file, mistake);
    if (!text.empty()) throw FormatException(text);
  }

 private:
  struct BrokenBase {};  // which tells of its mistake by itself

  template <class Function>
  void Guard(const std::string& path, Function function) {
    try {
      function();
    } catch (const BrokenBase&) {
      _broken.insert(path);
    } catch (const std::exception& error) {
      std::string_view text = error.what();
      if (text.starts_with(path + ": ")) text.remove_prefix(path.size() + 2);
      Note(path, text);
    }
  }

  // With its file, and the record where the path is that of one.
  void Note(const std::string& path, std::string_view mistake) {
    const auto file = _fileOfRecord.find(path);
    if (file == _fileOfRecord.end())
      _mistakes.emplace(path, mistake);
    else
      _mistakes.emplace(file->second, Format("{0}: {1}", path.substr(file->second.size() + 1), mistake));
    _broken.insert(path);
  }

  // Whether the file has the mistake only because the one that it is like has it.
  bool IsOfBase(const std::string& file, const std::string& mistake) const {
    const auto json = _files.find(file);
    const auto* const base = json == _files.end() ? nullptr : FindBase(json->second);
    return base && _mistakes.contains({*base, Replaced(mistake, file + "/", *base + "/")});
  }

  // Itself, or as a record of such a file.
  bool IsBroken(const std::string& path) const {
    return _broken.contains(path) || _broken.contains(path.substr(0, path.rfind('/')));
  }

  // What names a file or record that couldn't be read is no mistake of its own.
  void CheckReferences(const AssetDatabase& assets, const Asset& asset, Json& json) {
    for (const auto& [field, id, wantedType] : assets.FindBrokenReferences(asset)) {
      const auto name = FindName(json, id);
      if (assets.Find(id))
        Note(asset.Path(), Format("{0}: \"{1}\" is no {2}.", field, name, wantedType));
      else if (!IsBroken(name))
        Note(asset.Path(), Format("{0}: There is no asset \"{1}\".", field, name));
    }
  }

  static Json ParseFile(const std::filesystem::path& path) {
    auto json = ParseJson(ReadFile(path));
    if (!json.is_object()) throw FormatException("A file holds one object.");
    return json;
  }

  const Json& Find(const std::map<std::string, Json>& all, const std::string& path) const {
    const auto found = all.find(path);
    if (found != all.end()) return found->second;
    if (IsBroken(path)) throw BrokenBase();
    throw FormatException(Format("There is no base \"{0}\".", path));
  }

  // A null takes away a part of the base. While the base has no such part, the null is kept for the bases that follow.
  static void Merge(Json& under, const Json& over) {
    for (const auto& [key, value] : over.items()) {
      if (value.is_null()) {
        if (under.erase(key) == 0) under[key] = nullptr;
      } else if (value.is_object()) {
        auto& inner = under[key];
        if (!inner.is_object()) inner = Json::object();
        Merge(inner, value);
      } else {
        under[key] = value;
      }
    }
  }

  void ReportIdleNulls(const std::string& path, Json& json, const std::string& place = "") {
    std::vector<std::string> idle;
    for (auto& [key, value] : json.items())
      if (value.is_structured())
        ReportIdleNulls(path, value, Format("{0}{1}: ", place, key));
      else if (value.is_null() && json.is_object())
        idle.push_back(key);
    for (const auto& key : idle) {
      Note(path, Format("{0}{1}: null takes nothing away.", place, key));
      json.erase(key);
    }
  }

  // A file with all that it takes over from others.
  Json Complete(const Json& file, int depth = 0) const {
    const auto* const base = FindBase(file);
    if (!base || (!_files.contains(*base) && file.contains("type"))) return file;
    if (depth > kMostBases) throw FormatException(Format("\"{0}\" takes itself over.", *base));
    auto own = file;
    own.erase(kBase);
    auto complete = Complete(Find(_files, *base), depth + 1);
    Merge(complete, own);
    return complete;
  }

  void TakeApart(const std::string& path, Json file) {
    const auto name = path.substr(path.rfind('/') + 1);
    VisitTexts(file, [&](std::string& text) {
      if (text == ".") text = name;
      if (text.starts_with("./")) text = path + text.substr(1);
    });
    if (file.contains("type") && file["type"].is_string()) {
      _assets[path] = std::move(file);
      return;
    }
    for (auto& [key, asset] : file.items()) {
      _assets[path + "/" + key] = std::move(asset);
      _fileOfRecord[path + "/" + key] = path;
    }
  }

  // An asset or a part of one, with what it and its parts take over from other assets.
  Json Complete(const Json& json, bool isAsset, int depth = 0) const {
    auto complete = json;
    if (complete.is_structured())
      for (auto& element : complete) element = Complete(element, false, depth);
    const auto* const base = FindBase(complete);
    if (!base) return complete;
    if (depth > kMostBases) throw FormatException(Format("\"{0}\" takes itself over.", *base));
    auto whole = Complete(Find(_assets, *base), true, depth + 1);
    if (!isAsset) whole.erase("type");
    complete.erase(kBase);
    Merge(whole, complete);
    return whole;
  }

  std::map<std::string, Json> _files;                // by path, as they are written
  std::map<std::string, Json> _assets;               // likewise, with full names
  std::map<std::string, std::string> _fileOfRecord;  // of the assets that aren't a whole file
  std::set<std::string> _broken;                     // files and assets with a mistake
  std::set<std::pair<std::string, std::string>> _mistakes;
};

}  // namespace

std::filesystem::path ContentFolder() { return Application::ContentFolder(); }

std::shared_ptr<AssetDatabase> LoadBattleContent(const std::filesystem::path& content) {
  auto assets = MakeAssetDatabase();
  assets->AddType<battle::RuntimeConfigContainerAsset>("RuntimeConfigContainerAsset");
  assets->AddType<battle::BattleModeConfig>("BattleModeConfig");
  assets->AddType<battle::RecruiterConfigContainer>("RecruiterConfigContainer");
  assets->AddType<battle::RuntimePlayerDataContainer>("RuntimePlayerDataContainer");
  assets->AddType<battle::BotListData>("BotListData");
  Documents(content).LoadInto(*assets);
  return assets;
}

}  // namespace game::simulation

const game::lockstep::Asset& game::battle::detail::FindSettings(const lockstep::AssetDatabase& assets,
                                                                std::string_view name) {
  const auto path = Format("Battle/Settings/{0}", name);
  const auto* const settings = assets.Find(lockstep::AssetIdOf(path));
  if (!settings) throw KeyNotFoundException(Format("There is no \"{0}\".", path));
  return *settings;
}
