// Configuration that the rules of a battle read: loaded before, the same on every device, never changed.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace game {
struct FieldType;
template <class T>
const FieldType& FieldTypeOf();
}  // namespace game

namespace game::lockstep {

class Asset {
 public:
  virtual ~Asset() = default;

  std::uint64_t Id() const { return _id; }
  const std::string& Path() const { return _path; }
  std::string Json() const;  // its fields; empty for one that wasn't loaded from data

 private:
  friend class AssetDatabase;

  template <class T>
  friend const T* AssetAs(const Asset* asset);

  static constexpr std::size_t kMostClasses = 512;

  std::uint64_t _id = 0;
  std::string _path;
  const void* _fields = nullptr;  // this object, as its own class
  const FieldType* _fieldType = nullptr;
  std::size_t _class = 0;  // a number for its class; 0 for those beyond the most
};

// What dynamic_cast says, for much less: it is asked once for each class. Battles look assets up all the time.
template <class T>
const T* AssetAs(const Asset* asset) {
  enum Answer : std::uint8_t { kUnknown, kYes, kNo };
  static std::atomic<Answer> s_answers[Asset::kMostClasses];
  if (!asset) return nullptr;
  auto& answer = s_answers[asset->_class];
  if (const auto known = answer.load(std::memory_order_relaxed); known != kUnknown)
    return known == kYes ? static_cast<const T*>(asset) : nullptr;
  const auto* const found = dynamic_cast<const T*>(asset);
  if (asset->_class != 0) answer.store(found ? kYes : kNo, std::memory_order_relaxed);
  return found;
}

// An asset's number is a hash of its path: data names it by path, frames and peers by number.
std::uint64_t AssetIdOf(std::string_view path);  // 0 of an empty one
std::string AssetIdText(std::uint64_t id);

template <class T>
struct AssetRef {
  std::uint64_t id = 0;

  static AssetRef Parse(std::string_view path) { return {AssetIdOf(path)}; }

  explicit constexpr operator bool() const { return id != 0; }
  friend constexpr bool operator==(AssetRef, AssetRef) = default;
  friend std::string ToString(AssetRef value) { return AssetIdText(value.id); }
};

class AssetDatabase {
 public:
  AssetDatabase();
  AssetDatabase(const AssetDatabase&) = delete;
  ~AssetDatabase();

  // Refuses a path that is in use already.
  const Asset& Add(std::string path, std::unique_ptr<Asset> asset);

  std::vector<const Asset*> All() const;      // by rising number
  const Asset* Find(std::uint64_t id) const;  // null for an unknown number
  template <class T>
  const T* Find(AssetRef<T> asset) const {
    return AssetAs<T>(Find(asset.id));
  }
  template <class T>
  const T* Find(std::string_view path) const {
    return AssetAs<T>(Find(AssetIdOf(path)));
  }

  // Makes an asset from {"type": "WeaponData", ...}, the rest being its fields. The class must have been named before.
  // Raises a FormatException that names path and field for data that doesn't fit, names that it doesn't know included.
  const Asset& Load(std::string path, std::string_view json);
  // The arguments go to the constructor of each.
  template <class T, class... Arguments>
  void AddType(std::string name, Arguments... arguments) {
    AddBaseType<T>(name);
    _types.push_back({std::move(name), &FieldTypeOf<T>, [arguments...] {
                        auto asset = std::make_unique<T>(arguments...);
                        void* const fields = asset.get();
                        return Made{std::move(asset), fields};
                      }});
  }
  // A class that fields name, while data makes only what derives from it.
  template <class T>
  void AddBaseType(std::string name) {
    _references.push_back(
        {std::move(name), &FieldTypeOf<AssetRef<T>>, [](const Asset* asset) { return AssetAs<T>(asset) != nullptr; }});
  }

  // A field that names no asset, or one of another class.
  struct BrokenReference {
    std::string field;  // with those that it lies in: "Units: 2"
    std::uint64_t id;
    std::string wantedType;
  };
  // Checks the references of a loaded asset. Call it once all other assets are there.
  std::vector<BrokenReference> FindBrokenReferences(const Asset& asset) const;

 private:
  struct Made {
    std::unique_ptr<Asset> asset;
    void* fields;  // the same object, as its own class
  };
  struct Type {
    std::string name;
    const FieldType& (*fields)();
    std::function<Made()> make;
  };
  struct ReferenceType {
    std::string name;
    const FieldType& (*field)();
    bool (*fits)(const Asset* asset);
  };

  std::size_t PlaceOf(std::uint64_t id) const;
  void Insert(std::unique_ptr<Asset> asset);

  std::vector<Type> _types;
  std::vector<ReferenceType> _references;
  std::vector<std::unique_ptr<Asset>> _assets;  // each at its number or, where that is taken, behind it
  std::size_t _count = 0;
};

}  // namespace game::lockstep
