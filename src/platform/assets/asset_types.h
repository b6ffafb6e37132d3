// The kinds of assets, and how each is made of a file. Pictures, fonts, materials, texts and templates are known; a
// feature registers its records of configuration where others refer to them:
//
//   struct ShopLooks {
//     Ref<Sprite> Background;
//     AssetReference<ShopWindow> Window;
//     void Visit(Fields& fields);
//     void OnLoaded();               // may be left out
//   };
//   AssetTypes::Register<ShopLooks>();
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>

#include "platform/core/fields.h"
#include "platform/scene/asset.h"
#include "platform/scene/template_reader.h"

namespace game {

// Any file, as it is.
class TextAsset final : public Asset {
 public:
  TextAsset(std::string name, std::string content) : Asset(std::move(name)), _content(std::move(content)) {}
  const std::string& Content() const { return _content; }

 private:
  const std::string _content;
};

struct AssetFile {
  std::string address;
  std::string name;            // the address's last part, without its extension
  std::filesystem::path path;  // empty for a plain template and for an address with a scheme
};

// An asset in the making. It is begun on any thread; the rest happens on the main one.
class AssetDraft {
 public:
  virtual ~AssetDraft() = default;
  // Sets what refers to other assets; called again when some of them had to be loaded first.
  virtual void Read(const AssetFinder& /*assets*/) {}
  struct Result {
    AnyRef asset;
    std::shared_ptr<void> owner;
  };
  virtual Result Finish() = 0;
};

struct AssetType {
  Type type;
  std::unique_ptr<AssetDraft> (*begin)(const AssetType& type, const AssetFile& file);

  // Records
  const FieldType& (*fields)() = nullptr;
  std::shared_ptr<Asset> (*make)(std::string name, void*& record) = nullptr;
  void (*finish)(void* record) = nullptr;

  template <class T>
  static constexpr AssetType OfRecord();
  // The asset type of T; components and objects belong to templates.
  template <class T>
  static const AssetType& For();
};

class AssetTypes {
 public:
  template <class... T>
  static void Register() {
    (Add(AssetType::For<T>()), ...);
  }
  // Raises a FormatException when it isn't registered.
  static const AssetType& Get(Type type);

 private:
  static void Add(const AssetType& type);
};

namespace detail {

std::unique_ptr<AssetDraft> BeginRecord(const AssetType& type, const AssetFile& file);

template <class T>
struct RecordAsset final : Asset {
  explicit RecordAsset(std::string name) : Asset(std::move(name)) {}
  T record;
};

template <class T>
inline constexpr AssetType kRecord = AssetType::OfRecord<T>();

}  // namespace detail

template <class T>
constexpr AssetType AssetType::OfRecord() {
  AssetType type{Type::Of<T>(), &detail::BeginRecord, &FieldTypeOf<T>};
  type.make = [](std::string name, void*& record) -> std::shared_ptr<Asset> {
    auto asset = New<detail::RecordAsset<T>>(std::move(name));
    record = &asset->record;
    return asset;
  };
  type.finish = [](void* record) {
    if constexpr (requires(T& one) { one.OnLoaded(); }) static_cast<T*>(record)->OnLoaded();
  };
  return type;
}

template <class T>
const AssetType& AssetType::For() {
  if constexpr (std::is_base_of_v<SceneObject, T>)
    return AssetTypes::Get(Type::Of<GameObject>());
  else if constexpr (std::is_base_of_v<Asset, T>)
    return AssetTypes::Get(Type::Of<T>());
  else
    return detail::kRecord<T>;
}

}  // namespace game
