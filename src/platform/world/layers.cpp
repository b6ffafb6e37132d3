/*
 * Turns layer names into numbers by searching a fixed table, and lists of names into masks with
 * one bit for each layer.
 */
#include "platform/world/layers.h"

#include <utility>

namespace game {

int Layers::Find(std::string_view name) {
  static constexpr std::pair<std::string_view, int> kNames[] = {
      {"Default", kDefault},
      {"IgnoreRaycast", kIgnoreRaycast},
      {"Water", kWater},
      {"UI", kUI},
      {"Terrain", kTerrain},
      {"Interactive", kInteractive},
      {"AdditionalCameraBounds", kAdditionalCameraBounds},
      {"Clouds", kClouds},
  };
  for (const auto& [known, layer] : kNames)
    if (known == name) return layer;
  return -1;
}

LayerMask Layers::GetMask(std::initializer_list<std::string_view> names) {
  LayerMask mask = 0;
  // "Water" and "Terrain" give bits 4 and 13, so 0x2010; a repeated name changes nothing.
  for (const auto name : names) mask |= MaskOf(Find(name));
  return mask;
}

}  // namespace game
