#pragma once

#include <string>
#include <string_view>

namespace game {

// From and to UTF-8. Broken bytes become the replacement character.
std::u32string ToCodePoints(std::string_view text);
std::string FromCodePoints(const std::u32string& codePoints);

}  // namespace game
