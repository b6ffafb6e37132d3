// How the parts of the visual configuration find their records.
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <ranges>
#include <string>
#include <string_view>
#include <vector>

namespace game {

// By the ids of the game's configuration; in data an object.
template <class Look>
using LooksById = std::map<std::string, Look, std::less<>>;

// None when there is no such.
template <class Look>
Look* FindLook(LooksById<Look>& looks, std::string_view id) {
  const auto found = looks.find(id);
  return found == looks.end() ? nullptr : &found->second;
}

// In a list whose records hold their key. Of two with one key the later counts.
template <class Look, class Key>
Look* FindLook(std::vector<Look>& looks, Key Look::* field, const Key& key) {
  const auto backwards = std::views::reverse(looks);
  const auto found = std::ranges::find(backwards, key, field);
  return found == backwards.end() ? nullptr : &*found;
}

}  // namespace game
