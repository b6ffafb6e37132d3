// The picture of a map's ground: meadows, fields, roads, shores and water. Any thread may paint it.
#pragma once

#include <vector>

#include "battle/land/land_layout.h"
#include "platform/graphics/texture.h"

namespace game::land {

// Its pictures are squares from -reach to reach, with their first row at the lowest z.
struct GroundPainting {
  Texture::Picture plain;
  std::vector<Prop> plants;  // what can be walked through: grass and flowers on the meadows, crops, stones on shores

  static GroundPainting Of(const LandLayout& land, float reach, int texels);
};

// The picture with the shadows of all that never moves, for where there is no shadow map.
Texture::Picture WithShadows(Texture::Picture ground, const LandLayout& land, float reach);

// The playable square from above, with its first row at the highest z.
Texture::Picture MinimapOf(const LandLayout& land);

}  // namespace game::land
