/*
 * Makes assets from JSON and keeps them in a hash table, under numbers computed from their paths.
 * Load() takes the type's name out of the document, lets that type make the asset and read its
 * fields, and hands the result to Add(), which numbers it and gives it a place. Find() follows the
 * same path through the table as Insert(), by way of PlaceOf(). FindBrokenReferences() walks the
 * fields that Load() has noted and looks up each reference, so it makes sense only once the assets
 * that are referred to have been added.
 */
#include "platform/lockstep/asset.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <nlohmann/json.hpp>
#include <typeindex>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/core/json_document.h"

namespace game::lockstep {
namespace {

std::string TakeType(nlohmann::ordered_json& document) {
  const auto type = document.is_object() ? document.find("type") : document.end();
  if (type == document.end() || !type->is_string()) throw FormatException("An asset is an object with a type.");
  // Copied before the erase, which destroys the string in the document.
  auto name = type->get<std::string>();
  document.erase(type);
  return name;
}

// Numbers the classes of assets from 1 on, in the order in which they come up. Nothing in a battle depends on it.
std::size_t NumberOfClass(const Asset& asset, std::size_t most) {
  static std::mutex s_mutex;
  // The entry for void occupies place 0, which is the answer for classes without a number of their
  // own.
  static std::vector<std::type_index> s_types{typeid(void)};
  const std::scoped_lock lock(s_mutex);
  const auto found = std::ranges::find(s_types, std::type_index(typeid(asset)));
  const auto number = static_cast<std::size_t>(found - s_types.begin());
  // With a limit of 4, three classes get 1 to 3. Later ones share 0 and aren't remembered.
  if (number >= most) return 0;
  if (found == s_types.end()) s_types.emplace_back(typeid(asset));
  return number;
}

// Calls back for each plain value at any depth, with the names of the fields that lead to it.
class ValueWalk final : public Fields {
 public:
  using Visitor = std::function<void(const std::string& place, const void* value, const FieldType& type)>;
  explicit ValueWalk(Visitor visit) : _visit(std::move(visit)) {}

 private:
  // Calls itself for the elements, and through visit() for the fields of a record. The place grows
  // on the way in and is cut back on the way out: a field "cost" in the third element of "units"
  // is "units: 2: cost". Elements with neither key nor index add no name.
  void Field(const char* name, void* value, const FieldType& type) override {
    const auto outer = _place.size();
    if (*name) _place += _place.empty() ? name : Format(": {0}", name);
    if (type.kind == FieldKind::Value) _visit(_place, value, type);
    if (type.kind == FieldKind::Record) type.visit(value, *this);
    for (std::size_t i = 0; type.element && i < type.count(value); ++i) {
      const auto key = type.keyAt ? type.keyAt(value, i) : type.kind == FieldKind::List ? std::to_string(i) : "";
      Field(key.c_str(), type.at(value, i), type.element());
    }
    _place.resize(outer);
  }

  const Visitor _visit;
  std::string _place;
};

}  // namespace

std::uint64_t AssetIdOf(std::string_view path) {
  if (path.empty()) return 0;
  std::uint64_t hash = 0xCBF29CE484222325;
  // The cast matters: whether char is signed depends on the platform, and bytes above 127 would
  // give other numbers.
  for (const char c : path) hash = (hash ^ static_cast<std::uint8_t>(c)) * 0x100000001B3;
  // The upper half is folded into the lower, from which PlaceOf() picks the place. The lowest bit
  // is set so that no path gets 0, which means no asset.
  return (hash ^ hash >> 32) | 1;
}

std::string AssetIdText(std::uint64_t id) { return id ? Format("#{0:X16}", id) : ""; }

std::string Asset::Json() const { return _fields ? ToJson(_fields, *_fieldType) : ""; }

AssetDatabase::AssetDatabase() : _assets(64) {}
AssetDatabase::~AssetDatabase() = default;

// Gives the place of this asset or else the empty one where it belongs. In 64 places the number
// 133 starts at 66 & 63 = 2 and moves on past others, from 63 back to 0. The search ends because
// Add() keeps most places empty. Clearing a single place would hide the assets that were pushed
// beyond it.
std::size_t AssetDatabase::PlaceOf(std::uint64_t id) const {
  auto place = id >> 1;
  const auto last = _assets.size() - 1;  // the size is a power of two
  while (_assets[place &= last] && _assets[place]->Id() != id) ++place;
  return place;
}

// The number must not be in the table yet, or the asset that has it would be destroyed.
void AssetDatabase::Insert(std::unique_ptr<Asset> asset) {
  auto& place = _assets[PlaceOf(asset->Id())];
  place = std::move(asset);
}

const Asset& AssetDatabase::Add(std::string path, std::unique_ptr<Asset> asset) {
  asset->_id = AssetIdOf(path);
  asset->_path = std::move(path);
  asset->_class = NumberOfClass(*asset, Asset::kMostClasses);
  // Checked before anything changes, so a refused asset leaves the table and its count as they
  // were.
  if (const auto* const other = Find(asset->_id))
    throw DuplicateKeyException(Format("\"{0}\" has the number of \"{1}\".", asset->_path, other->_path));
  // At most a quarter is in use: the 17th asset turns 64 places into 128. The new table is in
  // place before the old assets are inserted, as their places depend on its size. Only the
  // pointers move, so references given out earlier still hold.
  if (++_count * 4 > _assets.size()) {
    auto old = std::exchange(_assets, std::vector<std::unique_ptr<Asset>>(_assets.size() * 2));
    for (auto& other : old)
      if (other) Insert(std::move(other));
  }
  const auto& added = *asset;
  Insert(std::move(asset));
  return added;
}

std::vector<const Asset*> AssetDatabase::All() const {
  std::vector<const Asset*> all;
  for (const auto& asset : _assets)
    if (asset) all.push_back(asset.get());
  // By number, so that the order depends neither on the size of the table nor on the order of
  // adding.
  std::ranges::sort(all, {}, &Asset::Id);
  return all;
}

const Asset* AssetDatabase::Find(std::uint64_t id) const { return id ? _assets[PlaceOf(id)].get() : nullptr; }

const Asset& AssetDatabase::Load(std::string path, std::string_view json) {
  try {
    auto document = ParseJson(json);
    const auto name = TakeType(document);
    const auto type = std::find_if(_types.begin(), _types.end(), [&](const Type& known) { return known.name == name; });
    if (type == _types.end()) throw FormatException(Format("There is no type \"{0}\".", name));
    auto made = type->make();
    ReadFields(document, made.fields, type->fields(), [](const auto&, void*, const FieldType&) {});
    // Json() and FindBrokenReferences() need both; for assets that came through Add() alone they
    // give nothing.
    made.asset->_fields = made.fields;
    made.asset->_fieldType = &type->fields();
    return Add(std::move(path), std::move(made.asset));
  } catch (const FormatException& error) {
    throw FormatException(Format("{0}: {1}", path, error.Message()));
  }
}

std::vector<AssetDatabase::BrokenReference> AssetDatabase::FindBrokenReferences(const Asset& asset) const {
  std::vector<BrokenReference> broken;
  ValueWalk walk([&](const std::string& place, const void* value, const FieldType& type) {
    // Compared by address: a reference is recognised only if its field() returns the very object
    // that describes the field here.
    const auto reference = std::ranges::find(_references, &type, [](const auto& known) { return &known.field(); });
    if (reference == _references.end()) return;
    std::uint64_t id = 0;
    // Relies on a reference beginning with its 64-bit number.
    std::memcpy(&id, value, sizeof(id));
    // A reference to nothing is no broken one. For an unknown number, fits() gets null.
    if (id != 0 && !reference->fits(Find(id))) broken.push_back({place, id, reference->name});
  });
  if (asset._fields) walk("", const_cast<void*>(asset._fields), *asset._fieldType);
  return broken;
}

}  // namespace game::lockstep
