// The base of all entity views of a battle.
#pragma once

#include "battle/contracts/owner_type.h"
#include "battle/views/entity_events.h"
#include "platform/lockstep_view/entity_view.h"
#include "platform/tasks/task.h"

namespace game::views {

using battle::OwnerType;

class PooledEntityViewUpdater;

// Knows its game while it is bound, ticks during the battle proper, and stops listening when its entity goes.
class BattleEntityView : public lockstep::EntityView {
 public:
  void InjectEntityViewUpdater(Ref<PooledEntityViewUpdater> updater) { _entityViewUpdater = updater; }

  Session* Game() const { return _game; }  // null between two entities

  // The entity's component in the current frame; null when it has none, or the view is unbound.
  template <class T>
  const T* Read() const {
    return _game ? _game->VerifiedFrame().Get<T>(Entity()) : nullptr;
  }

 protected:
  using EntityView::EntityView;

  virtual void OnEntityRefInstantiated(Session& /*game*/) {}
  virtual void OnEntityRefDestroyed(Session& /*game*/) {}
  // After each tick while the game's state is Battle; see EntityEvents::Update.
  virtual void OnBattleStateTick(Session& /*game*/, const Frame& /*frame*/) {}

  void OnWake() override;

  Ref<PooledEntityViewUpdater> Updater() const { return _entityViewUpdater; }
  PlayerRef ReadOwner() const;
  // Whether the local player's team sees the entity; `otherwise` for one that has no view range.
  bool ReadDetected(bool otherwise) const;
  bool ReadHighlighted() const;  // whether all see it for a while, because it has shot

  void BackToPool();
  Task<> BackToPoolAfter(float seconds);

  EntityEvents _events{this};

 private:
  void Bind(Session& game);
  void Unbind(Session& game);
  void UpdateBattleView(Session& game);

  Session* _game = nullptr;
  Ref<PooledEntityViewUpdater> _entityViewUpdater;
};

}  // namespace game::views
