// The base of the views of what players own: squads, units, buildings and covers.
#pragma once

#include "battle/views/battle_entity_view.h"
#include "battle/views/view_contracts.h"

namespace game::views {

// After its entity has gone a view still answers with the owner that it had.
class GameplayObjectView : public BattleEntityView,
                           public ISelectableView,
                           public IPlayerBelongingView,
                           public IAliveView {
 public:
  bool IsSelected() const final { return _isSelected; }

  PlayerRef GetPlayerNumber() const final;
  OwnerType GetOwnerType() const;
  bool IsOwnedByPlayer() const { return GetOwnerType() == OwnerType::Player; }
  bool IsOwnedByTeam() const final { return IsOwnTeam(GetOwnerType()); }

  virtual bool IsVisibleOnMap() const = 0;
  virtual bool IsDamaged() const;

 protected:
  using BattleEntityView::BattleEntityView;

  void OnEntityRefInstantiated(Session& game) override;
  void UpdatePlayerNumber() { _playerRef = ReadOwner(); }

  bool _isSelected = false;

 private:
  mutable PlayerRef _playerRef;
  mutable OwnerType _ownerType = OwnerType::Enemy;
};

// Marks an object whose renderers don't follow the fog of war.
class FowObject final : public Component {};

}  // namespace game::views
