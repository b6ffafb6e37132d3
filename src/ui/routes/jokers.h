// The exchange of jokers, as other screens know it.
#pragma once

#include "ui/routes/feature_control.h"

namespace game {

// Offers the exchange while the player has jokers to spend.
class IJokersFeaturePrioritization : public Implements<IPrioritizingFeature> {};

}  // namespace game
