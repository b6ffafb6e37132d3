// Popups that tell players of mastery, and of the event in which its points can be won.
#pragma once

#include <string>

#include "features/mastery/mastery_level_upgrader.h"

namespace game {
class ContainerBuilder;
}

namespace game::mastery {

// The first active event that gives mastery points; empty without one.
std::string GetMasteryEventId();

// Offers the way to the model's event. False when it has none.
Task<bool> TryShowMasteryEventFoundPopup(GoToMasteryEventModel model);

void RegisterMasteryPopups(ContainerBuilder& builder);

}  // namespace game::mastery
