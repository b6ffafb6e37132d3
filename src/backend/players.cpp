#include "backend/players.h"

#include <random>
#include <utility>

#include "framework/time/time_service.h"
#include "meta/items/item_parser.h"
#include "platform/core/format.h"
#include "platform/core/guid.h"
#include "platform/core/id_hash.h"
#include "platform/core/text.h"
#include "platform/storage/files.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/custompopup/customPopup.proto.h"
#include "protomodel/dailyrewards/dailyRewards.proto.h"
#include "protomodel/events/common.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/progress/progress.proto.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"
#include "protomodel/shop/offers.proto.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/subscription/subscription.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game {
namespace {

using protomodel::cards::CardType;
using protomodel::cards::Nation;
using protomodel::customization::AppearanceCollection;
using protomodel::player::inventory::Inventory;
using protomodel::rpc::LoginResponse;

constexpr Nation kNations[] = {Nation::Germany, Nation::USSR, Nation::USA, Nation::UK, Nation::Japan};

std::minstd_rand& Chance() {
  thread_local std::minstd_rand s_chance(std::random_device{}());
  return s_chance;
}

void AddCard(const std::string& id, std::int64_t shards, const Config& config, Inventory& inventory) {
  auto& card = inventory.cards[id];
  if (!card) {
    const auto rarity = config.cards.At(id)->rarity;
    card.Set().id = id;
    card->level = config.cardsSettings->byRarity.At(rarity)->defaultLevel;
  }
  card->shards += static_cast<int>(shards);
}

void AddGeneral(const std::string& id, std::int64_t shards, Inventory& inventory) {
  auto& general = inventory.generals[id];
  if (!general) {
    general.Set().id = id;
    general->level = 1;
  }
  general->shards += static_cast<int>(shards);
}

// Every preset of a nation begins with the nation's cards and its first general.
protomodel::cards::Deck FirstDeck(Nation nation, const Config& config, const Inventory& inventory) {
  protomodel::cards::Deck deck;
  deck.nation = nation;
  for (const auto& [id, card] : inventory.cards) {
    const auto& cardConfig = *config.cards.At(id);
    if (cardConfig.nation != nation) continue;
    const bool isBuilding = cardConfig.type == CardType::Fortification || cardConfig.type == CardType::Infrastructure;
    (isBuilding ? deck.buildingIds : deck.cardIds).push_back(id);
  }
  for (const auto& [id, general] : inventory.generals)
    if (deck.generalCardId.empty() && config.generalCards.At(id)->nation == nation) deck.generalCardId = id;
  return deck;
}

void Dress(const std::vector<protomodel::String>& ids, AppearanceCollection& appearance) {
  for (const auto& id : ids) appearance.items[id].Set().receivedDate = Now();
  if (!ids.empty()) appearance.selected = ids.front();
}

protomodel::String DrawFrom(const protomodel::player::inventory::ItemListConfig& list) {
  std::vector<double> weights;
  for (const auto& item : list.items) weights.push_back(item->parameter);
  std::discrete_distribution<std::size_t> any(weights.begin(), weights.end());
  std::string items;
  for (int i = 0; i < list.dropCount; ++i) {
    const auto& item = *list.items[any(Chance())];
    const auto steps = (item.max - item.min) / std::max<std::int64_t>(item.step, 1);
    items += Format("{0}#{1},", item.id, item.min + item.step * Draw(static_cast<int>(steps) + 1));
  }
  return items;
}

void Add(const Item& item, const Config& config, Profile& profile) {
  auto& inventory = profile.inventory.Set();
  const auto amount = static_cast<int>(item.Amount);
  if (const auto* const currency = dynamic_cast<const CurrencyItem*>(&item))
    profile.currencies[currency->currencyId] += item.Amount;
  else if (dynamic_cast<const CardShardItem*>(&item))
    AddCard(item.Id, amount, config, inventory);
  else if (dynamic_cast<const GeneralItem*>(&item))
    AddGeneral(item.Id, amount, inventory);
  else if (dynamic_cast<const MapItem*>(&item))
    AddOnce(item.Id, inventory.maps);
  else if (const auto* const joker = dynamic_cast<const JokerItem*>(&item))
    inventory.jokers.Set().byRarity[joker->Rarity] += amount;
  else if (const auto* const points = dynamic_cast<const MasteryPointItem*>(&item))
    inventory.masteryPointsByCard[ToLower(points->CardId)].Set().amount += amount;
  else if (dynamic_cast<const ProfileAvatarItem*>(&item))
    profile.customization->avatars->items[item.Id].Set().isNew = true;
  else if (dynamic_cast<const ProfileFrameItem*>(&item))
    profile.customization->frames->items[item.Id].Set().isNew = true;
  else if (dynamic_cast<const UnitSkinItem*>(&item))
    AddOnce(item.Id, inventory.unitSkins[config.unitSkins.At(item.Id)->cardId].Set().availableSkins);
}

}  // namespace

std::int64_t Now() { return ToEpochMilli(DeviceClock::UtcNow()); }

int Draw(int end) { return std::uniform_int_distribution<int>(0, end - 1)(Chance()); }

Profile NewProfile(const Config& config, const std::string& id) {
  Profile profile;
  auto& info = profile.info.Set();
  info.id = id;
  info.playerTag = Format("{0:X8}", static_cast<std::uint32_t>(IdHash(id)));
  info.name = "Player" + std::string(info.playerTag).substr(0, 4);
  info.created = info.modified = info.previousSession = Now();
  info.sessionCounter = 1;
  info.freeNameChangesAmount = config.nicknameSettings->nameChangeFreeTimes;

  const auto& common = *config.common;
  auto& inventory = profile.inventory.Set();
  for (const auto& card : common.defaultCards) AddCard(card, common.defaultShardsAmount, config, inventory);
  for (const auto& general : common.defaultGenerals) AddGeneral(general, 0, inventory);
  auto& decks = inventory.deckSet.Set();
  decks.selected = common.nationsEnabled.front();
  for (const auto nation : kNations) {
    auto& presets = decks.byNation[nation].Set();
    for (int i = 0; i < config.deckSettings->MaxDeckPresets; ++i)
      presets.byIndex.Set(i, FirstDeck(nation, config, inventory));
    inventory.progress.Set().experienceByNation[nation] = 0;
    inventory.progress->levelByNation[nation] = 0;
    profile.rating[nation] = 0;
  }
  inventory.hornOfPlenty.Set().refreshed = Now();

  profile.gameInfo.Set().lastBattle.Set();
  profile.clientInfo.Set().customPopups.Set();
  profile.offersCollection.Set();
  profile.eventsCollection.Set();
  profile.leagues.Set();
  profile.tutorialInfo.Set();
  profile.subscription.Set();
  profile.dailyRewardsKeeper.Set();
  auto& lootboxes = profile.dailyLootboxes.Set();
  lootboxes.refreshed = Now();
  for (const auto& [key, item] : config.shopItems)
    if (item->type == protomodel::shop::GoodsType::Lootbox) lootboxes.items.push_back(item);
  auto& customization = profile.customization.Set();
  Dress(config.customizationSettings->defaultAvatars, customization.avatars.Set());
  Dress(config.customizationSettings->defaultFrames, customization.frames.Set());
  Grant(common.initialItems, config, profile);
  return profile;
}

protomodel::player::ProfilePreview Preview(const Profile& profile) {
  protomodel::player::ProfilePreview preview;
  preview.id = profile.Id();
  preview.name = profile.Name();
  preview.icon = profile.Icon();
  preview.frame = profile.Frame();
  preview.tag = profile.Tag();
  preview.simVersion = profile.SimVersion();
  preview.modified = profile.Modified();
  preview.rating = profile.RatingTotalCurrent();
  preview.nationRating = profile.rating.Get(profile.SelectedNation());
  preview.deck = *profile.GetCurrentDeck();
  return preview;
}

std::vector<protomodel::String> Grant(std::string_view items, const Config& config, Profile& profile) {
  std::vector<protomodel::String> gained;
  for (const auto& item : ItemParser::Parse(items, config)) {
    const auto* const lootbox = dynamic_cast<const LootboxItem*>(item.get());
    if (!lootbox && !dynamic_cast<const ListItem*>(item.get())) {
      Add(*item, config, profile);
      gained.push_back(item->ToString());
      continue;
    }
    for (auto left = item->Amount; left > 0; --left) {
      const auto content = lootbox ? config.lootboxes.At(item->Id)->leagueRewards.Get(profile.LeagueIdx(config))
                                   : DrawFrom(*config.itemsLists.At(item->Id));
      std::ranges::move(Grant(content, config, profile), std::back_inserter(gained));
    }
  }
  return gained;
}

bool Pay(protomodel::common::CurrencyId currency, std::int64_t price, Profile& profile) {
  auto& purse = profile.currencies[currency];
  if (price < 0 || purse < price) return false;
  purse -= price;
  return true;
}

Players::Players(std::filesystem::path folder) : _folder(std::move(folder)) {
  create_directories(_folder);
  for (const auto& entry : std::filesystem::directory_iterator(_folder)) {
    if (entry.path().extension() != ".json") continue;
    const auto account = protomodel::FromJson<LoginResponse>(ReadFile(entry.path()));
    _players[account.playerId] = {.id = account.playerId, .secret = account.secret, .profile = *account.profile};
  }
}

Player& Players::Create(const Config& config) {
  const auto id = NewGuid();
  auto& player = _players[id] = {.id = id, .secret = NewGuid(), .profile = NewProfile(config, id)};
  Save(player);
  return player;
}

Player* Players::Find(const std::string& id) {
  const auto found = _players.find(id);
  return found != _players.end() ? &found->second : nullptr;
}

void Players::Save(const Player& player) const {
  LoginResponse account;
  account.playerId = player.id;
  account.secret = player.secret;
  account.profile = player.profile;
  ReplaceFile(_folder / (player.id + ".json"), protomodel::ToJson(account));
}

void Players::Delete(Player& player) const {
  player.secret = NewGuid();
  DeleteFile(_folder / (player.id + ".json"));
}

}  // namespace game
