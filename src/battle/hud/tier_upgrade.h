// The local player's upgrade to a tier: its price and its progress.
#pragma once

#include "simulation/buildings/building_data.h"

namespace game {
class UIObject;
}

namespace game::widgets {
struct LocalBattle;
}

namespace game::hud {

inline constexpr float kLastShownTierProgress = 0.99f;

// Null for the first tier.
const simulation::ConstructionData::TierLevelInfo* UpgradeTo(const widgets::LocalBattle& battle, int tier);

int PriceOfTier(const widgets::LocalBattle& battle, int tier);       // now; it falls with time
float ProgressToTier(const widgets::LocalBattle& battle, int tier);  // 0 unless this very upgrade is running

// Gives a tier-up button its id for tutorials. Raises an error for a tier that doesn't exist.
void NameAfterTier(UIObject& button, int tier);

}  // namespace game::hud
