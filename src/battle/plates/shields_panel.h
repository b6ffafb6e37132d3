// The base of all panels of plates.
#pragma once

#include <unordered_map>
#include <utility>
#include <vector>

#include "battle/contracts/owner_type.h"
#include "battle/plates/plate_spacing.h"
#include "battle/plates/ui_base_shield_item.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "platform/core/errors.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/flow/events.h"

namespace game::plates {

// Doesn't depend on the type of plate, so panels of different plates can be asked for their fixed
// ones through one base.
class PlatesPanel : public Component {
 public:
  virtual void AddFixedPlates(std::vector<SpacedPlate>& plates) const = 0;
};

// Keeps one plate for each view, and takes all plates back when the battle is decided or destroyed.
template <class Plate>
class ShieldsPanel : public PlatesPanel {
 public:
  using ViewType = Plate::ViewType;

  // Null for a view without a plate here.
  Ref<Plate> Find(const lockstep::EntityView& view) const {
    const auto found = _activeShields.find(view.GetInstanceId());
    return found == _activeShields.end() ? nullptr : found->second.plate;
  }

  // Null too when the updater isn't there or the entity has no view.
  Ref<Plate> FindByEntity(EntityRef entity) const {
    const auto updater = FindService<views::PooledEntityViewUpdater>();
    const auto view = updater ? updater->GetView(entity) : nullptr;
    return view ? Find(*view) : nullptr;
  }

  // The entry leaves the map before Dismiss runs, so an override no longer finds the plate through
  // this panel. A view without a plate is ignored.
  void OnEntityViewRemoved(const ViewType& view) {
    if (const auto node = _activeShields.extract(view.GetInstanceId())) Dismiss(node.mapped(), false);
  }

  // Appends to what the caller has collected, with no shift, since fixed plates are never pushed.
  void AddFixedPlates(std::vector<SpacedPlate>& plates) const override {
    for (const auto& [view, shield] : _activeShields)
      if (shield.plate->IsFixed()) plates.push_back({.place = shield.plate->Place(), .isFixed = true});
  }

  // Empties the map before the first Dismiss, so nothing can find a plate that is being taken
  // back. A second call finds nothing to do.
  void ReleaseAll() {
    for (const auto& [view, shield] : std::exchange(_activeShields, {})) Dismiss(shield, true);
  }

 protected:
  // Remembers the pool, because plates of one panel can come from several and each has to return
  // to its own.
  struct Shield {
    Ref<Plate> plate;
    Ref<BaseLocalPool<Plate>> pool;
  };

  void OnWake() override {
    const auto& events = lockstep::SessionRunner::Events();
    events->Subscribe(this, &ShieldsPanel::OnPlayerDefeated);
    events->destroyed.Subscribe(this, &ShieldsPanel::OnGameDestroyed);
  }

  void Add(Ref<BaseLocalPool<Plate>> pool, Session& game, ViewType& view) {
    // A view can be added again, perhaps with another pool. Its old plate goes back first, or
    // overwriting the entry would lose it without a release.
    OnEntityViewRemoved(view);
    const auto plate = pool->GetOrCreate(GetTransform());
    _activeShields[view.GetInstanceId()] = {plate, pool};
    plate->Init(game, game.VerifiedFrame(), &view);
  }

  // The flag tells an override whether everything is being cleared or just one view has gone. Here
  // both release at once.
  virtual void Dismiss(const Shield& shield, bool /*isImmediate*/) {
    if (shield.pool) shield.pool->Release(shield.plate);
  }

  std::unordered_map<InstanceId, Shield> _activeShields;  // by view

 private:
  void OnPlayerDefeated(const simulation::EventOnPlayerDefeated& /*event*/) { ReleaseAll(); }
  void OnGameDestroyed(Session& /*game*/) { ReleaseAll(); }
};

// The plates of the player, his allies and his enemies come from a pool each, and so look different.
template <class Pool>
struct PoolsByOwner {
  Ref<Pool> player, ally, enemy;

  // None has no pool and throws. Whatever is neither Player nor Ally gets the enemy's.
  Ref<Pool> GetPoolByOwner(battle::OwnerType ownerType) const {
    if (ownerType == battle::OwnerType::None) throw ArgumentOutOfRangeException("ownerType");
    return ownerType == battle::OwnerType::Player ? player : ownerType == battle::OwnerType::Ally ? ally : enemy;
  }

  void Visit(Fields& fields) {
    fields("_player", player);
    fields("_ally", ally);
    fields("_enemy", enemy);
  }
};

}  // namespace game::plates
