// Ids as numbers.
#pragma once

#include <cstdint>
#include <string_view>

namespace game {

// What battles and their statistics carry in place of an id's text. The backend and every device compute the same.
std::int32_t IdHash(std::string_view id);

}  // namespace game
