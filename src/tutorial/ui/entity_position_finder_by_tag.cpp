/*
 * Finds where the entity with a given tag stands, from the predicted frame of the running battle.
 * SearchPosition keeps its target between calls and searches again only once that is gone or dead;
 * Set forgets it.
 */
#include "tutorial/ui/entity_position_finder_by_tag.h"

#include "battle/views/view_helpers.h"
#include "platform/lockstep/session.h"
#include "platform/lockstep/transform.h"
#include "simulation/scenario/tags.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::tutorial {

// An entity that is neither squad nor unit counts as alive as long as it exists.
bool IsAlive(const lockstep::Frame& frame, lockstep::EntityRef entity) {
  const auto* const squad = frame.Get<simulation::Squad>(entity);
  const auto* const unit = frame.Get<simulation::Unit>(entity);
  return frame.Exists(entity) && (!squad || squad->isAlive) && (!unit || unit->isAlive);
}

void EntityPositionFinderByTag::Set(std::string tag) {
  _tag = std::move(tag);
  _target = {};
}

std::optional<Vector3> EntityPositionFinderByTag::SearchPosition() {
  const auto* const game = views::RunningGame();
  if (_tag.empty() || !game) return std::nullopt;
  const auto& frame = game->PredictedFrame();
  if (!IsAlive(frame, _target)) {
    _target = {};
    // The first living match wins; !_target keeps later ones from replacing it.
    for (auto [entity, tag] : frame.Filter<simulation::TutorialStringTag>())
      if (!_target && tag.tag == _tag && IsAlive(frame, entity)) _target = entity;
  }
  const auto* const transform = frame.Get<lockstep::Transform3D>(_target);
  return transform ? std::optional(views::ToVector3(transform->position)) : std::nullopt;
}

}  // namespace game::tutorial
