/*
 * Waits for the change to the battle state, then writes the minimap's rotation, turned into a
 * normalized angle, into the grass material.
 */
#include "battle/session/grass_orientation_switcher.h"

#include "platform/lockstep_view/session_runner.h"
#include "platform/world/object_renderer.h"
#include "simulation/flow/events.h"
#include "ui/visual/map_looks.h"

namespace game::session {

void GrassOrientationSwitcher::OnEnable() {
  using simulation::EventOnGameStateChanged;
  // The handler uses this component, so the subscription is kept in a member for OnDisable to end.
  _gameStates = lockstep::SessionRunner::Events()->Subscribe<EventOnGameStateChanged>([this](const auto& event) {
    if (event.gameState != simulation::GameState::Battle) return;
    const auto rotation = MapViewDataResolver::GetMinimapRotation(*event.session);
    GetComponent<ObjectRenderer>()->OwnMaterial().Set(PropertyId("_GrassOrientation"),
                                                      ToNormalizedFrustumAngle(rotation, 1));
  });
}

}  // namespace game::session
