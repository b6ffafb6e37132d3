// Messages in tests: written as JSON, and read by a path.
#pragma once

#include <nlohmann/json.hpp>
#include <string>
#include <string_view>
#include <vector>

#include "meta/items/item.h"
#include "platform/core/text.h"
#include "protomodel/runtime/json.h"

namespace game {

// Reads a message with the second text laid over the first: maps are merged, lists are replaced, null removes.
template <class M>
M MessageFrom(std::string_view json, std::string_view changes = "{}") {
  auto all = nlohmann::ordered_json::parse(json);
  all.merge_patch(nlohmann::ordered_json::parse(changes));
  return protomodel::FromJson<M>(all.dump());
}

// Returns what stands at a path such as "/currencies/0". It is empty for what is absent or has its default value.
template <class M>
std::string ValueAt(const std::string& path, const M& message) {
  const nlohmann::json all = nlohmann::json::parse(protomodel::ToJson(message));
  const nlohmann::json::json_pointer pointer(path);
  if (!all.contains(pointer)) return "";
  return all[pointer].is_string() ? all[pointer].get<std::string>() : all[pointer].dump();
}

inline std::string TokensOf(const Items& items) {
  std::vector<std::string> tokens;
  for (const auto& item : items) tokens.push_back(item->ToString());
  return Join(tokens, ",");
}

}  // namespace game
