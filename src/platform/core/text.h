// Operations on ids and names, which are ASCII whatever language the player speaks.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace game {

std::string ToLower(std::string_view text);
std::string ToUpper(std::string_view text);
bool EqualIgnoringCase(std::string_view a, std::string_view b);

// Whether there is nothing in it but white space.
bool IsBlank(std::string_view text);
// The text without the white space around it.
std::string_view Trimmed(std::string_view text);

// Splits a text: takes the part before the first separator off it, and the separator too.
//   while (!text.empty()) Use(TakePart(text, ','));
std::string_view TakePart(std::string_view& text, char separator);

// The text with `to` wherever `from` stood.
std::string Replaced(std::string text, std::string_view from, std::string_view to);

std::string Join(std::span<const std::string> texts, std::string_view separator);

}  // namespace game
