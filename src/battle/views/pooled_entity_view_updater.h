// The battle scene's view updater: it takes views from a pool, and keeps the skins of the players' cards.
#pragma once

#include <string>
#include <vector>

#include "battle/views/entity_view_pool.h"
#include "framework/locators/battle_services.h"
#include "platform/lockstep_view/entity_view_updater.h"

namespace game::views {

class PooledEntityViewUpdater final : public lockstep::EntityViewUpdater, public Implements<IBattleService> {
 public:
  using EntityViewUpdater::GetView;
  // Null when the entity has no view, or one of another class.
  template <class T>
  Ref<T> GetView(lockstep::EntityRef entity) const {
    const auto view = GetView(entity);
    return view ? view->template As<T>() : nullptr;
  }

  // A view that is still bound leaves its entity first.
  void BackToPool(Ref<lockstep::EntityView> view);

  // While a battle loads, in this order. The assets must outlive the tasks.
  void ClearLookUp(int playersAmount) { _entityViewPool->Skins().CleanLookUp(playersAmount); }
  Task<> Warmup(const lockstep::AssetDatabase* assets, std::vector<std::string> nationLabels, CardLabels cardLabels,
                bool isTutorial);
  Task<> WarmupAdditive(const lockstep::AssetDatabase* assets, const simulation::EntityPrewarmConfig* config);
  Task<> BuildLookUp(int playerIndex, std::vector<std::string> cards, std::vector<std::string> skins);
  // When the battle is unloaded. Views that come back later are destroyed.
  void ClearPool();

  // The key of a skin, or an empty text. Player 0 is the local one.
  const std::string& GetCardSkin(int playerIndex, const std::string& cardId) const;
  const std::string& GetCardSkinId(int playerIndex, ViewAssetRef asset) const;

  const EntityViewPool& Pool() const { return *_entityViewPool; }

  void Visit(Fields& fields) override;

 protected:
  Ref<lockstep::EntityView> CreateEntityViewInstance(const lockstep::EntityViewAsset& asset,
                                                     std::optional<Vector3> position,
                                                     std::optional<Quaternion> rotation) override;
  void DestroyEntityViewInstance(Ref<lockstep::EntityView> view) override;
  void ActivateMapEntityInstance(Ref<lockstep::EntityView> view, std::optional<Vector3> position,
                                 std::optional<Quaternion> rotation) override;
  void OnWake() override;

 private:
  void OnViewsMoved(lockstep::Session& game);

  EntityViewPool::Settings _poolSettings;
  const std::shared_ptr<EntityViewPool> _entityViewPool = New<EntityViewPool>(*this, _poolSettings);
  bool _isCleared = false;
};

}  // namespace game::views
