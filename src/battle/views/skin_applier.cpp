/*
 * Loads a skin's model for one card, instantiates it under the unit and reports it through
 * SkinApplied. ApplySkin sorts a call into joining a running load, repeating the event for a
 * finished skin, or starting afresh. Clear raises _request, and InternalApplySkin compares its own
 * number with it after each wait to learn whether it still counts.
 */
#include "battle/views/skin_applier.h"

#include "battle/views/skin_material_applier.h"
#include "framework/logging/log_manager.h"
#include "platform/assets/assets.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "ui/visual/visual_config.h"

namespace game::views {
namespace {

const LoggerOf<SkinApplierComponent> s_log;

}  // namespace

void SkinApplierComponent::Visit(Fields& fields) { fields("_cardId", _cardId); }

void SkinApplierComponent::UseInHangar(std::string cardId) {
  _cardId = std::move(cardId);
  _isMeta = true;
}

Task<> SkinApplierComponent::ApplySkin(std::string skinKey, bool isOwnUnit) {
  if (_currentSkinKey == skinKey && _isLoading) {
    s_log.Warning("Skin {0} is already loading. Awaiting ongoing task.", skinKey);
    co_await WaitUntil([this, request = _request] { return !_isLoading || _request != request; }, DestroyToken());
  } else if (_currentSkinKey == skinKey && _instance) {
    SkinApplied.Raise(skinKey, _instance);
  } else {
    // Clear comes first, since it raises _request: the number read below then belongs to this call
    // alone.
    Clear();
    _currentSkinKey = skinKey;
    _isLoading = true;
    // Runs on every way out, a failed load too. An overtaken call finds a different number and
    // leaves the flag to the newer one.
    const Subscription end([this, request = _request] { _isLoading = _isLoading && _request != request; });
    co_await InternalApplySkin(std::move(skinKey), isOwnUnit, _request);
  }
}

Task<> SkinApplierComponent::InternalApplySkin(std::string skinKey, bool isOwnUnit, int request) {
  const auto* const skin = VisualConfigProvider::UnitSkinsConfig().TryGetSkin(_cardId, skinKey);
  if (!skin) co_return;
  const auto handle = Assets::Load<GameObject>((_isMeta ? skin->MetaModel : skin->BattleModel).Address());
  Ref<GameObject> original;
  try {
    original = co_await handle;
  } catch (const Exception& error) {
    s_log.Error("Skin with key {0} failed to load. Exception: {1}", skinKey, error.what());
  }
  // After a failed load _currentSkinKey stays but _instance is null, so asking for the same key
  // again starts a new load.
  if (!original || request != _request) co_return;

  // Another player's skin stays inactive until it has its materials and its unit can hide it in the fog.
  _loadHandle = handle;
  _instance = Instantiate(original, GetTransform());
  _instance->SetActive(isOwnUnit);
  if (const auto materials = _instance->GetComponent<SkinMaterialApplierComponent>()) {
    materials->RemoveSkin();
    co_await materials->ApplyMaterial(skinKey);
    // A newer request may have replaced _instance meanwhile, and the lines below would show the
    // wrong one.
    if (request != _request) co_return;
  }
  _instance->SetActive(true);
  SkinApplied.Raise(skinKey, _instance);
}

void SkinApplierComponent::Clear() {
  ++_request;
  if (const auto instance = std::exchange(_instance, nullptr)) {
    instance->SetActive(false);
    Destroy(instance);
  }
  _loadHandle.Release();
}

}  // namespace game::views
