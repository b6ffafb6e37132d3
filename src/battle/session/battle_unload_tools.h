// Takes a battle down on the way back to the lobby.
#pragma once

#include <string>

#include "platform/scene/ref.h"
#include "platform/tasks/task.h"

namespace game::lockstep {
class SessionRunner;
}

namespace game::session {

// The scene with the battle's own objects, beside that of its map.
inline constexpr const char* kBattleScene = "Battle";

struct BattleUnloadTools {
  // Leaves the main loading screen up, and the unloading of the battle's scenes in the scene loader's queue: the lobby
  // runs the queue when it loads its own scene. The runner may be null.
  static Task<> UnloadBattleAndLoadMeta(std::string previousScene, Ref<lockstep::SessionRunner> runner);
};

// The scene behind the lobby; empty for a lobby without a hangar.
std::string HangarScene();
// The scene loader drops what it is given while it is busy.
Task<> WaitForSceneLoader();

}  // namespace game::session
