/*
 * Takes entries out of a configuration in place when their enum values have no name here, or when
 * the card or part they depend on has gone. Keep removes what a test refuses and logs it, while
 * card levels and nations are corrected in copies that then replace the originals. The order
 * matters: skins look up cards and offers look up parts, so cards and parts are trimmed first.
 */
#include "meta/config/known_entries.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "framework/logging/log_manager.h"
#include "platform/core/enum_names.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/combat_parameters.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/gacha.proto.h"
#include "protomodel/shop/offer_config.h"
#include "protomodel/shop/offers.proto.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game {
namespace {

constexpr int kHighestTier = 3;

const LoggerOf<protomodel::config::Config> s_log;

// A value without a name reads as its number.
template <class... Enums>
bool AreKnown(Enums... values) {
  // A first character that is a digit or a minus marks a bare number: 99 reads as "99" and counts
  // as unknown.
  const auto hasName = [](const std::string& text) { return text.find_first_of("-0123456789") != 0; };
  return (hasName(ToString(values)) && ...);
}

template <class Section, class Predicate>
void Keep(std::string_view kind, Section& section, Predicate isKnown) {
  // The ids are collected first, since removing entries inside the loop would change the section
  // while it is being walked.
  std::vector<std::string> unknown;
  for (const auto& [id, entry] : section)
    if (!isKnown(*entry)) unknown.emplace_back(id);
  for (const auto& id : unknown) {
    section.Remove(id);
    s_log.Warning("The {0} {1} is of a kind that this version doesn't know, and is left out", kind, id);
  }
}

// Otherwise nobody could pay for the step to the last level that a release has added, and free steps would be on offer.
void EndLaddersWithTheirPrices(protomodel::config::Config& config) {
  if (!config.cardsSettings) return;
  auto settings = *config.cardsSettings;  // The cache shares the original.
  for (auto& [rarity, ladder] : settings.byRarity) {
    int last = 0;
    // The price at a level pays for the step to the next one: prices at 1 and 2 lead to level 3,
    // so a limit of 5 becomes 3.
    for (const auto& [level, shards] : ladder->upCostByLevel) last = std::max(last, level + 1);
    // A ladder without prices is left as it is, and a limit is never raised.
    if (last == 0 || last >= ladder->maxLevel) continue;
    s_log.Error("Cards of rarity {0} rise to level {1} only: there is no price for the next one", rarity, last);
    ladder->maxLevel = last;
  }
  config.cardsSettings = std::move(settings);
}

}  // namespace

void LeaveOutUnknownEntries(protomodel::config::Config& config) {
  EndLaddersWithTheirPrices(config);
  Keep("card", config.cards, [](const auto& card) {
    return AreKnown(card.type, card.rarity, card.nation) && card.combatParameters.OrEmpty().tier <= kHighestTier;
  });
  Keep("skin", config.unitSkins,
       [&](const auto& skin) { return config.cards.Find(skin.cardId) && AreKnown(skin.rarity); });
  for (auto& [id, skin] : config.unitSkins) {
    if (AreKnown(skin->currencyId)) continue;
    auto unsold = *skin;  // Its owner goes on wearing it.
    unsold.priceAmount = 0;
    unsold.currencyId = {};
    skin = std::move(unsold);
  }
  Keep("general", config.generalCards, [](const auto& card) { return AreKnown(card.rarity, card.nation); });
  Keep("shop item", config.shopItems, [](const auto& item) { return AreKnown(item.type, item.priceCurrency); });
  Keep("part of an offer", config.subOffers,
       [](const auto& part) { return AreKnown(part.firstCurrencyId, part.secondCurrencyId); });
  // Only the first part decides: an offer whose second part has gone stays, as does one without
  // parts.
  Keep("offer", config.offers, [&](const auto& offer) {
    return offer.composition.empty() || config.subOffers.Find(offer.composition.front());
  });
  // An event without a draw or gacha entry is judged by the currency of an empty message.
  Keep("event", config.events, [&](const auto& event) {
    return AreKnown(config.eventsCollection.OrEmpty().draws.Get(event.id).OrEmpty().currencyId,
                    config.gachaEvents.Get(event.id).OrEmpty().currencyId);
  });
  if (!config.common) return;
  auto common = *config.common;  // The cache shares the original.
  std::erase_if(common.nationsEnabled, [](auto nation) { return !AreKnown(nation); });
  config.common = std::move(common);
}

}  // namespace game
