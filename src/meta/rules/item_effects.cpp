/*
 * Grants items to a profile and tells whether it already has them. GrantItems parses a reward and
 * passes its items to a Delivery, which opens lists and lootboxes recursively until plain items
 * remain; AddPlainItem then changes the profile according to their kind. Nested deliveries share
 * the profile and one list of added items. Each open container leaves a mark on the stack that
 * links to the enclosing one, and this chain ends the recursion when a container holds itself.
 * Cosmetic lists consult the same ownership check as HasInProfile, in order to draw only what the
 * player lacks.
 */
#include "meta/rules/item_effects.h"

#include "framework/logging/log_manager.h"
#include "meta/items/amounts.h"
#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/customizations.h"
#include "meta/rules/general_collection.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/subscription_ops.h"
#include "meta/rules/unit_skins.h"
#include "meta/rules/weighted_draw.h"
#include "platform/core/errors.h"
#include "platform/core/text.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game {
namespace {

using protomodel::Part;
using protomodel::player::inventory::ItemConfig;
using protomodel::player::inventory::ItemListConfig;
using ListType = ItemListConfig::ItemListType;

// The amount of a lootbox is a loop count that comes from outside.
constexpr std::int64_t kMostOpenings = 1000;

const LoggerOf<Item> s_log;

// Marks a list or lootbox as open while its content is looked at. The marks of the enclosing ones form a chain.
struct Opened {
  // Neither the view nor the pointer owns anything, so a mark must not outlive the id it views or
  // the call that holds the outer mark.
  std::string_view id;
  const Opened* outer;

  bool IsInsideItself() const {
    // The search begins at the outer mark, as its own id would match at once. If A holds B and B
    // holds A, the second A finds the first one two steps up.
    for (const auto* other = outer; other; other = other->outer) {
      if (other->id != id) continue;
      s_log.Error("The list or lootbox {0} contains itself", id);
      return true;
    }
    return false;
  }
};

// Returns null when the box has nothing for the player's league.
std::shared_ptr<Item> RewardOf(const LootboxItem& box, const Profile& profile, const Config& config) {
  const auto& rewards = config.lootboxes.Get(box.Id).OrEmpty().leagueRewards;
  if (rewards.empty()) return nullptr;
  // The league is forced into the range of rewards: with 3 of them, league 5 takes index 2 and a
  // negative one takes 0. The test for no rewards has to come first, because std::clamp is
  // undefined when its upper bound is below the lower one.
  const int league = std::clamp(profile.LeagueIdx(config), 0, static_cast<int>(rewards.size()) - 1);
  return ItemParser::TryParseToken(rewards.Get(league), config);
}

bool IsUnique(const Item& item) { return item.As<IUniqueItem>() != nullptr; }

bool IsOwned(const Item& item, const Profile& profile, const Config& config, const Opened* outer) {
  const auto& looks = profile.customization.OrEmpty();
  if (item.As<MapItem>()) return IsListed(item.Id, profile.inventory.OrEmpty().maps);
  if (item.As<ProfileAvatarItem>()) return looks.avatars.OrEmpty().items.Find(item.Id) != nullptr;
  if (item.As<ProfileFrameItem>()) return looks.frames.OrEmpty().items.Find(item.Id) != nullptr;
  if (item.As<UnitSkinItem>()) return UnitSkins::HasSkinInProfile(item.Id, profile, config);
  // The kinds above have their own place in the profile. Anything else that is unique is judged by
  // its content below, and what isn't unique never counts as owned.
  if (!IsUnique(item)) return false;

  const Opened opened{item.Id, outer};
  // A container met again inside itself counts as owned, so that the answer depends on the rest of
  // the content.
  if (opened.IsInsideItself()) return true;
  // Only unique content can be missing. A unique list with a skin that the player has and an item
  // that isn't unique is therefore owned.
  const auto isNotMissing = [&](const Item& content) {
    return !IsUnique(content) || IsOwned(content, profile, config, &opened);
  };
  if (const auto* const box = item.As<LootboxItem>()) {
    const auto reward = RewardOf(*box, profile, config);
    // A box without a reward for the league isn't owned, whereas a list without entries is,
    // because all_of holds for an empty range.
    return reward && isNotMissing(*reward);
  }
  return std::ranges::all_of(config.itemsLists.Get(item.Id).OrEmpty().items, [&](const auto& entry) {
    const auto content = ItemParser::TryParseToken(entry->id, config);
    return !content || isNotMissing(*content);
  });
}

// The kinds that are no containers. Each function returns whether the item counts as granted.

bool AddCardShards(const Item& item, Profile& profile, const Config& config) {
  auto& cards = profile.inventory.Set().cards;
  // The first shards also create the card. When Create refuses the id, no card is stored and the
  // item isn't reported as added.
  if (!cards.Find(item.Id)) {
    auto card = CardCollection::Create(item.Id, config);
    if (!card) return false;
    cards.Set(item.Id, std::move(*card));
  }
  CardCollection::AddShards(*cards.At(item.Id), static_cast<int>(item.Amount));
  return true;
}

bool AddGeneralShards(const Item& item, Profile& profile, const Config& config) {
  auto& generals = profile.inventory.Set().generals;
  if (!generals.Find(item.Id)) {
    // Create has already logged an unknown id, so the failure is passed on without another
    // message.
    auto general = GeneralCollection::Create(item.Id, config);
    if (!general) return false;
    generals.Set(item.Id, std::move(*general));
  }
  GeneralCollection::AddShards(*generals.At(item.Id), static_cast<int>(item.Amount));
  return true;
}

bool AddGrowthFund(const Item& item, Profile& profile, const Config& config) {
  const auto found = LeagueOps::TryGetFundByItem(item.Id, config, profile);
  return found ? LeagueOps::ActivateGrowthFund(found->fund.get()) : LeagueOps::ActivateGrowthFund(profile);
}

// A look without a config is refused silently, one that isn't available with a warning. The result
// doesn't tell whether the look was new to the player.
template <class Kind, class Look>
bool AddAppearance(const Kind& item, const Part<Look>& look, protomodel::customization::AppearanceCollection& owned) {
  if (!look) return false;
  if (look->notAvailable) {
    LoggerOf<Kind>().Warning("Try to add not available customization to profile {0}", item.Id);
    return false;
  }
  Customizations::AddNewCustomization(item.Id, owned);
  return true;
}

bool AddSkin(const Item& item, Profile& profile, const Config& config) {
  const auto& skin = config.unitSkins.Get(item.Id);
  if (!skin) return false;
  auto& owned = profile.inventory.Set().unitSkins[skin->cardId].Set().availableSkins;
  // A skin that the player already has is refused, so it doesn't appear among the added items.
  if (!AddOnce(item.Id, owned)) return false;
  // The size is 1 only when this skin is the card's first. It is put on at once, while later skins
  // leave the player's choice alone.
  if (owned.size() == 1) UnitSkins::ApplySkin(item.Id, skin->cardId, profile, config);
  return true;
}

// These kinds can't be refused. Event passes and season points are only reported: the backend keeps them.
void AddUnconditionally(const Item& item, Profile& profile, const Config& config) {
  // A map that the player already has isn't listed twice, yet it counts as granted, because
  // AddPlainItem returns true after this call. Mastery points are kept under the card id in lower
  // case, so readers need the same spelling.
  auto& inventory = profile.inventory.Set();
  if (const auto* const currency = item.As<CurrencyItem>())
    AddWrapping(profile.currencies[currency->currencyId], item.Amount);
  else if (const auto* const joker = item.As<JokerItem>())
    AddWrapping(inventory.jokers.Set().byRarity[joker->Rarity], item.Amount);
  else if (const auto* const masteryJoker = item.As<MasteryJokerItem>())
    AddWrapping(inventory.masteryJokers.Set().byRarity[masteryJoker->Rarity], item.Amount);
  else if (const auto* const points = item.As<MasteryPointItem>())
    AddWrapping(inventory.masteryPointsByCard[ToLower(points->CardId)].Set().amount, item.Amount);
  else if (item.As<MapItem>())
    AddOnce(item.Id, inventory.maps);
  else if (item.As<PassPointsItem>())
    BattlePassOps::AddPassPoints(profile, config, static_cast<int>(item.Amount));
  else if (item.As<SubscriptionDay>())
    SubscriptionOps::AddDays(profile, item.Amount);
}

bool AddPlainItem(const Item& item, Profile& profile, const Config& config) {
  if (item.As<CardShardItem>()) return AddCardShards(item, profile, config);
  if (item.As<GeneralItem>()) return AddGeneralShards(item, profile, config);
  if (item.As<GrowthFundItem>()) return AddGrowthFund(item, profile, config);
  if (item.As<UnitSkinItem>()) return AddSkin(item, profile, config);
  if (item.As<BattlePassPremiumItem>()) return BattlePassOps::ApplyPremiumItem(profile, config);
  if (item.As<BattlePassLevelItem>())
    return BattlePassOps::ApplyLevelItem(profile, config, static_cast<int>(item.Amount));
  if (const auto* const avatar = item.As<ProfileAvatarItem>())
    return AddAppearance(*avatar, config.profileAvatars.Get(item.Id), profile.customization.Set().avatars.Set());
  if (const auto* const frame = item.As<ProfileFrameItem>())
    return AddAppearance(*frame, config.profileFrames.Get(item.Id), profile.customization.Set().frames.Set());
  AddUnconditionally(item, profile, config);
  return true;
}

// Hands an item to a player, and opens the lists and lootboxes inside it.
class Delivery {
 public:
  Delivery(Profile& profile, const Config& config, Items& addedItems, const Opened* container = nullptr)
      : _profile(profile), _config(config), _addedItems(addedItems), _container(container) {}

  void Add(std::shared_ptr<Item> item) {
    if (item->As<ListItem>() || item->As<LootboxItem>()) return Open(*item);
    // The bonus goes into a new item because the caller still shares the given one. The list of
    // added items then shows the amount with the bonus.
    if (item->As<PassPointsItem>())
      item = std::make_shared<PassPointsItem>(item->Id, BattlePassOps::WithBonus(item->Amount, _profile, _config));
    // Containers have returned above, so only plain items that were really granted are reported,
    // never the list or lootbox they came from.
    if (AddPlainItem(*item, _profile, _config)) _addedItems.push_back(std::move(item));
  }

 private:
  using Entries = std::vector<const ItemConfig*>;

  void Open(const Item& container) {
    const Opened opened{container.Id, _container};
    if (opened.IsInsideItself()) return;
    // The nested delivery differs only in its mark, through which everything added from inside can
    // see that this container is open.
    Delivery content(_profile, _config, _addedItems, &opened);
    if (const auto* const box = container.As<LootboxItem>())
      content.AddOpenings(*box);
    else
      content.AddList(_config.itemsLists.Get(container.Id).OrEmpty(), container.Amount);
  }

  void AddOpenings(const LootboxItem& box) {
    if (box.Amount > kMostOpenings) s_log.Error("Only {0} of {1} are opened", kMostOpenings, box.ToString());
    // Each opening is delivered separately: a box with an amount of 3 draws three times, while a
    // list with an amount of 3 draws once and triples the amounts. The reward is looked up anew
    // each time, so a change of league by an earlier opening counts.
    for (auto left = std::min(box.Amount, kMostOpenings); left > 0; --left)
      if (auto reward = RewardOf(box, _profile, _config)) Add(std::move(reward));
  }

  void AddList(const ItemListConfig& list, std::int64_t multiplier) {
    switch (list.type) {
      case ListType::Simple: return AddAll(list.items, multiplier);
      case ListType::Weighted: {
        Entries entries;
        // The pointers lead into the config's own entries. AddDrops can erase them from its copy
        // without changing the config.
        for (const auto& entry : list.items) entries.push_back(&*entry);
        return AddDrops(std::move(entries), list.dropCount, multiplier);
      }
      case ListType::Independent:
        // Each entry has its own draw, so none, some or all of them may be granted. One with
        // parameter 0.25 is granted when its draw is at most 0.25.
        for (const auto& entry : list.items)
          if (entry->parameter >= DrawUpTo(1)) AddEntry(*entry, multiplier);
        return;
      case ListType::Cosmetic: return AddCosmetic(list, multiplier);
    }
    // Every case above returns, so only a value outside the enum's handled types gets here.
    throw ArgumentOutOfRangeException(Format("Unknown ItemListType value: {0}", static_cast<int>(list.type)));
  }

  // Draws among what the player doesn't own yet, and compensates for the cosmetic lists that are exhausted.
  void AddCosmetic(const ItemListConfig& list, std::int64_t multiplier) {
    Entries candidates;
    // Suppose A is owned, B is missing and C is an exhausted cosmetic list. C's compensation is
    // paid at once, and the draw is then among B alone. If B were owned too, this list's own
    // compensation would be paid in full on top of C's.
    for (const auto& entry : list.items) {
      const auto item = ItemParser::TryParseToken(entry->id, _config);
      if (!item)
        s_log.Error("Failed to parse item with Id: {0} of ItemList {1}", entry->id, list.id);
      else if (!IsOwned(*item, _profile, _config, nullptr))
        candidates.push_back(&*entry);
      else if (const auto& inner = _config.itemsLists.Get(entry->id); inner && inner->type == ListType::Cosmetic)
        AddCompensation(*inner, multiplier);
    }
    if (candidates.empty())
      AddAll(list.compensationItems, multiplier);
    else
      AddDrops(std::move(candidates), list.dropCount, multiplier);
  }

  void AddCompensation(const ItemListConfig& inner, std::int64_t multiplier) {
    // The inner list is marked as open although its items aren't drawn, because its compensation
    // might name that list again.
    const Opened opened{inner.id, _container};
    if (!opened.IsInsideItself())
      Delivery(_profile, _config, _addedItems, &opened).AddAll(inner.compensationItems, multiplier);
  }

  // No entry is drawn twice.
  void AddDrops(Entries entries, int dropCount, std::int64_t multiplier) {
    // With a dropCount of 5 and 3 entries, the loop ends after the third is drawn. A draw that
    // picks nothing still uses up its turn, which keeps the loop finite.
    for (int drop = 0; drop < dropCount && !entries.empty(); ++drop) {
      const auto drawn = DrawByWeight(entries, &ItemConfig::parameter);
      if (drawn == entries.end()) continue;
      // The entry has to be added before the erase, which invalidates the iterator.
      AddEntry(**drawn, multiplier);
      entries.erase(drawn);
    }
  }

  void AddAll(const std::vector<Part<ItemConfig>>& entries, std::int64_t multiplier) {
    for (const auto& entry : entries) AddEntry(*entry, multiplier);
  }

  void AddEntry(const ItemConfig& entry, std::int64_t multiplier) {
    // The random amount is rolled once and then multiplied: a roll of 2 under a multiplier of 3
    // gives 6. If the entry is itself a list, these 6 become the multiplier for its own entries.
    const auto amount = MultiplyWrapping(ItemParser::RandomAmount(entry), multiplier);
    if (auto item = ItemParser::TryParseToken(entry.id, _config, amount)) Add(std::move(item));
  }

  Profile& _profile;
  const Config& _config;
  Items& _addedItems;
  // Null at the top level; otherwise the mark held by the Open or AddCompensation call that made
  // this delivery and outlasts it.
  const Opened* const _container;
};

}  // namespace

void AddToProfile(const std::shared_ptr<Item>& item, Profile& profile, const Config& config, Items& addedItems) {
  Delivery(profile, config, addedItems).Add(item);
}

Items GrantItems(std::string_view reward, Profile& profile, const Config& config) {
  Items addedItems;
  // The items are granted in turn, so a cosmetic list later in the reward already treats what an
  // earlier item gave as owned.
  for (const auto& item : ItemParser::Parse(reward, config)) AddToProfile(item, profile, config, addedItems);
  return addedItems;
}

bool HasInProfile(const Item& item, const Profile& profile, const Config& config) {
  return IsOwned(item, profile, config, nullptr);
}

}  // namespace game
