// The layers that objects stand on. Cameras and rays choose among them by a mask.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

namespace game {

using LayerMask = std::uint32_t;

struct Layers {
  static constexpr int kDefault = 0;
  static constexpr int kIgnoreRaycast = 2;
  static constexpr int kWater = 4;
  static constexpr int kUI = 5;
  static constexpr int kTerrain = 13;
  static constexpr int kInteractive = 14;
  static constexpr int kAdditionalCameraBounds = 15;
  static constexpr int kClouds = 16;

  static constexpr LayerMask kAll = ~LayerMask{0};
  static constexpr LayerMask kDefaultRaycast = ~(LayerMask{1} << kIgnoreRaycast);

  static constexpr LayerMask MaskOf(int layer) { return layer >= 0 && layer < 32 ? LayerMask{1} << layer : 0; }
  // Names are those of the constants, "Terrain". One that isn't known gives -1, and adds nothing to a mask.
  static int Find(std::string_view name);
  static LayerMask GetMask(std::initializer_list<std::string_view> names);
};

}  // namespace game
