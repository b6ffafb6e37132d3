// The colour in which the picture of a unit is drawn.
#pragma once

#include <cstdint>

#include "framework/assets/asset_references.h"

namespace game {

enum class SideColour : std::uint8_t {
  Nation,  // in menus
  Own,     // in a battle, where blue is one's own side, whatever its nation
  Enemy,
};

// Only pictures of models have such a colour. All others are loaded as they are.
inline Task<Ref<Sprite>> LoadInColour(AssetReferenceAtlasedSpriteAdapter& picture, SideColour colour) {
  if (colour == SideColour::Nation || !picture.Reference().starts_with("model:")) return picture.LoadAsync();
  const auto* const side = colour == SideColour::Own ? "+own" : "+enemy";
  return AssetReferenceAtlasedSpriteAdapter(picture.Reference() + side, picture.Scope()).LoadAsync();
}

}  // namespace game
