/*
 * Finds the rarity or nation of an item by testing its kind and then looking up its id in the
 * matching section of the configuration. Jokers are answered without the configuration.
 */
#include "meta/server/item_traits.h"

#include "meta/server/meta_server.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/nation_name.h"
#include "protomodel/config/config.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game {
namespace {

std::optional<std::string> RarityOf(const auto& entry) {
  // An id without an entry gives no answer instead of a default rarity.
  return entry ? std::optional(ToString(entry->rarity)) : std::nullopt;
}

std::optional<std::string> NationOf(const auto& entry) {
  return entry ? std::optional(protomodel::cards::NationName(entry->nation)) : std::nullopt;
}

}  // namespace

std::optional<std::string> GetItemRarity(const Item* item) {
  if (!item) return std::nullopt;
  // The branches that read the configuration need it to be there, as it is once Connect has
  // succeeded.
  if (item->As<UnitSkinItem>()) return RarityOf(MetaServer::Config()->unitSkins.Get(item->Id));
  if (item->As<CardShardItem>()) return RarityOf(MetaServer::Config()->cards.Get(item->Id));
  if (item->As<GeneralItem>()) return RarityOf(MetaServer::Config()->generalCards.Get(item->Id));
  // A joker carries its rarity itself.
  if (const auto* const joker = item->As<JokerItem>()) return ToString(joker->Rarity);
  if (const auto* const joker = item->As<MasteryJokerItem>()) return ToString(joker->Rarity);
  return std::nullopt;
}

std::optional<std::string> GetItemNation(const Item* item) {
  if (!item) return std::nullopt;
  if (item->As<CardShardItem>()) return NationOf(MetaServer::Config()->cards.Get(item->Id));
  if (item->As<GeneralItem>()) return NationOf(MetaServer::Config()->generalCards.Get(item->Id));
  // Jokers belong to no nation and get a fixed word in its place, so callers must expect names
  // that aren't nations.
  if (item->As<JokerItem>()) return "joker";
  if (item->As<MasteryJokerItem>()) return "masteryJoker";
  return std::nullopt;
}

}  // namespace game
