// Names a template in data by the component that its top has.
#pragma once

#include <string>
#include <string_view>

#include "platform/assets/asset_reference.h"

namespace game {

// Loads and copies give that component; null when the template has no such.
template <class TComponent>
class ComponentReference : public AssetReference<TComponent> {
 public:
  using AssetReference<TComponent>::AssetReference;

  const AssetHandle<TComponent>& LoadAssetAsync() { return this->Load(); }

  // In world space the copy stands where the template does, wherever its parent is.
  Task<Ref<TComponent>> InstantiateAsync(Ref<Transform> parent = {}, bool instantiateInWorldSpace = false) const {
    return instantiateInWorldSpace ? MoveUnder(this->Instantiate(), parent) : this->Instantiate(parent);
  }
  // The copy is moved there as soon as it is awake.
  Task<Ref<TComponent>> InstantiateAsync(Vector3 position, Quaternion rotation, Ref<Transform> parent = {}) const {
    return MoveTo(this->Instantiate(parent), position, rotation);
  }
  static void ReleaseInstance(Ref<TComponent> instance) {
    if (instance) Destroy(instance->GetGameObject());
  }

  static bool ValidateAsset(Ref<GameObject> asset) { return asset && asset->template GetComponent<TComponent>(); }

  static ComponentReference Parse(std::string_view address) { return ComponentReference(std::string(address)); }

 private:
  static Task<Ref<TComponent>> MoveUnder(Task<Ref<TComponent>> copying, Ref<Transform> parent) {
    const auto copy = co_await copying;
    if (copy) copy->GetTransform()->SetParent(parent, Placement::World);
    co_return copy;
  }

  static Task<Ref<TComponent>> MoveTo(Task<Ref<TComponent>> copying, Vector3 position, Quaternion rotation) {
    const auto copy = co_await copying;
    if (copy) {
      copy->GetTransform()->SetPosition(position);
      copy->GetTransform()->SetRotation(rotation);
    }
    co_return copy;
  }
};

}  // namespace game
