// Takes what dictionaries of a frame hold out of it.
#pragma once

#include <vector>

#include "simulation/model/engine.h"

namespace game::simulation {

template <class K, class V>
std::vector<K> KeysOf(const Dictionary<K, V>& dictionary) {
  std::vector<K> keys;
  for (const auto& [key, value] : dictionary) keys.push_back(key);
  return keys;
}

// Entries that the map has already get the new value; others stay.
template <class K, class V, class Map>
void CopyTo(Map& map, const Dictionary<K, V>& dictionary) {
  for (const auto& [key, value] : dictionary) map[static_cast<typename Map::key_type>(key)] = value;
}

}  // namespace game::simulation
