#pragma once

#include <string>

#include "client/testing/journey.h"

namespace game {

// What the client's profile and the backend's differ in, and nothing when they agree.
std::string DifferencesFromHeldProfile(Journey& journey);

}  // namespace game
