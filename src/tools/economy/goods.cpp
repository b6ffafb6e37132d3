/*
 * Flattens a profile into a map from readable names to amounts, so that two states of a player can
 * be compared by subtraction. The names are keys as well as labels, so code that looks up a good
 * must build its name with the same helpers. Both GoodsOf and the difference drop zero entries,
 * which leaves just what is there or what has changed.
 */
#include "tools/economy/goods.h"

#include "platform/core/format.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/subscription/subscription.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game::economy {

using protomodel::cards::Rarity;

std::string CardsOf(Rarity rarity) {
  return rarity == Rarity::Generals ? "Generals' cards" : Format("{0} cards", ToString(rarity));
}

std::string CoatOf(std::string_view skinId) { return Format("Coat {0}", skinId); }

// Jokers count as the cards and points that they stand for.
Goods GoodsOf(const Profile& profile, const Config& config) {
  Goods goods;
  const auto& inventory = profile.inventory.OrEmpty();
  // Adding through operator[] starts a missing name at 0, so entries that share a name sum up
  // instead of replacing each other.
  for (const auto& [currency, amount] : profile.currencies)
    goods[std::string(ToString(static_cast<protomodel::common::CurrencyId>(currency)))] += amount;
  for (const auto& [id, card] : inventory.cards) goods[CardsOf(config.cards.At(id)->rarity)] += card->shards;
  for (const auto& [id, general] : inventory.generals) goods[CardsOf(Rarity::Generals)] += general->shards;
  for (const auto& [rarity, count] : inventory.jokers.OrEmpty().byRarity)
    goods[CardsOf(static_cast<Rarity>(rarity))] += count;
  for (const auto& [id, points] : inventory.masteryPointsByCard) goods[kMasteryPoints] += points->amount;
  for (const auto& [rarity, count] : inventory.masteryJokers.OrEmpty().byRarity) goods[kMasteryPoints] += count;
  for (const auto& [cardId, skins] : inventory.unitSkins)
    for (const auto& id : skins->availableSkins) ++goods[CoatOf(id)];
  const auto now = protomodel::SynchronizedNow();
  // Whole days only: 36 hours left give 1, and less than a day gives 0, which the erasure below
  // removes.
  if (profile.GetSubscriptionStatus(now, false))
    goods["Subscription days"] = (profile.subscription->endTime - now) / protomodel::kDay;
  std::erase_if(goods, [](const auto& good) { return good.second == 0; });
  return goods;
}

Goods operator-(Goods goods, const Goods& others) {
  // A good that is only in others ends up negative: nothing minus 5 stays as -5.
  for (const auto& [name, amount] : others) goods[name] -= amount;
  std::erase_if(goods, [](const auto& good) { return good.second == 0; });
  return goods;
}

}  // namespace game::economy
