/*
 * Puts a pool between the base updater and the views it creates and destroys. New views come from
 * the pool and are told of this updater, and views that can be pooled return there until the pool
 * is cleared. Warming up and skin lookups are passed on to the pool.
 */
#include "battle/views/pooled_entity_view_updater.h"

#include "battle/views/battle_entity_view.h"
#include "battle/views/view_contracts.h"

namespace game::views {

using lockstep::EntityView;

void PooledEntityViewUpdater::Visit(Fields& fields) { _poolSettings.Visit(fields); }

void PooledEntityViewUpdater::OnWake() {
  EntityViewUpdater::OnWake();
  auto& events = *lockstep::SessionRunner::Events();
  events.updated.Subscribe(this, &PooledEntityViewUpdater::OnViewsMoved);
}

void PooledEntityViewUpdater::OnViewsMoved(Session& game) {
  // The event isn't tied to one session, so sessions that this updater doesn't show are left out.
  if (Shows(game)) EntityEvents::Update(game);
}

Ref<EntityView> PooledEntityViewUpdater::CreateEntityViewInstance(const lockstep::EntityViewAsset& asset,
                                                                  std::optional<Vector3> position,
                                                                  std::optional<Quaternion> rotation) {
  // Creating a view opens the pool again after an earlier ClearPool.
  _isCleared = false;
  const auto view = _entityViewPool->Take(asset);
  // If the pool gives no view, nothing is activated and the caller gets null.
  if (view) ActivateMapEntityInstance(view, position, rotation);
  return view;
}

void PooledEntityViewUpdater::ActivateMapEntityInstance(Ref<EntityView> view, std::optional<Vector3> position,
                                                        std::optional<Quaternion> rotation) {
  EntityViewUpdater::ActivateMapEntityInstance(view, position, rotation);
  // Only views of the battle's own base class take the updater; others pass unchanged.
  if (const auto injectable = view->As<BattleEntityView>()) injectable->InjectEntityViewUpdater(this);
}

void PooledEntityViewUpdater::DestroyEntityViewInstance(Ref<EntityView> view) {
  // Views that aren't made for pooling, or that come after the clearing, go to the base class
  // instead.
  if (view->As<IPooledView>() && !_isCleared)
    _entityViewPool->PushIntoPool(view);
  else
    EntityViewUpdater::DestroyEntityViewInstance(view);
}

void PooledEntityViewUpdater::BackToPool(Ref<EntityView> view) {
  if (!view) return;
  // Detaching comes first, so that the view doesn't enter the pool while still bound to its
  // entity.
  Detach(view);
  DestroyEntityViewInstance(view);
}

Task<> PooledEntityViewUpdater::Warmup(const lockstep::AssetDatabase* assets, std::vector<std::string> nationLabels,
                                       CardLabels cardLabels, bool isTutorial) {
  // The lists are taken by value and moved on, so they don't depend on the caller's variables
  // while the task is suspended.
  co_await _entityViewPool->Warmup(assets, std::move(nationLabels), std::move(cardLabels), isTutorial);
}

Task<> PooledEntityViewUpdater::WarmupAdditive(const lockstep::AssetDatabase* assets,
                                               const simulation::EntityPrewarmConfig* config) {
  co_await _entityViewPool->WarmupAdditive(assets, config);
}

Task<> PooledEntityViewUpdater::BuildLookUp(int playerIndex, std::vector<std::string> cards,
                                            std::vector<std::string> skins) {
  co_await _entityViewPool->Skins().BuildLookUp(playerIndex, std::move(cards), std::move(skins));
}

void PooledEntityViewUpdater::ClearPool() {
  // Set before the cleaning, so that a view handed back meanwhile isn't pooled again.
  _isCleared = true;
  _entityViewPool->CleanPool();
}

const std::string& PooledEntityViewUpdater::GetCardSkin(int playerIndex, const std::string& cardId) const {
  return _entityViewPool->Skins().GetCardSkin(playerIndex, cardId);
}

const std::string& PooledEntityViewUpdater::GetCardSkinId(int playerIndex, ViewAssetRef asset) const {
  return _entityViewPool->Skins().GetCardSkinId(playerIndex, asset);
}

}  // namespace game::views
