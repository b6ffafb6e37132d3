// Names an asset in data, and loads it when it is wanted.
//
//   AssetReference<ShopWindow> _window;      // in data: "_window": "Shop/Window"
//   const auto window = _window.Load();
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "platform/assets/assets.h"

namespace game {

// Keeps what it has loaded until Release or its own end. A copy names the same asset, but has loaded nothing.
template <class T>
class AssetReference {
 public:
  AssetReference() = default;
  explicit AssetReference(std::string address) : _address(std::move(address)) {}
  AssetReference(const AssetReference& other) : _address(other._address) {}
  AssetReference(AssetReference&&) noexcept = default;
  AssetReference& operator=(AssetReference other) noexcept {
    std::swap(_address, other._address);
    std::swap(_loaded, other._loaded);
    return *this;
  }

  explicit operator bool() const { return !_address.empty(); }
  bool operator==(const AssetReference& other) const { return _address == other._address; }
  const std::string& Address() const { return _address; }

  // Starts the load, or joins the one that runs; loads again after a failure.
  const AssetHandle<T>& Load() {
    if (!_loaded || _loaded.Status() == TaskStatus::Failed) _loaded = Assets::Load<T>(_address);
    return _loaded;
  }
  void Release() { _loaded.Release(); }

  Task<Ref<T>> Instantiate(Ref<Transform> parent = {}) const { return Assets::Instantiate<T>(_address, parent); }

  static AssetReference Parse(std::string_view address) { return AssetReference(std::string(address)); }

 private:
  std::string _address;
  AssetHandle<T> _loaded;
};

template <class T>
std::string ToString(const AssetReference<T>& reference) {
  return reference.Address();
}

}  // namespace game
