// The steps of the rating road and of the growth funds, as the player's profile and the configuration have them. What a
// press on a reward does is left to the screen.
#pragma once

#include <string>

#include "features/growth_funds/road_step.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game::growth_funds {

RoadStepModel StepOfRoad(const protomodel::player::Profile& profile, const protomodel::config::Config& config,
                         int index);

// The fund has to be in the profile and in the configuration. Only a nation's fund needs the nation.
RoadStepModel StepOfFund(const protomodel::player::Profile& profile, const protomodel::config::Config& config,
                         const std::string& fundId, protomodel::cards::Nation nation, int index);

}  // namespace game::growth_funds
