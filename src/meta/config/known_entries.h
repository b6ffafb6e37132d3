#pragma once

#include "protomodel/config/config.h"

namespace game {

// A backend may be ahead of this version. Leaves out the entries that players would see, and that are of a kind for
// which this version has neither looks nor rules. Whatever names them treats them like entries that have gone. So are
// levels of cards that no price leads to.
void LeaveOutUnknownEntries(protomodel::config::Config& config);

}  // namespace game
