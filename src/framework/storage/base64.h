// Base64 with the standard alphabet and padding.
#pragma once

#include <string>

namespace game {

std::string ToBase64(const std::string& bytes);
std::string FromBase64(const std::string& text);  // raises a FormatException for any other text

}  // namespace game
