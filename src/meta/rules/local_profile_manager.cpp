/*
 * Builds the profile of a new player from the config, without reading any stored state. It first
 * creates the empty records that later steps dereference, then adds default cards, the decks made
 * from them, and appearances. The initial items come last, because they are applied to the profile
 * like any other reward. The steps therefore can't be reordered freely.
 */
#include "meta/rules/local_profile_manager.h"

#include "framework/utils/display_text.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/customizations.h"
#include "meta/rules/deck_collection.h"
#include "meta/rules/general_collection.h"
#include "meta/rules/item_effects.h"
#include "platform/core/guid.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/availability.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"

namespace game {
namespace {

using protomodel::cards::Nation;
using protomodel::common::CurrencyId;
using protomodel::player::inventory::Inventory;

// Each of these gets a rating, progress and a set of decks. NoNation is absent, and
// AddEmptyRecords gives it a rating alone.
constexpr Nation kNations[] = {Nation::Germany, Nation::USSR, Nation::USA, Nation::UK, Nation::Japan};

// Set creates a record and the arrow then reaches into it, so within each group the line with Set
// has to come first. CreateProfile relies on the inventory made here.
void AddEmptyRecords(Profile& profile) {
  profile.gameInfo.Set().battleStatistics.Set();
  profile.gameInfo->lastBattle.Set();
  profile.clientInfo.Set().settings.Set();
  profile.clientInfo->customPopups.Set();
  profile.clientInfo->pollsCollection.Set();
  profile.tutorialInfo.Set();
  profile.marathon.Set();
  profile.offersCollection.Set();
  profile.subscription.Set();
  profile.dailyRewardsKeeper.Set();
  profile.battlePass.Set().level = 1;
  profile.leagues.Set().growthFund.Set();
  profile.currencies[CurrencyId::Coins] = 0;
  profile.currencies[CurrencyId::Tokens] = 0;
  profile.rating[Nation::NoNation] = 0;
  auto& progress = profile.inventory.Set().progress.Set();
  for (const auto nation : kNations) {
    profile.rating[nation] = 0;
    progress.experienceByNation[nation] = 0;
    progress.levelByNation[nation] = 0;
  }
}

// Ids for which no card or general can be created are skipped, so a bad default leaves a smaller
// collection rather than an empty entry.
void AddDefaultCards(Inventory& inventory, const Config& config) {
  const auto& common = config.common.OrEmpty();
  for (const auto& id : common.defaultCards) {
    auto card = CardCollection::Create(id, config);
    if (!card) continue;
    // Shards are added before the card is moved into the inventory, since the local card must not
    // be used after that.
    CardCollection::AddShards(*card, common.defaultShardsAmount);
    inventory.cards.Set(id, std::move(*card));
  }
  for (const auto& id : common.defaultGenerals)
    if (auto general = GeneralCollection::Create(id, config)) inventory.generals.Set(id, std::move(*general));
}

// Needs the default cards in the inventory already, as decks are filled only from there. A nation
// without available cards still gets its presets.
void AddDecks(Inventory& inventory, const Config& config) {
  auto& decks = inventory.deckSet.Set();
  decks.selected = Nation::USA;
  for (const auto nation : kNations) {
    auto deck = DeckCollection::Create(nation);
    // Each owned id is looked up in the config and the result is dereferenced, so the inventory
    // must hold only configured cards at this point.
    for (const auto& [id, owned] : inventory.cards)
      if (const auto& card = *config.cards.At(id); card.nation == nation && protomodel::config::IsAvailable(card))
        DeckCollection::AddCard(id, deck, config);
    // Every preset starts as a copy of the same deck and can be changed on its own later. With a
    // maximum of 0 the nation keeps an empty set of presets.
    auto& presets = decks.byNation[nation].Set();
    for (int index = 0; index < config.deckSettings.OrEmpty().MaxDeckPresets; ++index) presets.byIndex.Set(index, deck);
  }
}

void AddAppearances(const std::vector<protomodel::String>& ids, Customizations::AppearanceCollection& appearances) {
  for (const auto& id : ids) Customizations::AddNewCustomization(id, appearances);
  // Chosen after the loop, so that the whole list of defaults is there to pick from.
  Customizations::SetRandomCustomization(appearances);
}

}  // namespace

Profile LocalProfileManager::CreateProfile(const Config& config) {
  Profile profile;
  auto& info = profile.info.Set();
  info.id = NewGuid();
  info.name = GetRandomPlayerName("");
  // One reading of the clock serves the three times, so they are equal in a new profile. The horn
  // of plenty takes the same moment below.
  info.created = info.modified = info.previousSession = protomodel::DeviceNow();
  info.sessionCounter = 1;
  info.freeNameChangesAmount = config.nicknameSettings.OrEmpty().nameChangeFreeTimes;
  AddEmptyRecords(profile);

  // Valid only after AddEmptyRecords, which creates the inventory.
  auto& inventory = *profile.inventory;
  inventory.maps.emplace_back("Coastlane");
  AddDefaultCards(inventory, config);
  AddDecks(inventory, config);
  inventory.hornOfPlenty.Set().refreshed = info.created;
  // The league follows from the profile's rating, which has been set to 0 by now.
  inventory.hornOfPlenty->leagueIdx = profile.LeagueIdx(config);

  const auto& defaults = config.customizationSettings.OrEmpty();
  AddAppearances(defaults.defaultAvatars, profile.customization.Set().avatars.Set());
  AddAppearances(defaults.defaultFrames, profile.customization->frames.Set());
  // Cards granted here come after AddDecks and so aren't put into the starting decks by it. The
  // list of what was granted is dropped.
  GrantItems(config.common.OrEmpty().initialItems, profile, config);
  return profile;
}

}  // namespace game
