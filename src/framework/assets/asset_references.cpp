/*
 * Loads assets on demand and keeps the loaded ones in one shared list, so that the end of a scope
 * releases them together. A load reuses the reference's operation, waits for it, and then enters
 * the reference in the list, which shares its ownership. Copies of game objects stay out of the
 * list and are destroyed singly.
 */
#include "framework/assets/asset_references.h"

#include <algorithm>

namespace game {

AddressedUnloader& AddressedUnloader::Instance() {
  // Never destroyed: what it still holds at the program's end may not go after the scene has.
  static const auto& instance = *new std::shared_ptr(New<AddressedUnloader>());
  return *instance;
}

void AddressedUnloader::AddAssetToUnload(std::shared_ptr<IAssetReferenceAdapter> adapter) {
  if (std::ranges::find(_adapters, adapter) == _adapters.end()) _adapters.push_back(std::move(adapter));
}

void AddressedUnloader::OnAssetsScopeEnd(AssetReferenceLifeTimeScope scope) {
  std::erase_if(_adapters, [scope](const auto& adapter) {
    // Global is 0 and so matches no scope here. A reference marked Battle and Shop (1 + 4 = 5)
    // goes when Shop ends, as 4 & 5 is 4.
    if (!HasFlagFast(scope, adapter->Scope())) return false;
    adapter->Release();
    return true;
  });
}

void AddressedUnloader::UnloadAll() {
  for (const auto& adapter : std::exchange(_adapters, {})) adapter->Release();
}

namespace detail {

Task<AssetOperation> LoadedReference::LoadAsync() {
  const auto operation = Begin();
  co_await operation;
  // Listed only after the wait: Release() does nothing during a load, yet a scope's end drops the
  // entry all the same.
  KeepUntilScopeEnds();
  co_return operation;
}

AssetOperation LoadedReference::Load() {
  const auto operation = Begin();
  operation.Wait();
  operation.End().Result();
  KeepUntilScopeEnds();
  return operation;
}

void LoadedReference::Release() {
  if (_operation && _operation.IsDone()) _operation.Release();
}

const AssetOperation& LoadedReference::Begin() {
  if (!_operation || _operation.Status() == TaskStatus::Failed) _operation = Assets::Load(_type, _address);
  return _operation;
}

void LoadedReference::KeepUntilScopeEnds() { AddressedUnloader::Instance().AddAssetToUnload(SharedOf(this)); }

}  // namespace detail

namespace {

Task<Ref<GameObject>> InstantiateInto(std::shared_ptr<Ref<GameObject>> instance, std::string address,
                                      Ref<Transform> parent) {
  *instance = co_await Assets::Instantiate(std::move(address), parent);
  co_return *instance;
}

}  // namespace

Task<Ref<GameObject>> AssetReferenceGameObjectAdapter::LoadAsync(Ref<Transform> parent) {
  // A new cell for each load. The coroutine shares it, so it doesn't need the adapter when it
  // resumes.
  _instance = std::make_shared<Ref<GameObject>>();
  return InstantiateInto(_instance, Reference(), parent);
}

void AssetReferenceGameObjectAdapter::Release() {
  if (_instance && *_instance) Destroy(*_instance);
}

}  // namespace game
