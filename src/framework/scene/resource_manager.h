// Assets that come with the application and stay for as long as it runs.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "platform/assets/assets.h"

namespace game {

// Null stands for an asset that is missing or damaged, or that has been loaded as another type before.
class ResourceManager final : public Component {
 public:
  static constexpr std::string_view ResourceManagerFileName = "ResourceManager";
  static Ref<ResourceManager> Instance();

  template <class T>
  static Ref<T> Load(const std::string& resourcePath) {
    return ResultOf<T>(Instance()->Keep(AssetType::For<T>(), resourcePath));
  }

  // Returns what Load has loaded before, without calling back. Otherwise returns null and calls back later; it
  // deliberately doesn't keep that asset for Load.
  template <class T>
  static Ref<T> LoadAsync(const std::string& resourcePath, std::function<void(Ref<T>)> callback) {
    const auto manager = Instance();
    if (manager->_resourceObjects.contains(resourcePath)) return Load<T>(resourcePath);
    manager
        ->Fetch(&AssetType::For<T>(), resourcePath,
                [callback = std::move(callback)](const AssetOperation& load) { callback(ResultOf<T>(load)); })
        .Forget();
    return nullptr;
  }

 private:
  struct ResourceObject {
    const AssetType* type;
    AssetOperation load;
  };

  template <class T>
  static Ref<T> ResultOf(const AssetOperation& load) {
    return load && load.Status() == TaskStatus::Succeeded ? AssetHandle<T>(load).Result() : nullptr;
  }
  AssetOperation Keep(const AssetType& type, const std::string& path);
  Task<> Fetch(const AssetType* type, std::string path, std::function<void(const AssetOperation&)> callback);

  std::unordered_map<std::string, ResourceObject> _resourceObjects;  // by their whole path
  std::unordered_map<std::string, AssetOperation> _fetched;          // only so that they stay
};

}  // namespace game
