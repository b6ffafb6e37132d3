// Skins that keep a unit's model and change its materials, and the effects that come with a skin.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/assets/asset_operation.h"
#include "platform/core/event.h"
#include "platform/scene/game_object.h"

namespace game {
class Material;
class ObjectRenderer;
class PoolGameObject;
}  // namespace game

namespace game::views {

class SkinApplierComponent;

class SkinMaterialApplierComponent final : public Component {
 public:
  struct AdditionalSkinEntry {
    std::vector<Ref<ObjectRenderer>> skinnedRenderers;
    std::string skinMaterial;  // an address
    void Visit(Fields& fields);
  };
  struct SkinEntry {
    std::string id;  // empty for the look without a skin
    std::string skinMaterial;
    std::vector<AdditionalSkinEntry> additionalSkinEntries;
    void Visit(Fields& fields);
  };

  Event<const std::string&> OnSkinApplied;
  Event<> OnSkinRemove;
  Event<bool> VisibilityChanged;

  const std::vector<SkinEntry>& SkinMaterials() const { return _skinMaterials; }

  // A request that a newer one has overtaken ends without any effect; one for the same skin joins the running one.
  Task<> ApplyMaterial(std::string id);
  // The materials stay until the next skin is applied.
  void RemoveSkin();
  void SetVisibility(bool value) { VisibilityChanged.Raise(value); }

  void Visit(Fields& fields) override;

 protected:
  void OnDestroy() override { ++_request; }

 private:
  // A material for some renderers.
  struct Coat {
    const std::vector<Ref<ObjectRenderer>>* renderers;
    AssetHandle<Material> material;
  };

  const SkinEntry* GetSkinEntry(const std::string& id) const;
  std::vector<Coat> LoadCoats(const SkinEntry& entry);
  void AddGroups(const SkinEntry& entry, std::vector<Coat>& coats) const;

  std::vector<Ref<ObjectRenderer>> _skinnedRenderers;  // when empty, the meshes below it
  std::vector<SkinEntry> _skinMaterials;

  std::optional<std::string> _currentSkinId;
  const SkinEntry* _shownEntry = nullptr;
  std::vector<Coat> _shownCoats;
  int _request = 0;
  bool _isLoading = false;
};

// Shows the effects of the skin that an applier of its model has put on.
class SkinEffectsApplierComponent final : public Component {
 public:
  struct SkinEffectEntry {
    std::string skinId;
    std::vector<Ref<GameObject>> effects;  // used when there are no pooled ones
    std::vector<Ref<PoolGameObject>> PoolEffects;
    float EffectsScale = 1;
    void Visit(Fields& fields);
  };

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override { RemoveSkinEffect(); }

 private:
  void ApplySkinEffect(const std::string& skinId);
  void OnModelApplied(const std::string& key, Ref<GameObject> /*skin*/) { ApplySkinEffect(key); }
  void RemoveSkinEffect();
  void SetActiveSpawnedEffects(bool value);

  Ref<SkinApplierComponent> _skinApplierComponent;
  Ref<SkinMaterialApplierComponent> _skinMaterialApplierComponent;
  std::vector<SkinEffectEntry> _skinsWithEffects;

  std::optional<std::string> _currentSkinId;
  const SkinEffectEntry* _currentSkinEffects = nullptr;
  std::vector<Ref<PoolGameObject>> _spawnedEffects;
};

}  // namespace game::views
