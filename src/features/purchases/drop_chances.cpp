/*
 * Flattens a lootbox into a list of items with their chances and amounts. GetChanceCollection
 * parses the reward text, takes the contents for the player's league and walks the lists in it
 * recursively, multiplying chances and amounts on the way down. What is too unlikely to show is
 * then dropped; sorting is a separate step for the caller. Configuration and profile are fetched
 * from MetaServer at each call, so the same text can give another result once the player owns more
 * or changes league.
 */
#include "features/purchases/drop_chances.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <tuple>

#include "framework/logging/log_manager.h"
#include "meta/items/item_parser.h"
#include "meta/rules/item_effects.h"
#include "meta/server/meta_server.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/player/profile.h"
#include "ui/visual/item_looks.h"

namespace game::purchases {
namespace {

using protomodel::player::inventory::ItemConfig;
using protomodel::player::inventory::ItemListConfig;
using ItemListType = ItemListConfig::ItemListType;

const LoggerOf<ChanceGetter> s_log;

// The outermost list has depth 0, so 17 nested lists pass and the next one throws. Without the
// limit a list that names itself would recurse until the stack runs out.
constexpr int kDeepestList = 16;  // a list may name itself

// Stops at the largest 64-bit value instead of overflowing, as nested lists multiply their
// amounts: 4 times 2 gives 8, but 2^62 times 2 gives the maximum.
std::int64_t Times(std::int64_t a, std::int64_t b) {
  std::int64_t product = 0;
  return __builtin_mul_overflow(a, b, &product) ? std::numeric_limits<std::int64_t>::max() : product;
}

class Collector {
 public:
  Collector(const protomodel::config::Config& config, const protomodel::player::Profile& profile,
            std::vector<ChanceItem>& output)
      : _config(config), _profile(profile), _output(output) {}

  void AddLootbox(const std::string& reward) {
    const auto parsed = ItemParser::Parse(reward, _config);
    // The pointer refers to an item that parsed owns, so parsed has to live as long as it is used.
    // Only the first item of the reward counts.
    const auto* const lootbox = parsed.empty() ? nullptr : parsed.front()->As<LootboxItem>();
    if (!lootbox) throw FormatException("The reward isn't a lootbox.");
    // Contents that aren't lists come without chance and are left out.
    for (const auto& item : ContentsOf(*lootbox))
      if (item->As<ListItem>()) AddList(item->Id, 1, 1, 1, 0);
  }

 private:
  // The factors and the chance are those of the entries above. If an outer entry has 2 to 3 pieces
  // and chance 0.5, and the inner one 10 to 20 and chance 0.2, the item is listed as "20 - 60"
  // with chance 0.1. When an entry parses into several items, each gets the entry's full chance,
  // not a share of it.
  void AddList(const std::string& id, std::int64_t minFactor, std::int64_t maxFactor, double chance, int depth) {
    if (depth > kDeepestList) throw FormatException("The list " + id + " holds itself.");
    const auto& list = *_config.itemsLists.At(id);
    for (const auto& entry : list.items) {
      const auto items = ItemParser::Parse(entry->id, _config);
      const auto min = Times(entry->min, minFactor);
      const auto max = Times(entry->max, maxFactor);
      const double entryChance = ChanceOf(*entry, list, items) * chance;
      for (const auto& item : items) {
        if (item->As<ListItem>())
          AddList(item->Id, min, max, entryChance, depth + 1);
        else
          _output.emplace_back(entryChance, min == max ? Format("{0}", max) : Format("{0} - {1}", min, max), item);
      }
    }
  }

  double ChanceOf(const ItemConfig& entry, const ItemListConfig& list, const Items& items) const {
    const auto isOwned = [&](const auto& item) {
      return dynamic_cast<const IUniqueItem*>(item.get()) && HasInProfile(*item, _profile, _config);
    };
    switch (list.type) {
      case ItemListType::Simple: return 1;
      case ItemListType::Independent: return entry.parameter;
      case ItemListType::Cosmetic:
        // An entry with a unique item that the player already owns can't come again; the others
        // are weighed as in a weighted list.
        if (std::ranges::any_of(items, isOwned)) return 0;
        [[fallthrough]];
      case ItemListType::Weighted: {
        double sum = 0;
        // The sum covers the whole list: with parameters 1, 1 and 2 the last entry gets 2 / 4 =
        // 0.5. A sum of zero gives 0 instead of a division by zero.
        for (const auto& other : list.items) sum += other->parameter;
        return sum > 0 ? entry.parameter / sum : 0;
      }
    }
    throw FormatException(Format("unknowing item list type: {0}", list.type));
  }

  const protomodel::config::Config& _config;
  const protomodel::player::Profile& _profile;
  std::vector<ChanceItem>& _output;
};

protomodel::cards::Nation NationOf(const Item& item) {
  // A skin takes its nation from the card it belongs to, so it is looked up through two tables.
  if (!item.As<UnitSkinItem>()) return VisualConfigUtils::GetNation(item);
  const auto config = MetaServer::Config();
  return config->cards.Get(config->unitSkins.Get(item.Id).OrEmpty().cardId).OrEmpty().nation;
}

}  // namespace

std::vector<ChanceItem> ChanceGetter::GetChanceCollection(const std::string& rewardString) {
  std::vector<ChanceItem> items;
  try {
    // The collector keeps only references and is used up within this statement. It writes straight
    // into items, so what it found before an exception is kept.
    Collector(*MetaServer::Config(), *MetaServer::Profile(), items).AddLootbox(rewardString);
  } catch (...) {
    s_log.Error(std::current_exception(), "[ChanceGetter] Something went wrong while parsing {0}", rewardString);
  }
  // Compares the rounded value: a chance of 0.00004 is 0.004 percent, rounds to 0 and goes, while
  // 0.00006 shows as 0.01 and stays.
  std::erase_if(items, [](const ChanceItem& item) { return ChanceInPercent(item) == 0; });
  return items;
}

Items ContentsOf(const LootboxItem& lootbox) {
  const auto config = MetaServer::Config();
  const auto& rewards = config->lootboxes.At(lootbox.Id)->leagueRewards;
  // Keeps the upper bound at 0 or more, as std::clamp needs it not to be below the lower one. With
  // three rewards, league 5 takes the last, index 2.
  const int last = std::max(static_cast<int>(rewards.size()) - 1, 0);
  return ItemParser::Parse(rewards.At(std::clamp(MetaServer::Profile()->LeagueIdx(*config), 0, last)), *config);
}

// Halves go to the even neighbour.
double ChanceInPercent(const ChanceItem& item) { return std::nearbyint(item.chance * 100 * 100) / 100; }

void SortForDisplay(std::vector<ChanceItem>& items, protomodel::cards::Nation selectedNation) {
  const auto rank = [&](const ChanceItem& entry) {
    const auto& item = *entry.item;
    return std::tuple(NationOf(item) == selectedNation,
                      item.As<UnitSkinItem>() ? VisualConfigUtils::GetSkinRarity(item) : protomodel::cards::Rarity{},
                      VisualConfigUtils::GetRarity(item), ChanceInPercent(entry));
  };
  std::vector<std::pair<decltype(rank(items.front())), std::size_t>> order;
  // The place counts down, so with three items it is 3, 2, 1. Sorted by greater, equal ranks thus
  // keep their order although the sort isn't stable, and size minus place gives back the index.
  for (std::size_t i = 0; i < items.size(); ++i) order.emplace_back(rank(items[i]), items.size() - i);
  std::ranges::sort(order, std::greater());  // equal ones stay in their order
  std::vector<ChanceItem> sorted;
  for (const auto& [ignored, place] : order) sorted.push_back(std::move(items[items.size() - place]));
  items = std::move(sorted);
}

}  // namespace game::purchases
