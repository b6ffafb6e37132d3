/*
 * Starts a recorded battle on a local runner, and lets a component replace the default runner's
 * clock with its own. While the multiplier differs from 1, the component keeps the runner on
 * manual time and advances it once a frame; back at 1 it returns the time type it found.
 */
#include "battle/launch/session_replay_load_controller.h"

#include "battle/launch/session_local_game_load_controller.h"
#include "platform/tasks/frame_loop.h"

namespace game::launch {

using lockstep::DeltaTimeType;
using lockstep::SessionRunner;

Ref<SessionRunner> SessionReplayLoadController::StartReplayGameInternal(lockstep::Recording replay) {
  return StartLocalRunner(std::make_shared<lockstep::ReplayInputSource>(std::move(replay)), lockstep::GameMode::Replay);
}

void RTSGameReplayController::OnFrame() {
  const auto runner = SessionRunner::Default();
  if (!runner) return;
  if (_simulationSpeedMultiplier == 1) {
    // The exchange forgets the held runner either way; the time type goes back only if that runner
    // is still the default one.
    if (std::exchange(_heldRunner, nullptr) == runner) runner->SetDeltaTimeType(_ownTimeOfRunner);
    return;
  }
  if (std::exchange(_heldRunner, runner) != runner) {
    // Read on the first frame of holding a runner. A later read would give Manual and lose the
    // runner's own type.
    _ownTimeOfRunner = runner->GetDeltaTimeType();
    runner->SetDeltaTimeType(DeltaTimeType::Manual);
  }
  // A frame of 20 ms at the multiplier 2.5 advances the battle by 50 ms.
  runner->Advance(std::chrono::duration_cast<TimeSpan>(GameTime::FrameDuration() * double{_simulationSpeedMultiplier}));
}

void RTSGameReplayController::Visit(Fields& fields) {
  fields("_simulationSpeedMultiplier", _simulationSpeedMultiplier);
}

}  // namespace game::launch
