// References to single assets in views and configuration, whose assets go together when a part of the game ends.
//
//   AssetReferenceSpriteAdapter _icon;      // in data: "_icon": {"reference": "Icons/Coin.png", "_scope": "Shop"}
//   image->SetSprite(co_await _icon.LoadAsync());
//   AddressedUnloader::Instance().OnAssetsScopeEnd(AssetReferenceLifeTimeScope::Shop);
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/assets/assets.h"
#include "platform/assets/drawn_pictures.h"
#include "platform/graphics/sprite.h"

namespace game {

// Flags: an asset may belong to several parts of the game. Global ones stay until UnloadAll.
enum class AssetReferenceLifeTimeScope : std::uint8_t {
  Global = 0,
  Battle = 1,
  Meta = 2,
  Shop = 4,
  CardsCollection = 8,
  HornOfPlenty = 32,
  ProfileCustomization = 64,
};

constexpr bool HasFlagFast(AssetReferenceLifeTimeScope value, AssetReferenceLifeTimeScope flag) {
  return (static_cast<int>(value) & static_cast<int>(flag)) != 0;
}

class IAssetReferenceAdapter : public virtual Object {
 public:
  virtual AssetReferenceLifeTimeScope Scope() const = 0;
  virtual void Release() = 0;
};

class IAddressedUnloader : public virtual Object {
 public:
  // Once only, however often it is added.
  virtual void AddAssetToUnload(std::shared_ptr<IAssetReferenceAdapter> adapter) = 0;
  // Releases what shares a flag with the scope.
  virtual void OnAssetsScopeEnd(AssetReferenceLifeTimeScope scope) = 0;
  virtual void UnloadAll() = 0;
};

class AddressedUnloader final : public Implements<IAddressedUnloader> {
 public:
  static AddressedUnloader& Instance();

  void AddAssetToUnload(std::shared_ptr<IAssetReferenceAdapter> adapter) override;
  void OnAssetsScopeEnd(AssetReferenceLifeTimeScope scope) override;
  void UnloadAll() override;

 private:
  std::vector<std::shared_ptr<IAssetReferenceAdapter>> _adapters;
};

namespace detail {

// The asset that a reference has loaded. It lasts until its scope ends, also when the reference itself is gone before.
class LoadedReference final : public Implements<IAssetReferenceAdapter> {
 public:
  LoadedReference(const AssetType& type, std::string address, AssetReferenceLifeTimeScope scope)
      : _type(type), _address(std::move(address)), _scope(scope) {}

  const std::string& Address() const { return _address; }
  AssetReferenceLifeTimeScope Scope() const override { return _scope; }

  // Loads it when it isn't there yet.
  Task<AssetOperation> LoadAsync();
  AssetOperation Load();
  void Release() override;  // does nothing while the asset is still loading

 private:
  const AssetOperation& Begin();
  void KeepUntilScopeEnds();

  const AssetType& _type;
  const std::string _address;
  const AssetReferenceLifeTimeScope _scope;
  AssetOperation _operation;
};

}  // namespace detail

// The base of all references. A copy names the same asset, but has loaded nothing.
class BaseAssetReferenceAdapter {
 public:
  BaseAssetReferenceAdapter() = default;
  explicit BaseAssetReferenceAdapter(std::string reference, AssetReferenceLifeTimeScope scope = {})
      : _reference(std::move(reference)), _scope(scope) {}

  bool IsValid() const { return !_reference.empty(); }
  const std::string& Reference() const { return _reference; }
  AssetReferenceLifeTimeScope Scope() const { return _scope; }
  void SetScope(AssetReferenceLifeTimeScope scope) { _scope = scope; }

  void Visit(Fields& fields) {
    fields("reference", _reference);
    fields("_scope", _scope);
  }

 private:
  std::string _reference;
  AssetReferenceLifeTimeScope _scope{};
};

template <class T>
class AssetReferenceAdapter final : public BaseAssetReferenceAdapter {
 public:
  using BaseAssetReferenceAdapter::BaseAssetReferenceAdapter;
  AssetReferenceAdapter(const AssetReferenceAdapter& other) : BaseAssetReferenceAdapter(other) {}
  AssetReferenceAdapter(AssetReferenceAdapter&&) noexcept = default;
  AssetReferenceAdapter& operator=(AssetReferenceAdapter other) noexcept {
    BaseAssetReferenceAdapter::operator=(other);
    std::swap(_loaded, other._loaded);
    return *this;
  }

  // Null when the reference is empty.
  Task<Ref<T>> LoadAsync() { return IsValid() ? ResultOf(Loaded().LoadAsync()) : FromResult(Ref<T>()); }
  Ref<T> Load() { return IsValid() ? AssetHandle<T>(Loaded().Load()).Result() : nullptr; }  // within this call
  void Release() {
    if (_loaded) _loaded->Release();
  }

 private:
  static Task<Ref<T>> ResultOf(Task<AssetOperation> load) { co_return AssetHandle<T>(co_await load).Result(); }

  detail::LoadedReference& Loaded() {
    auto address = PictureSchemes::Complete(Reference());  // A map's picture is another one in the next season.
    if (!_loaded || _loaded->Scope() != Scope() || _loaded->Address() != address)
      _loaded = New<detail::LoadedReference>(AssetType::For<T>(), std::move(address), Scope());
    return *_loaded;
  }

  std::shared_ptr<detail::LoadedReference> _loaded;
};

using AssetReferenceSpriteAdapter = AssetReferenceAdapter<Sprite>;
using AssetReferenceAtlasedSpriteAdapter = AssetReferenceAdapter<Sprite>;

// Makes copies of a template. They last until they are destroyed, whatever their scope.
class AssetReferenceGameObjectAdapter final : public BaseAssetReferenceAdapter {
 public:
  using BaseAssetReferenceAdapter::BaseAssetReferenceAdapter;

  Task<Ref<GameObject>> LoadAsync(Ref<Transform> parent = {});
  void Release();  // destroys the last copy

 private:
  std::shared_ptr<Ref<GameObject>> _instance;
};

}  // namespace game
