#pragma once

#include <string>

#include "client/testing/journey.h"

namespace game {

// The differences between the client's profile and the backend's; empty if there are none.
std::string DifferencesFromHeldProfile(Journey& journey);

}  // namespace game
