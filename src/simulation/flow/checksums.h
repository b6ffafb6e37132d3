// Finds out when devices have come apart: players tell each other the checksums of their frames.
#pragma once

#include "platform/lockstep/event_dispatcher.h"

namespace game::simulation {

// Logs where a checksum that a player has sent isn't this device's own, as long as the subscription is kept.
[[nodiscard]] Subscription CompareChecksums(lockstep::EventDispatcher& dispatcher);

}  // namespace game::simulation
