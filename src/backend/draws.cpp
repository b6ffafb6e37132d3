/*
 * Decides by chance and by counters what one opening of a draw or gacha brings, and grants it. For
 * a draw, FeatureItems has to run first: it gives the event its featured items and counters from
 * the record that draws of one type share. OpenDraw then raises the counters, lets DrawReward
 * choose, and writes the outcome back to that record, so that the next draw of the type goes on
 * from there. OpenGacha needs just one counter, in the event itself.
 */
#include "backend/draws.h"

#include <algorithm>

#include "meta/items/item_parser.h"
#include "meta/rules/lists.h"
#include "platform/core/format.h"
#include "platform/core/random.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/gacha.proto.h"

namespace game {
namespace {

using protomodel::cards::Rarity;
using protomodel::events::DrawConfig;
using protomodel::events::DrawPersistentInfo;
using protomodel::events::InGameEvent;
using AmountsByLeague = decltype(DrawConfig::rareRewardAmounts);

bool Happens(double chance) { return Random::Between(0.0f, 1.0f) < static_cast<float>(chance); }

// Mastery points count as the card they belong to. A token that can't be parsed counts as Common.
Rarity RarityOf(std::string_view token, const Config& config) {
  const auto item = ItemParser::TryParseToken(token, config);
  if (!item) return Rarity::Common;
  if (const auto* const joker = item->As<JokerItem>()) return joker->Rarity;
  if (const auto* const points = item->As<MasteryPointItem>()) return config.cards.Get(points->CardId).OrEmpty().rarity;
  if (item->As<GeneralItem>()) return config.generalCards.Get(item->Id).OrEmpty().rarity;
  return config.cards.Get(item->Id).OrEmpty().rarity;
}

ItemTokens TokensOf(std::string_view items, const Config& config) {
  ItemTokens tokens;
  for (const auto& item : ItemParser::Parse(items, config)) tokens.emplace_back(item->ToString());
  return tokens;
}

// Goes by the order of the pool, without chance: with two rares and one epic wanted, it takes the
// first two rares and the first epic. A count goes down only when an item of its rarity comes by.
ItemTokens ChooseFeatured(const DrawConfig& draw, const Config& config) {
  ItemTokens chosen;
  int rares = draw.featuredRareRewardsPredefined;
  int epics = draw.featuredEpicRewardsPredefined;
  for (const auto& token : TokensOf(draw.featuredRewardsPool, config)) {
    const auto rarity = RarityOf(token, config);
    if ((rarity == Rarity::Rare && rares-- > 0) || (rarity == Rarity::Epic && epics-- > 0)) chosen.push_back(token);
  }
  return chosen;
}

// The item in the amount of the player's league, where the draw says one.
std::string WithAmount(std::string_view token, const AmountsByLeague& amounts, int more, const Config& config,
                       const Profile& profile) {
  const auto& amount = amounts.Get(profile.LeagueIdx(config));
  const auto item = ItemParser::TryParseToken(token, config);
  // Without an amount for the league, the token keeps the one it was written with.
  if (!amount || !item) return std::string(token);
  // A minimum below 1 counts as 1, and a maximum below the minimum as the minimum. Limits of 5 and
  // 10 with more at 2 give 2 plus Between(5, 11).
  const int least = std::max(amount->minAmount, 1);
  return Format("{0}#{1}", item->Id, more + Random::Between(least, std::max(amount->maxAmount, least) + 1));
}

// The last entry reached wins, which relies on the entries running upwards. With 0.02 from 10 and
// 0.05 from 20, opening 15 has 0.02, and opening 9 has the draw's own chance.
double MainChance(const DrawConfig& draw, int opening, const Config& config) {
  double chance = draw.mainDropChance;
  for (const auto& [from, stated] : config.eventsCollection.OrEmpty().dropChances.Get(draw.chanceId).OrEmpty().chances)
    if (opening >= from) chance = stated;
  return chance;
}

std::string DrawReward(const DrawConfig& draw, InGameEvent& event, const Config& config, const Profile& profile) {
  // drawCount already includes this opening, so with guarantAttempts at 80 the 80th since the last
  // main reward is certain. At 0 there is no guarantee, only chance.
  if ((draw.guarantAttempts > 0 && event.drawCount >= draw.guarantAttempts) ||
      Happens(MainChance(draw, event.drawCount, config))) {
    event.drawCount = 0;
    // Read before it grows: from 0 and with an increment of 5, the first main reward gets nothing
    // extra and the second gets 5.
    const auto more = event.mainIncrement;
    event.mainIncrement += draw.mainRewardIncrement;
    return WithAmount(draw.guarantReward, draw.mainRewardAmounts, more, config, profile);
  }
  const auto featured = [&](std::string_view token) {
    const bool isEpic = RarityOf(token, config) == Rarity::Epic;
    return WithAmount(token, isEpic ? draw.epicRewardAmounts : draw.rareRewardAmounts, 0, config, profile);
  };
  // In a draw, progress goes back to 0 only here. A main reward, or a featured item won by chance,
  // leaves it as it is.
  if (!event.selectedFeaturedItem.empty() && draw.featuredAttempts > 0 && event.progress >= draw.featuredAttempts) {
    event.progress = 0;
    return featured(event.selectedFeaturedItem);
  }
  auto items = draw.fakeFeaturedRewards.empty() ? event.generatedFeaturedItems
                                                : TokensOf(draw.fakeFeaturedRewards, config);  // what is shown
  if (!event.selectedFeaturedItem.empty()) items.push_back(event.selectedFeaturedItem);
  // Each has the chance that its card shows.
  double drawn = Random::Between(0.0f, 1.0f);
  // One number serves all items, and each takes its share off it. With 0.12 drawn, a rare at 0.1
  // leaves 0.02, then an epic at 0.05 brings it below zero and is won. Other rarities take nothing
  // off and so can't win; what no item claims becomes the standard reward.
  for (const auto& token : items) {
    const auto rarity = RarityOf(token, config);
    drawn -= rarity == Rarity::Epic ? draw.epicDropChance : rarity == Rarity::Rare ? draw.rareDropChance : 0;
    if (drawn < 0) return featured(token);
  }
  return draw.standardReward;
}

// The shared record of a draw's type.
void Copy(const auto& from, auto& to) {
  // progress isn't among these, so the count towards the selected item stays with its own event.
  to.generatedFeaturedItems = from.generatedFeaturedItems;
  to.selectedFeaturedItem = from.selectedFeaturedItem;
  to.drawCount = from.drawCount;
  to.mainIncrement = from.mainIncrement;
}

// Whoever has chosen a unit that is configured no longer would pay for openings that bring nothing.
void ForgetGone(const Config& config, auto& draw) {
  const auto isGone = [&](std::string_view token) { return !ItemParser::TryParseToken(token, config); };
  std::erase_if(draw.generatedFeaturedItems, isGone);
  if (isGone(draw.selectedFeaturedItem)) draw.selectedFeaturedItem = "";
}

}  // namespace

void FeatureItems(const Config& config, Profile& profile) {
  auto& events = profile.eventsCollection.Set();
  for (auto& event : events.activeEvents) {
    const auto& draw = config.eventsCollection.OrEmpty().draws.Get(event->id);
    if (!draw) continue;
    // An empty slot means that the player has no record for this type yet. Only then are items
    // chosen from the pool.
    auto& info = events.drawInfos[draw->type];
    if (!info) {
      info.Set().type = draw->type;
      info->generatedFeaturedItems = ChooseFeatured(*draw, config);
      info->refreshedTime = event->startTime;
    }
    // Setting refreshedTime keeps this to once per event, so later calls don't overwrite what the
    // event has counted since.
    if (event->refreshedTime == 0) {  // has just begun
      Copy(*info, *event);
      event->refreshedTime = event->startTime;
    }
    // Both need it, because the event holds a copy, and the next draw would take the missing item
    // over from the record.
    ForgetGone(config, *event);
    ForgetGone(config, *info);
  }
}

ItemTokens SelectableItems(const DrawConfig& draw, const InGameEvent& event, const Config& config) {
  ItemTokens tokens;
  for (const auto& token : TokensOf(draw.featuredRewardsPool, config))
    if (!IsListed(token, event.generatedFeaturedItems)) tokens.push_back(token);
  return tokens;
}

ItemTokens OpenDraw(const DrawConfig& draw, InGameEvent& event, const Config& config, Profile& profile) {
  // Raised before the draw, because DrawReward's guarantees count the present opening.
  ++event.drawCount;
  ++event.progress;
  const auto reward = DrawReward(draw, event, config, profile);
  Copy(event, profile.eventsCollection->drawInfos[draw.type].Set());
  return Grant(reward, config, profile);
}

ItemTokens OpenGacha(const protomodel::events::GachaConfig& gacha, InGameEvent& event, const Config& config,
                     Profile& profile) {
  const bool isGuaranteed = ++event.progress >= gacha.guarantAttempts;
  auto gained = Grant(isGuaranteed ? gacha.guarantReward : gacha.standardReward, config, profile);
  const bool isSpecial = std::ranges::any_of(gained, [&](std::string_view token) {
    // Ids are compared without the amount behind '#', so a gained "card#5" matches "card#1" in the
    // reset list.
    const auto id = token.substr(0, token.find('#'));
    return std::ranges::any_of(gacha.guarantResetList,
                               [&](std::string_view special) { return special.substr(0, special.find('#')) == id; });
  });
  // A special item that comes early by chance starts the count again, just as the guaranteed one
  // does.
  if (isGuaranteed || isSpecial) event.progress = 0;
  return gained;
}

}  // namespace game
