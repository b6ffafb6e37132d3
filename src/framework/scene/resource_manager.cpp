/*
 * Loads assets by path through one component that is kept across scenes. Keep blocks until the
 * asset is there and remembers the outcome, even a failed one, so a path is loaded once; Fetch
 * waits frame by frame and stores its successes apart.
 */
#include "framework/scene/resource_manager.h"

#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"

namespace game {

Ref<ResourceManager> ResourceManager::Instance() {
  static Ref<ResourceManager> instance;
  if (!instance) {
    instance = GameObject::Create(std::string(ResourceManagerFileName))->AddComponent<ResourceManager>();
    Scenes::Keep(instance);
  }
  return instance;
}

AssetOperation ResourceManager::Keep(const AssetType& type, const std::string& path) {
  if (const auto known = _resourceObjects.find(path); known != _resourceObjects.end())
    return known->second.type == &type ? known->second.load : AssetOperation();
  const auto load = Assets::Load(type, path);
  load.Wait();
  _resourceObjects.insert({path, {&type, load}});
  return load;
}

Task<> ResourceManager::Fetch(const AssetType* type, std::string path,
                              std::function<void(const AssetOperation&)> callback) {
  const auto load = Assets::Load(*type, path);
  do {
    // Waits at least one frame even if the load is already done, so the callback never runs inside
    // LoadAsync.
    co_await NextFrame(DestroyToken());
  } while (!load.IsDone());
  if (load.Status() == TaskStatus::Succeeded) _fetched[path] = load;
  callback(load);
}

}  // namespace game
