/*
 * Turns texts such as "coins#5,joker_rare#3" into items, and items of equal id into one. All
 * knowledge of ids sits in the ordered table kKinds, whose rows hold a test for an id, a builder
 * and a lister of ids. Both Parse overloads cut their text at commas and pass each token to
 * TryParseToken, which splits id from amount and ends in CreateItem, where the first row that
 * accepts the id builds the item. MergeItems goes back through CreateItem with the sums, and
 * GetAllPossibleRewardsInGame runs the listers. What an id means therefore depends on the
 * configuration handed to the call.
 */
#include "meta/items/item_parser.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "meta/items/amounts.h"
#include "platform/core/enum_names.h"
#include "platform/core/random.h"
#include "platform/core/text.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/player/inventory/items.proto.h"

namespace game {
namespace {

using protomodel::cards::CardType;
using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;
using protomodel::config::Config;

using Ids = std::vector<std::string>;

// How the items of one class are told by their ids. `ids` adds all that there may be.
struct ItemKind {
  // Has to accept an id before create gets it, as some builders dereference what this test has
  // looked up.
  bool (*has)(std::string_view id, const Config& config);
  // Gets the id as the token spells it. The item may keep another spelling: "tiger" becomes
  // "Tiger".
  std::shared_ptr<Item> (*create)(std::string id, std::int64_t amount, const Config& config);
  // May list less than has accepts: a fortification's card is parsed as shards but isn't listed.
  void (*ids)(const Config& config, Ids& all);
};

// Serves the classes that are made of id and amount alone. The unused configuration makes the
// signature fit ItemKind::create.
template <class T>
std::shared_ptr<Item> Create(std::string id, std::int64_t amount, const Config&) {
  // The constructor has the last word on the id: PassPointsItem drops what it gets and writes
  // "PassPoints", while BattlePassLevelItem keeps it.
  return std::make_shared<T>(std::move(id), amount);
}

// The key as the map writes it; null when there is no such key.
template <class Map>
const std::string* FindKey(const Map& map, std::string_view key) {
  // Walks the whole map, because the letter case is ignored in the comparison.
  const auto found = std::ranges::find_if(map, [&](const auto& entry) { return EqualIgnoringCase(entry.first, key); });
  // Points into the map itself, so the result is good only as long as the configuration lives and
  // its map isn't changed.
  return found == map.end() ? nullptr : &found->first;
}

// A card's or general's shards, under the id by which players own it.
template <class T, auto Section>
std::shared_ptr<Item> CreateShards(std::string id, std::int64_t amount, const Config& config) {
  // Dereferences without a test, which holds because CreateItem calls this only after the row's
  // has found the same key.
  return std::make_shared<T>(*FindKey(config.*Section, id), amount);
}

// A text shorter than the prefix is no error: substr stops at the text's end, and the shorter
// piece differs from the prefix.
bool StartsWith(std::string_view text, std::string_view prefix) {
  return EqualIgnoringCase(text.substr(0, prefix.size()), prefix);
}

template <class E>
bool IsName(std::string_view name) {
  return ParseEnum<E>(name, true).has_value();
}

// Lists names in lower case. Reading them back works since IsName accepts other letter cases too.
void AddNames(std::string_view prefix, std::span<const Enumerator> names, Ids& all) {
  for (const auto& [value, name] : names) all.push_back(std::string(prefix) + ToLower(name));
}
void AddRarities(std::string_view prefix, Ids& all) {
  AddNames(prefix, protomodel::cards::EnumeratorsOf(Rarity()).subspan(1), all);  // all but NoRarity
}
// Takes the id from the card, while the row's test compares map keys, so the two must agree for a
// listed id to be parsed.
void AddUnits(std::string_view prefix, const Config& config, Ids& all) {
  for (const auto& [key, card] : config.cards)
    if (card->type != CardType::Fortification && card->type != CardType::Infrastructure)
      all.push_back(std::string(prefix) + card->id);
}

// One fixed id, in any letter case.
template <class T, const std::string_view& Id>
constexpr ItemKind Named() {
  // Id is a reference to a static member, so the lambdas can use it without a capture and still
  // turn into plain function pointers.
  return {[](std::string_view id, const Config&) { return EqualIgnoringCase(id, Id); }, Create<T>,
          [](const Config&, Ids& all) { all.emplace_back(Id); }};
}

// The keys of a section.
template <class T, auto Section>
constexpr ItemKind Listed() {
  // Serves sections whose key is the whole id. The item keeps the id as the token spells it.
  return {[](std::string_view id, const Config& config) { return (config.*Section).Find(id) != nullptr; }, Create<T>,
          [](const Config& config, Ids& all) {
            for (const auto& [key, entry] : config.*Section) all.push_back(key);
          }};
}

// An id belongs to the first kind that knows it.
constexpr ItemKind kKinds[] = {
    Named<BattlePassLevelItem, BattlePassLevelItem::PassLevelId>(),
    Named<BattlePassPremiumItem, BattlePassPremiumItem::PassPremiumId>(),
    {[](std::string_view id, const Config& config) { return FindKey(config.cards, id) != nullptr; },
     CreateShards<CardShardItem, &Config::cards>, [](const Config& config, Ids& all) { AddUnits("", config, all); }},
    {[](std::string_view id, const Config&) { return IsName<CurrencyId>(id); }, Create<CurrencyItem>,
     [](const Config&, Ids& all) { AddNames("", protomodel::common::EnumeratorsOf(CurrencyId()), all); }},
    {[](std::string_view id, const Config&) { return StartsWith(id, EventPassItem::Prefix); }, Create<EventPassItem>,
     [](const Config& config, Ids& all) {
       // Stricter than the test, which accepts whatever follows the prefix: an event is listed
       // when its sprint sells a product and the event itself is configured.
       for (const auto& [key, sprint] : config.sprintEvents)
         if (!IsBlank(sprint->productId) && config.events.Find(key))
           all.push_back(std::string(EventPassItem::Prefix) + key);
     }},
    {[](std::string_view id, const Config& config) { return FindKey(config.generalCards, id) != nullptr; },
     CreateShards<GeneralItem, &Config::generalCards>, Listed<GeneralItem, &Config::generalCards>().ids},
    {[](std::string_view id, const Config& config) {
       // Accepts the bare id or the prefix with a configured fund behind it: "growthfund" and
       // "growthfund_usa" pass, "growthfund_x" doesn't.
       return EqualIgnoringCase(id, GrowthFundItem::GrowthFundId) ||
              (StartsWith(id, GrowthFundItem::GrowthFundPrefix) &&
               FindKey(config.growthFunds, id.substr(GrowthFundItem::GrowthFundPrefix.size())));
     },
     [](std::string id, std::int64_t amount, const Config&) -> std::shared_ptr<Item> {
       // Has to be read before the next line moves the id away.
       const bool isGlobal = EqualIgnoringCase(id, GrowthFundItem::GrowthFundId);
       return std::make_shared<GrowthFundItem>(std::move(id), amount, isGlobal);
     },
     [](const Config& config, Ids& all) {
       all.emplace_back(GrowthFundItem::GrowthFundId);
       for (const auto& [key, fund] : config.growthFunds)
         all.push_back(std::string(GrowthFundItem::GrowthFundPrefix) + key);
     }},
    {[](std::string_view id, const Config&) {
       // The prefix must be in lower case, though the rarity may be in any. "joker_mastery_epic"
       // fails here, as "mastery_epic" is no rarity, and so reaches the mastery joker's row below.
       return id.starts_with(JokerItem::Prefix) && IsName<Rarity>(id.substr(JokerItem::Prefix.size()));
     },
     Create<JokerItem>, [](const Config&, Ids& all) { AddRarities(JokerItem::Prefix, all); }},
    Listed<ListItem, &Config::itemsLists>(),
    Listed<LootboxItem, &Config::lootboxes>(),
    {Listed<MapItem, &Config::maps>().has, Create<MapItem>, [](const Config&, Ids&) {}},
    {[](std::string_view id, const Config&) {
       return id.starts_with(MasteryJokerItem::Prefix) && IsName<Rarity>(id.substr(MasteryJokerItem::Prefix.size()));
     },
     Create<MasteryJokerItem>, [](const Config&, Ids& all) { AddRarities(MasteryJokerItem::Prefix, all); }},
    {[](std::string_view id, const Config& config) {
       return StartsWith(id, MasteryPointItem::Prefix) &&
              FindKey(config.cards, id.substr(MasteryPointItem::Prefix.size()));
     },
     [](std::string id, std::int64_t amount, const Config& config) -> std::shared_ptr<Item> {
       // Looked up before the id is moved. The pointer leads into the configuration, not into the
       // id, and so outlives the move.
       const auto* const cardId = FindKey(config.cards, std::string_view(id).substr(MasteryPointItem::Prefix.size()));
       return std::make_shared<MasteryPointItem>(std::move(id), amount, *cardId);
     },
     [](const Config& config, Ids& all) { AddUnits(MasteryPointItem::Prefix, config, all); }},
    Named<PassPointsItem, PassPointsItem::PassPointsId>(),
    Listed<ProfileAvatarItem, &Config::profileAvatars>(),
    Listed<ProfileFrameItem, &Config::profileFrames>(),
    Named<SeasonPointItem, SeasonPointItem::SeasonPointsId>(),
    Named<SubscriptionDay, SubscriptionDay::SubscriptionDayId>(),
    Listed<UnitSkinItem, &Config::unitSkins>(),
};

// 0 for what is no whole number.
std::int64_t ParseAmount(std::string_view text) {
  text = Trimmed(text);
  // from_chars takes no plus sign, so one is removed. "+-5" keeps its plus and gives 0 instead of
  // -5.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  std::int64_t amount = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), amount);
  // The number must fill the whole text: "1.5" stops at the point and gives 0, as do an empty text
  // and a number too large for 64 bits.
  return error == std::errc() && end == text.data() + text.size() ? amount : 0;
}

void Append(std::string_view value, const Config& config, Items& items) {
  while (!value.empty()) {
    // TakePart cuts the part off the front of value, which is what ends the loop.
    const auto token = Trimmed(TakePart(value, ','));
    if (token.empty()) continue;
    if (auto item = ItemParser::TryParseToken(token, config)) items.push_back(std::move(item));
  }
}

}  // namespace

Items ItemParser::Parse(std::string_view value, const Config& config) {
  Items items;
  Append(value, config, items);
  return items;
}

Items ItemParser::Parse(const std::vector<protomodel::String>& values, const Config& config) {
  Items items;
  // Reckons with one item for each string. A string with several behind commas merely makes the
  // vector grow.
  items.reserve(values.size());
  for (const auto& value : values) Append(value, config, items);
  return items;
}

std::shared_ptr<Item> ItemParser::TryParseToken(std::string_view token, const Config& config,
                                                std::int64_t amountMultiplier) {
  // The id isn't trimmed here: "coins #5" has the id "coins " and gives no item.
  const auto idEnd = token.find('#');
  // Stays 1 without a "#". With one, the text behind it decides, so "coins#" gives 0.
  std::int64_t amount = 1;
  if (idEnd != std::string_view::npos) {
    const auto behind = token.substr(idEnd + 1);
    // Reads up to a second "#" and ignores the rest: "coins#5#9" is 5 coins.
    amount = ParseAmount(behind.substr(0, behind.find('#')));
  }
  return CreateItem(std::string(token.substr(0, idEnd)), MultiplyWrapping(amount, amountMultiplier), config);
}

std::shared_ptr<Item> ItemParser::CreateItem(const std::string& id, std::int64_t amount, const Config& config) {
  // The order of the rows settles ids that several kinds know: a key of both itemsLists and
  // lootboxes becomes a ListItem.
  const auto* const kind = std::ranges::find_if(kKinds, [&](const ItemKind& kind) { return kind.has(id, config); });
  return kind == std::end(kKinds) ? nullptr : kind->create(id, amount, config);
}

Items ItemParser::MergeItems(const Items& items, const Config& config) {
  protomodel::Map<std::string, std::int64_t> amounts;
  // Sums under the exact spelling of the item's id, so "coins" and "Coins" stay apart. Items must
  // not be null.
  for (const auto& item : items) AddWrapping(amounts[item->Id], item->Amount);
  Items merged;
  // The kind is found anew from the id, not taken from the merged items. An id that this
  // configuration doesn't know is dropped.
  for (const auto& [id, amount] : amounts)
    if (auto item = CreateItem(id, amount, config)) merged.push_back(std::move(item));
  return merged;
}

std::vector<std::string> ItemParser::GetAllPossibleRewardsInGame(const Config& config) {
  Ids all;
  // An id that two kinds list comes twice.
  for (const auto& kind : kKinds) kind.ids(config, all);
  return all;
}

std::int64_t ItemParser::RandomAmount(const protomodel::player::inventory::ItemConfig& itemConfig) {
  // A step of 0 means a fixed amount, and would otherwise be a divisor below.
  if (itemConfig.step == 0) return itemConfig.min;
  const auto lowest = static_cast<float>(itemConfig.min);
  const auto drawn = Random::Between(lowest, static_cast<float>(itemConfig.max));
  // Rounds to the nearest step. With min 0, max 100 and step 25, a draw of 60 gives 2.4, so 2
  // steps and 50. The two end amounts get about half the share of those between.
  const auto steps = std::lrint((drawn - lowest) / static_cast<float>(itemConfig.step));
  return itemConfig.min + itemConfig.step * steps;
}

}  // namespace game
