// The short scene that closes a battle: the radio wave of a strategic point, and the fall of the loser's headquarters.
#pragma once

#include <cstdint>

#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "simulation/flow/game_state.h"
#include "ui/visual/screen_settings.h"

namespace game::lockstep {
class Session;
}
namespace game::views {
class BuildingView;
class PooledEntityViewUpdater;
}  // namespace game::views

namespace game::session {

class GameOverEffectsPlayer final : public Object {
 public:
  // The token ends all waits.
  GameOverEffectsPlayer(EndFightConfig endFightConfig, Ref<views::PooledEntityViewUpdater> entityViewUpdater,
                        CancellationToken token)
      : _endFightConfig(endFightConfig), _entityViewUpdater(entityViewUpdater), _token(std::move(token)) {}

  // `teamIdx` is the team that has lost. A surrender has no effects. The game is read only within this call.
  Task<> Show(const lockstep::Session* game, simulation::DefeatReason defeatReason, std::uint8_t teamIdx);

 private:
  Task<> DestroyCommandCenter(Ref<views::BuildingView> commandCenter, bool withRockets);
  Task<> CameraMovingAt(Vector3 targetPosition);
  Task<> Wait(int milliseconds);

  const EndFightConfig _endFightConfig;
  const Ref<views::PooledEntityViewUpdater> _entityViewUpdater;
  const CancellationToken _token;
};

}  // namespace game::session
