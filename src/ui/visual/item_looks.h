// What screens show of an item, whatever its kind.
#pragma once

#include <memory>

#include "meta/items/item.h"
#include "platform/graphics/sprite.h"
#include "platform/tasks/task.h"

namespace game {

class IAssetProvider;

// An id that the game's configuration should have and lacks raises a KeyNotFoundException.
class VisualConfigUtils {
 public:
  static protomodel::cards::Rarity GetRarity(const Item& item);  // common for kinds that have none

  // None for an item without a picture. Negative options ask for avatars and frames as they look among rewards.
  static Task<Ref<Sprite>> GetSprite(std::shared_ptr<const Item> item, std::shared_ptr<IAssetProvider> assetProvider,
                                     int alternativeOptions);
  static Task<Ref<Sprite>> GetMapSprite(const MapItem& map, bool isWide);
};

}  // namespace game
