// The colour in which the picture of a unit is drawn.
#pragma once

#include <cstdint>
#include <map>
#include <string>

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
  // What a reference has loaded lasts until its scope ends, so each picture has one for all battles.
  static auto& pictures = *new std::map<std::string, AssetReferenceAtlasedSpriteAdapter>();
  const auto address = picture.Reference() + (colour == SideColour::Own ? "+own" : "+enemy");
  return pictures.try_emplace(address, address, picture.Scope()).first->second.LoadAsync();
}

}  // namespace game
