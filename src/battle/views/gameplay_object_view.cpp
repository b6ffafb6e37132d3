/*
 * Reads a view's owner when its entity appears, and works out the owner type anew at each question
 * while there is a game.
 */
#include "battle/views/gameplay_object_view.h"

#include "simulation/combat/damageable.h"

namespace game::views {

void GameplayObjectView::OnEntityRefInstantiated(Session& game) {
  _isSelected = false;
  UpdatePlayerNumber();
  _ownerType = battle::GetOwnerType(game, _playerRef);
}

PlayerRef GameplayObjectView::GetPlayerNumber() const {
  // An unset owner is read again at each call until ReadOwner yields one.
  if (!_playerRef) _playerRef = ReadOwner();
  return _playerRef;
}

OwnerType GameplayObjectView::GetOwnerType() const {
  if (Game()) _ownerType = battle::GetOwnerType(*Game(), GetPlayerNumber());
  return _ownerType;
}

bool GameplayObjectView::IsDamaged() const {
  const auto* const damageable = Read<simulation::Damageable>();
  return damageable && simulation::IsDamaged(*damageable);
}

}  // namespace game::views
