// Loads by address what the client shows but isn't compiled into it: templates, pictures, fonts, configuration, scenes.
//
//   const auto icon = Assets::Load<Sprite>("Icons/Coin.png");
//   image->SetSprite(co_await icon);                              // for as long as the handle is kept
//   const auto popup = co_await Assets::Instantiate<ShopWindow>("Shop/Window", parent);
//
// The content folder is known from the beginning, remote assets once their catalogue is there. What is asked for twice
// is loaded once. An address that ends with the name of a component's class, and under which there is nothing, gives a
// plain template of the class. Pictures that need no file are in drawn_pictures.h; "font:NAME" is an installed font.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "platform/assets/asset_operation.h"
#include "platform/assets/asset_types.h"
#include "platform/core/cancellation.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"

namespace game {

// Events of the files that assets come from, raised on the main thread. A file is named by its path or URL.
struct AssetBundleEvents {
  Event<const std::string&, const std::string&> StartedLoading;  // and from where
  Event<const std::string&> Loaded;
  Event<const std::string&> Unloaded;
  Event<const std::string&, const std::string&> DownloadStarted;  // and its URL
  Event<const std::string&> DownloadFinished;
  Event<const std::string&, const std::string&> DownloadFailed;  // and why
};

class Assets {
 public:
  // An address that leads nowhere, damaged data and the like make the operation fail.
  template <class T>
  static AssetHandle<T> Load(const std::string& address) {
    return AssetHandle<T>(Load(AssetType::For<T>(), address));
  }
  static AssetOperation Load(const AssetType& type, const std::string& address);

  // A copy of the template under the parent. The template's assets stay for as long as the copy lives: Destroy ends it.
  // A template without a T isn't copied: that is an invalid-cast error.
  template <class T = GameObject>
  static Task<Ref<T>> Instantiate(std::string address, Ref<Transform> parent = {}) {
    const auto part = co_await InstantiatePart(std::move(address), parent, &detail::kSceneType<T>);
    co_return Ref<T>(static_cast<T*>(part.Pointer()), part.Id());
  }

  // Opens the template at the address as a scene of that name, which is the operation's result. Scenes::Unload ends it.
  static AssetHandle<GameObject> LoadScene(const std::string& address, std::string name);

  // All addresses, and the keys that several assets share, catalogue by catalogue.
  static std::vector<std::string> Keys();
  static std::vector<std::string> Find(const std::string& key);  // the addresses of all assets with this key

  // What the keys stand for, and what that needs, as far as it isn't on this device yet. Unknown keys count as 0
  // bytes.
  static std::int64_t DownloadSize(const std::vector<std::string>& keys);
  static AssetOperation Download(const std::vector<std::string>& keys);

  // Raises an error when the content folder isn't there. An earlier load does it by itself.
  static void Initialize();
  static Task<> AddCatalogue(std::string url, CancellationToken token = {});
  // For tests and tools: forgets all catalogues and takes this folder in place of the content folder.
  static void UseFolder(const std::filesystem::path& folder);

  static AssetBundleEvents& BundleEvents();

 private:
  static Task<AnyRef> InstantiatePart(std::string address, Ref<Transform> parent, const detail::SceneType* part);
};

}  // namespace game
