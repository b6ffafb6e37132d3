// Ids as numbers.
#pragma once

#include <cstdint>
#include <string_view>

namespace game {

// The hash of an id, which battles and their statistics carry in place of its text. The backend and every device
// compute the same.
std::int32_t IdHash(std::string_view id);

}  // namespace game
