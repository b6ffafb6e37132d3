#pragma once

#include <string>

#include "platform/core/cancellation.h"
#include "platform/scene/transform.h"
#include "platform/tasks/task.h"
#include "protomodel/growthfund/growthfund.proto.h"

namespace game::growth_funds {

// Slides into the window for a moment and says how far a fund has come: after the player has gained what it counts.
Task<> ShowGrowthFundProgress(std::string growthFundId, Ref<Transform> parent, CancellationToken token);
// The same for all funds of a kind, one after another.
Task<> ShowGrowthFundProgress(protomodel::growthfund::GrowthFundType type, Ref<Transform> parent,
                              CancellationToken token);

void RegisterGrowthFundProgress();

}  // namespace game::growth_funds
