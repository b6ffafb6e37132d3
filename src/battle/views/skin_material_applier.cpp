/*
 * Puts materials on a unit's renderers by skin id, and shows or hides the effects tied to that id.
 * ApplyMaterial looks up the entry, has LoadCoats gather materials with their renderers, waits for
 * them all, and only then touches the renderers and raises OnSkinApplied. The effects component
 * listens to that event and to SkinApplied of the model applier, so either kind of skin leads to
 * ApplySkinEffect. Both components keep pointers into their entry vectors, which must therefore
 * not change once in use.
 */
#include "battle/views/skin_material_applier.h"

#include <algorithm>

#include "battle/views/skin_applier.h"
#include "battle/views/view_helpers.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/assets/assets.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/mesh_renderer.h"

namespace game::views {
namespace {

const LoggerOf<SkinMaterialApplierComponent> s_log;

}  // namespace

void SkinMaterialApplierComponent::AdditionalSkinEntry::Visit(Fields& fields) {
  fields("skinnedRenderers", skinnedRenderers);
  fields("skinMaterial", skinMaterial);
}

void SkinMaterialApplierComponent::SkinEntry::Visit(Fields& fields) {
  fields("id", id);
  fields("skinMaterial", skinMaterial);
  fields("additionalSkinEntries", additionalSkinEntries);
}

void SkinMaterialApplierComponent::Visit(Fields& fields) {
  fields("_skinnedRenderers", _skinnedRenderers);
  fields("_skinMaterials", _skinMaterials);
}

Task<> SkinMaterialApplierComponent::ApplyMaterial(std::string id) {
  // A repeated id starts no second load and raises no second event; it returns at once when
  // nothing is loading.
  if (_currentSkinId == id) {
    co_await WaitUntil([this, request = _request] { return !_isLoading || _request != request; });
    co_return;
  }
  _currentSkinId = id;
  const auto request = ++_request;
  const auto* const entry = GetSkinEntry(id);
  // False too when the entry's materials are already on, as after RemoveSkin followed by the same
  // id: then nothing is loaded and only OnSkinApplied is raised.
  _isLoading = entry && entry != _shownEntry;
  if (!entry) co_return;

  if (_isLoading) {
    auto coats = LoadCoats(*entry);
    for (const auto& coat : coats) {
      // Caught one by one, so a material that fails costs only its own renderers their change; the
      // loop below skips it.
      try {
        co_await coat.material;
      } catch (const Exception&) {
        s_log.Error("on object: [{0}] failed loading", request == _request ? Name() : id);
      }
    }
    if (request != _request) co_return;
    for (const auto& [renderers, material] : coats)
      for (const auto& renderer : *renderers)
        if (renderer && material.Status() != TaskStatus::Failed) renderer->SetSharedMaterial(material.Result());
    // Replaces the handles of the previous look only now that the renderers have the new
    // materials.
    _shownCoats = std::move(coats);
    _shownEntry = entry;
    _isLoading = false;
  }
  OnSkinApplied.Raise(id);
}

// Forgetting the id lets ApplyMaterial accept the same skin again and raise OnSkinApplied, which
// brings the effects back.
void SkinMaterialApplierComponent::RemoveSkin() {
  _currentSkinId.reset();
  OnSkinRemove.Raise();
}

const SkinMaterialApplierComponent::SkinEntry* SkinMaterialApplierComponent::GetSkinEntry(const std::string& id) const {
  const auto found = std::ranges::find(_skinMaterials, id, &SkinEntry::id);
  if (found != _skinMaterials.end()) return &*found;
  s_log.Error("on object: [{0}] not found id: {1}", Name(), id);
  return nullptr;
}

// In the order in which they are put on. The default entry's groups undo those of the skin before.
std::vector<SkinMaterialApplierComponent::Coat> SkinMaterialApplierComponent::LoadCoats(const SkinEntry& entry) {
  // Done once; the meshes found are kept in the field, whose address the first coat holds.
  if (_skinnedRenderers.empty()) {
    std::vector<Ref<MeshRenderer>> meshes;
    CollectOwn(*GetTransform(), Search::All, meshes);
    _skinnedRenderers.assign(meshes.begin(), meshes.end());
  }
  std::vector<Coat> coats;
  if (entry.skinMaterial.empty())
    s_log.Error("on object: [{0}] no skinMaterial reference set for id: {1}", Name(), entry.id);
  else
    coats.push_back({&_skinnedRenderers, Assets::Load<Material>(entry.skinMaterial)});
  // A renderer in a group may be in _skinnedRenderers too, and the last coat wins. From skin A
  // with a group to skin B without one, the coats are B's main material, then the default's
  // groups. From the default entry nothing has to be undone.
  if (_shownEntry && !_shownEntry->id.empty() && !_shownEntry->additionalSkinEntries.empty())
    if (const auto* const plain = GetSkinEntry({})) AddGroups(*plain, coats);
  AddGroups(entry, coats);
  return coats;
}

void SkinMaterialApplierComponent::AddGroups(const SkinEntry& entry, std::vector<Coat>& coats) const {
  for (const auto& group : entry.additionalSkinEntries) {
    if (group.skinMaterial.empty())
      s_log.Error("on object: [{0}] no additional SkinMaterial reference set for id: {1}", Name(), entry.id);
    else
      coats.push_back({&group.skinnedRenderers, Assets::Load<Material>(group.skinMaterial)});
  }
}

void SkinEffectsApplierComponent::SkinEffectEntry::Visit(Fields& fields) {
  fields("skinId", skinId);
  fields("effects", effects);
  fields("PoolEffects", PoolEffects);
  fields("EffectsScale", EffectsScale);
}

void SkinEffectsApplierComponent::Visit(Fields& fields) {
  fields("_skinApplierComponent", _skinApplierComponent);
  fields("_skinMaterialApplierComponent", _skinMaterialApplierComponent);
  fields("_skinsWithEffects", _skinsWithEffects);
}

void SkinEffectsApplierComponent::OnWake() {
  using Self = SkinEffectsApplierComponent;
  // A reference set in the fields wins; otherwise the material applier is sought on this object
  // and the model applier through the parents.
  if (!_skinMaterialApplierComponent) _skinMaterialApplierComponent = GetComponent<SkinMaterialApplierComponent>();
  if (const auto materials = _skinMaterialApplierComponent) {
    materials->OnSkinApplied.Subscribe(this, &Self::ApplySkinEffect);
    materials->OnSkinRemove.Subscribe(this, &Self::RemoveSkinEffect);
    materials->VisibilityChanged.Subscribe(this, &Self::SetActiveSpawnedEffects);
  }
  if (!_skinApplierComponent) _skinApplierComponent = GetComponentInParent<SkinApplierComponent>();
  if (const auto models = _skinApplierComponent) {
    models->SkinApplied.Subscribe(this, &Self::OnModelApplied);
    models->VisibilityChanged.Subscribe(this, &Self::SetActiveSpawnedEffects);
  }
  for (const auto& entry : _skinsWithEffects)
    for (const auto& effect : entry.effects) SetVisible(effect, false);
}

void SkinEffectsApplierComponent::ApplySkinEffect(const std::string& skinId) {
  // One skin can be announced twice, by its material applier and then by the model applier. The
  // second call must not spawn the effects again.
  if (_currentSkinId == skinId || !GetGameObject()) return;
  RemoveSkinEffect();  // A model skin goes without a word when another one comes.
  _currentSkinId = skinId;
  const auto entry = std::ranges::find(_skinsWithEffects, skinId, &SkinEffectEntry::skinId);
  _currentSkinEffects = entry == _skinsWithEffects.end() ? nullptr : &*entry;
  if (!_currentSkinEffects) return;
  for (const auto& original : entry->PoolEffects) {
    const auto effect = Spawn(original, GetTransform(), false);
    if (!effect) continue;
    effect->GetTransform()->SetLocalScale(kVectorOne * entry->EffectsScale);
    _spawnedEffects.push_back(effect);
  }
  if (entry->PoolEffects.empty())
    for (const auto& effect : entry->effects) SetVisible(effect, true);
}

// Needs _currentSkinEffects to point at the old entry still, so ApplySkinEffect calls it before it
// looks up the new one.
void SkinEffectsApplierComponent::RemoveSkinEffect() {
  _currentSkinId.reset();
  for (auto& effect : _spawnedEffects) Despawn(effect);
  _spawnedEffects.clear();
  if (_currentSkinEffects)
    for (const auto& effect : _currentSkinEffects->effects) SetVisible(effect, false);
}

void SkinEffectsApplierComponent::SetActiveSpawnedEffects(bool value) {
  for (const auto& effect : _spawnedEffects) SetVisible(effect, value);
}

}  // namespace game::views
