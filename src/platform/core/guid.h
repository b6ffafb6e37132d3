// Globally unique identifiers.
#pragma once

#include <string>

namespace game {

// A new random one, as 32 lower-case hexadecimal digits in groups of 8, 4, 4, 4 and 12. Comes from the system's
// randomness, so that no two devices ever draw the same.
std::string NewGuid();

}  // namespace game
