// The words of the short form that stand for components of the interface: "size", "row", "picture" and the like.
#pragma once

#include <nlohmann/json.hpp>
#include <string_view>

#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game::detail {

bool IsLayoutWord(std::string_view word);
bool ArrangesChildren(const nlohmann::ordered_json& object);

// The components that the object's layout words stand for. The object has no values left to look up.
nlohmann::ordered_json ComponentsForWords(const nlohmann::ordered_json& object, bool isInGroup);

// Puts the name of a file, an object or a word before whatever is wrong there.
template <class Function>
decltype(auto) Within(std::string_view place, Function function) {
  try {
    return function();
  } catch (const FormatException& error) {
    throw FormatException(Format("{0}: {1}", place, error.Message()));
  } catch (const nlohmann::ordered_json::exception& error) {
    const std::string_view message = error.what();
    throw FormatException(Format("{0}: {1}", place, message.substr(message.find("] ") + 2)));
  }
}

}  // namespace game::detail
