/*
 * Ties a view to the session whose entity it shows. Waking subscribes to the entity's coming and
 * going; binding stores the session and starts the updates, and unbinding undoes both. The Read
 * methods go through that session, so they find nothing outside this span.
 */
#include "battle/views/battle_entity_view.h"

#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/view_helpers.h"
#include "platform/core/call_safely.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/combat/detection.h"
#include "simulation/flow/players.h"

namespace game::views {

void BattleEntityView::OnWake() {
  OnEntityInstantiated.Subscribe(this, &BattleEntityView::Bind);
  OnEntityDestroyed.Subscribe(this, &BattleEntityView::Unbind);
}

void BattleEntityView::Bind(Session& game) {
  _game = &game;
  _events.OnUpdate<&BattleEntityView::UpdateBattleView>();
  OnEntityRefInstantiated(game);
}

void BattleEntityView::Unbind(Session& game) {
  // Updates stop first, but the hook still runs with the game set, so it can read its entity's
  // components.
  _events.Clear();
  CallSafely([&] { OnEntityRefDestroyed(game); });
  _game = nullptr;
}

void BattleEntityView::UpdateBattleView(Session& game) {
  if (&game == _game && IsInBattleState(game.VerifiedFrame())) OnBattleStateTick(game, game.VerifiedFrame());
}

PlayerRef BattleEntityView::ReadOwner() const {
  const auto* const owner = Read<simulation::PlayerComponent>();
  return owner ? owner->value : PlayerRef();
}

bool BattleEntityView::ReadDetected(bool otherwise) const {
  // A component that was found implies a bound game, so the dereference below needs no check of
  // its own.
  const auto* const range = Read<simulation::ViewRange>();
  return range ? range->IsDetectedBy(_game->VerifiedFrame(), battle::LocalPlayerOf(*_game)) : otherwise;
}

bool BattleEntityView::ReadHighlighted() const {
  const auto* const highlight = Read<simulation::Highlightable>();
  return highlight && highlight->highlighted;
}

void BattleEntityView::BackToPool() {
  // A view that was given no updater has no pool to return to.
  if (_entityViewUpdater)
    _entityViewUpdater->BackToPool(this);
  else
    Destroy(GetGameObject());
}

Task<> BattleEntityView::BackToPoolAfter(float seconds) {
  co_await DelaySeconds(seconds, DestroyToken());
  BackToPool();
}

}  // namespace game::views
