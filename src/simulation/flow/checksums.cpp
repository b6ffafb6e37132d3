/*
 * Compares each checksum that arrives with this device's own for the same tick and logs both
 * values if they differ, without changing the battle.
 */
#include "simulation/flow/checksums.h"

#include "platform/core/format.h"
#include "platform/lockstep/session.h"
#include "simulation/flow/events.h"

namespace game::simulation {

Subscription CompareChecksums(EventDispatcher& dispatcher) {
  return dispatcher.Subscribe<EventOnChecksumReceived>([](const EventOnChecksumReceived& event) {
    // Empty if this device has no checksum for that tick; then nothing is compared.
    const auto own = event.session->ChecksumAt(event.FrameNumber);
    if (own && *own != event.Checksum)
      event.session->VerifiedFrame().Log(Severity::Error,
                                         Format("Player {0} has another frame at tick {1}: {2:X16} instead of {3:X16}",
                                                event.Player.Index(), event.FrameNumber, event.Checksum, *own));
  });
}

}  // namespace game::simulation
