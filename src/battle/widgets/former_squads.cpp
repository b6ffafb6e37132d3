/*
 * Keeps a copy of the owned squads, so that they can be looked up after their entities are gone.
 * Read replaces the whole list whenever the session reports a simulated tick or a resync, and Find
 * searches it.
 */
#include "battle/widgets/former_squads.h"

#include <algorithm>

#include "platform/lockstep/session.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/flow/players.h"
#include "simulation/squads/squad.h"

namespace game::widgets {

FormerSquads::FormerSquads()
    : _subscriptions{
          lockstep::SessionRunner::Events()->simulated.Subscribe([this](lockstep::Session& game) { Read(game); }),
          lockstep::SessionRunner::Events()->resynced.Subscribe([this](lockstep::Session& game) { Read(game); })} {}

// The pointer leads into _squads, so it holds only until the next Read clears the list.
const FormerSquads::Squad* FormerSquads::Find(lockstep::EntityRef entity) const {
  const auto found = std::ranges::find(_squads, entity, &Squad::entity);
  return found == _squads.end() ? nullptr : &*found;
}

void FormerSquads::Read(const lockstep::Session& game) {
  _squads.clear();
  const auto& frame = game.VerifiedFrame();
  for (const auto [entity, squad, owner] : frame.Filter<simulation::Squad, simulation::PlayerComponent>()) {
    // A squad without a transform is still listed, at a default position.
    const auto* const transform = frame.Get<lockstep::Transform3D>(entity);
    _squads.push_back({entity, owner.value, squad.assetConf, transform ? transform->position : lockstep::FPVector3()});
  }
}

}  // namespace game::widgets
