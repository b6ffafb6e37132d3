#pragma once

#include <string>

#include "client/testing/journey.h"

namespace game {

// The client's profile without the parts on which it alone decides.
std::string SharedProfile();
// The differences between the client's profile and the backend's; empty if there are none.
std::string DifferencesFromHeldProfile(Journey& journey);

}  // namespace game
