#pragma once

namespace game::lockstep {
class Session;
}

namespace game::views {

struct PlayerViewSettings {
  // Puts the battle's camera where the map has it for the local player's seat, at the first zoom.
  static void InitializeCameraView(const lockstep::Session& game);
};

}  // namespace game::views
