// What goes by itself stays for as long as somebody needs who reads slowly: a child, or whoever speaks another
// language.
#pragma once

#include <string_view>

namespace game {

float SecondsToRead(std::string_view text);

}  // namespace game
