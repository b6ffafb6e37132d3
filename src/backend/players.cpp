#include "backend/players.h"

#include <algorithm>
#include <utility>

#include "framework/time/time_service.h"
#include "framework/utils/display_text.h"
#include "meta/items/item_parser.h"
#include "platform/core/guid.h"
#include "platform/storage/files.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/progress/progress.proto.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using protomodel::cards::CardType;
using protomodel::cards::Nation;
using protomodel::customization::AppearanceCollection;
using protomodel::player::inventory::Inventory;
using protomodel::rpc::LoginResponse;

constexpr Nation kNations[] = {Nation::Germany, Nation::USSR, Nation::USA, Nation::UK, Nation::Japan};

std::int64_t Now() { return ToEpochMilli(DeviceClock::UtcNow()); }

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

void Dress(const std::vector<std::string>& ids, AppearanceCollection& appearance) {
  for (const auto& id : ids) appearance.items[id].Set().receivedDate = Now();
  if (!ids.empty()) appearance.selected = ids.front();
}

}  // namespace

Profile NewProfile(const Config& config, const std::string& id) {
  Profile profile;
  auto& info = profile.info.Set();
  info.id = id;
  info.name = GetRandomPlayerName("");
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
  profile.clientInfo.Set();
  auto& customization = profile.customization.Set();
  Dress(config.customizationSettings->defaultAvatars, customization.avatars.Set());
  Dress(config.customizationSettings->defaultFrames, customization.frames.Set());
  Grant(common.initialItems, config, profile);
  return profile;
}

void Grant(std::string_view items, const Config& config, Profile& profile) {
  auto& inventory = profile.inventory.Set();
  for (const auto& item : ItemParser::Parse(items, config)) {
    if (const auto* const currency = dynamic_cast<const CurrencyItem*>(item.get()))
      profile.currencies[currency->currencyId] += item->Amount;
    else if (dynamic_cast<const CardShardItem*>(item.get()))
      AddCard(item->Id, item->Amount, config, inventory);
    else if (dynamic_cast<const GeneralItem*>(item.get()))
      AddGeneral(item->Id, item->Amount, inventory);
    else if (dynamic_cast<const MapItem*>(item.get()) && std::ranges::count(inventory.maps, item->Id) == 0)
      inventory.maps.push_back(item->Id);
  }
}

Players::Players(std::filesystem::path folder) : _folder(std::move(folder)) {
  create_directories(_folder);
  for (const auto& entry : std::filesystem::directory_iterator(_folder)) {
    if (entry.path().extension() != ".json") continue;
    const auto account = protomodel::FromJson<LoginResponse>(ReadFile(entry.path()));
    _players[account.playerId] = {account.playerId, account.secret, *account.profile};
  }
}

Player& Players::Create(const Config& config) {
  const auto id = NewGuid();
  auto& player = _players[id] = {id, NewGuid(), NewProfile(config, id)};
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

}  // namespace game
