// Inactive entity views, in one queue for each view asset.
#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "battle/views/battle_skins_look_up.h"
#include "platform/lockstep_view/entity_view.h"
#include "platform/tasks/task.h"

namespace game::lockstep {
class EntityViewUpdater;
}
namespace game::simulation {
struct EntityPrewarmConfig;
}

namespace game::views {

// The cards of all decks, each with the number of decks that hold it.
using CardLabels = std::vector<std::pair<std::string, int>>;

class EntityViewPool final : public virtual Object {
 public:
  struct Settings {
    int pillboxAmountPerPlayer = 0;
    int watchTowerAmountPerPlayer = 0;
    int headquarterAmountPerPlayer = 0;
    int soldierSquadsPerPlayer = 0;
    int vehiclesPerPlayer = 0;
    int tanksPerPlayer = 0;
    int squadsPerPlayer = 0;
    float maxWarmingPeriodInSec = 5;  // of work between two frames
    Ref<Transform> viewParentTransform;

    void Visit(Fields& fields);
  };

  // Both outlive the pool's use.
  EntityViewPool(lockstep::EntityViewUpdater& updater, const Settings& settings)
      : _updater(updater), _settings(settings) {}

  // Fills the queues for a battle of these nations and cards, and destroys all other queues.
  Task<> Warmup(const lockstep::AssetDatabase* assets, std::vector<std::string> nationLabels, CardLabels cardLabels,
                bool isTutorial);
  Task<> WarmupAdditive(const lockstep::AssetDatabase* assets, const simulation::EntityPrewarmConfig* config);
  void CleanPool();

  // The view that has been idle for longest, or else a new one; null when its template is missing, which is logged
  // once.
  Ref<lockstep::EntityView> Take(const lockstep::EntityViewAsset& asset);
  void PushIntoPool(Ref<lockstep::EntityView> view);  // a view that is queued already stays as it is
  int CountOf(ViewAssetRef asset) const;

  BattleSkinsLookUp& Skins() { return _battleSkinsLookUp; }
  const BattleSkinsLookUp& Skins() const { return _battleSkinsLookUp; }

 private:
  struct Queue {
    Ref<lockstep::EntityView> original;
    std::vector<Ref<lockstep::EntityView>> views;
  };
  using Amounts = std::vector<std::pair<const lockstep::EntityViewAsset*, int>>;

  Queue& QueueOf(const lockstep::EntityViewAsset& asset);
  Ref<lockstep::EntityView> Make(const Queue& queue) const;
  void AddBuildings(const lockstep::AssetDatabase& assets, const lockstep::Asset& asset,
                    const std::vector<std::string>& nationLabels, Amounts& amounts) const;
  void AddSquad(const lockstep::AssetDatabase& assets, const lockstep::Asset& asset, const CardLabels& cardLabels,
                Amounts& amounts);
  int UnitsPerPlayer(const lockstep::EntityViewAsset& asset);
  Task<> WarmupAssets(Amounts amounts);
  void RemoveRedundantObjects(const Amounts& kept);
  void WarmupSoundPackages() const;

  lockstep::EntityViewUpdater& _updater;
  const Settings& _settings;
  std::unordered_map<std::uint64_t, Queue> _inactivePooledObjects;
  BattleSkinsLookUp _battleSkinsLookUp;
};

}  // namespace game::views
