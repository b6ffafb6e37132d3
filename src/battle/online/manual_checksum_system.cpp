/*
 * Sends a checksum of the verified frame as a command whenever the system is armed. The start of
 * the fighting and the passing of the interval arm it, and the next simulated tick that has a
 * checksum sends it and disarms. The comparison subscription lives as long as the system.
 */
#include "battle/online/manual_checksum_system.h"

#include "platform/lockstep_view/session_runner.h"
#include "simulation/flow/checksums.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/events.h"
#include "simulation/flow/globals.h"

namespace game::online {

using lockstep::SessionRunner;

ManualChecksumSystem::ManualChecksumSystem() : _comparison(simulation::CompareChecksums(*SessionRunner::Events())) {
  SessionRunner::Events()->Subscribe(this, &ManualChecksumSystem::OnGameStateChanged);
  SessionRunner::Events()->simulated.Subscribe(this, &ManualChecksumSystem::OnSimulated);
}

void ManualChecksumSystem::OnGameStateChanged(const simulation::EventOnGameStateChanged& event) {
  if (event.gameState == simulation::GameState::Battle) _isArmed = event.session->IsOnline();
}

void ManualChecksumSystem::OnSimulated(lockstep::Session& game) {
  constexpr int kIntervalSeconds = 600;
  const auto& frame = game.VerifiedFrame();
  // After an arming at 30 seconds, the next comes once the clock has passed 630.
  if (const auto now = frame.Globals<simulation::Globals>().timestampSeconds; _lastArming + kIntervalSeconds < now) {
    _lastArming = now;
    _isArmed = true;
  }
  const auto checksum = _isArmed ? game.ChecksumAt(frame.Number()) : std::nullopt;  // Only every 60th tick has one.
  if (!checksum) return;
  // Disarming only after a checksum was found keeps the request pending over the ticks that have
  // none.
  _isArmed = false;
  simulation::ChecksumBroadcastCommand command;
  command.FrameNumber = frame.Number();
  command.Checksum = *checksum;
  game.SendCommand(command);
}

}  // namespace game::online
