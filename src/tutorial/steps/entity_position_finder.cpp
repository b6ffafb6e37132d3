/*
 * Positions come from the predicted frame of the running game: GetPosition stays with the entity
 * it found before and calls Find for another when that one is no longer alive.
 */
#include "tutorial/steps/entity_position_finder.h"

#include "battle/views/view_helpers.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep/transform.h"
#include "simulation/flow/players.h"
#include "simulation/squads/unit.h"
#include "tutorial/ui/entity_position_finder_by_tag.h"

namespace game::tutorial {

lockstep::EntityRef EntityPositionFinder::Find() const {
  const auto* const game = views::RunningGame();
  if (!game) return {};
  const auto& frame = game->PredictedFrame();
  const auto player = game->LocalPlayers().at(0);
  // With myPlayer false this accepts any owner other than the first local player, not one
  // particular opponent.
  for (auto [entity, owner, info] : frame.Filter<simulation::PlayerComponent, simulation::MetaInfo>())
    if ((owner.value == player) == _target.myPlayer && info.idHashcode.value == _target.MetaConnector.idHashcode &&
        IsAlive(frame, entity))
      return entity;
  return {};
}

std::optional<Vector3> EntityPositionFinder::GetPosition() {
  if (_target.MetaConnector.IsNone()) return _position;
  const auto* const game = views::RunningGame();
  if (!game) return std::nullopt;
  const auto& frame = game->PredictedFrame();
  // Keeping the entity stops the position from jumping to another of the same card that comes
  // earlier in the frame.
  if (!IsAlive(frame, _found)) _found = Find();
  const auto* const transform = frame.Get<lockstep::Transform3D>(_found);
  return transform ? std::optional(views::ToVector3(transform->position)) : std::nullopt;
}

}  // namespace game::tutorial
