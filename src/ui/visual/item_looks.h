// The looks of items, whatever their kind.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "meta/items/item.h"
#include "platform/core/cancellation.h"
#include "platform/graphics/sprite.h"
#include "platform/tasks/task.h"
#include "ui/visual/shop_looks.h"

namespace protomodel::config {
struct Config;
}

namespace game {

class IAssetProvider;
class Image;

// The kind of model that the hangar shows for an item.
enum class HangarModelType : std::uint8_t { Unit, Currency, Lootbox, Map, General, MasteryPoints, Joker, SeasonPoints };

struct ItemTexts {
  std::string title;
  std::string description;
  bool operator==(const ItemTexts&) const = default;
};

// All texts are translated, and empty for a kind that has none. An id that the game's configuration should have and
// lacks raises a KeyNotFoundException.
class VisualConfigUtils {
 public:
  using CurrencyId = protomodel::common::CurrencyId;
  using Rarity = protomodel::cards::Rarity;

  static std::string GetName(const Item& item);
  static ItemTexts GetTitleAndDescription(const Item& item);  // For its tooltip.
  static ItemTexts GetCurrencyLocalizedStrings(CurrencyId currency);

  // Gives null for an item without a picture. Negative options ask for avatars and frames as they look among rewards.
  static Task<Ref<Sprite>> GetSprite(std::shared_ptr<const Item> item, std::shared_ptr<IAssetProvider> assetProvider,
                                     int alternativeOptions);
  static Task<Ref<Sprite>> GetMapSprite(const MapItem& map, bool isWide);
  static Task<> ApplyMapImage(MapItem map, Ref<Image> image, bool isWide);
  // Never fails: it logs what went wrong and gives null.
  static Task<Ref<Sprite>> LoadAddressedSprite(std::shared_ptr<IAssetProvider> assetProvider, std::string spriteName,
                                               CancellationToken token);

  static AmountIcon GetAmountIcon(const Item& item);
  static void ApplyAmountIcon(AmountIcon icon, Ref<Image> image);  // An icon without a look leaves the image alone.
  static void ApplyAmountIcon(const Item& item, Ref<Image> image) { ApplyAmountIcon(GetAmountIcon(item), image); }
  // Both raise an ArgumentOutOfRangeException for a currency that has none.
  static AmountIcon CurrencyIdToAmountIcon(CurrencyId currency);
  static std::string CurrencyIdToTextAtlasId(CurrencyId currency);

  static Rarity GetRarity(const Item& item);  // Kinds without a rarity are common.
  static Rarity GetRarity(const Item& item, const protomodel::config::Config& config);  // Here they have NoRarity.
  static Rarity GetSkinRarity(const Item& item);
  static protomodel::cards::Nation GetNation(const Item& item);
  static HangarModelType ResolveHangarItemType(const Item& item);
};

}  // namespace game
