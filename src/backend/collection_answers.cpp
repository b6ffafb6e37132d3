/*
 * Answers the calls with which a player arranges decks, picks a nation, upgrades cards, generals
 * and masteries, and wears or buys unit skins. AddCollectionAnswers registers a handler for each
 * call, which gets the player and the request, changes the player's profile in place and returns a
 * result for the client. Decks that clients send pass through IsPossible, which leans on
 * CompleteDeck to tell what the player may use. Upgrades run one step at a time, so that a batch
 * meets the rules and the price of each level that it passes.
 */
#include <algorithm>

#include "backend/answers.h"
#include "backend/catch_up.h"
#include "backend/rewards.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/general_collection.h"
#include "meta/rules/server_need_sender.h"
#include "meta/rules/unit_skins.h"
#include "net/calls/collection_calls.h"
#include "platform/core/text.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/progress/progress.proto.h"
#include "protomodel/quest/quest.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::cards::UpgradeAction;
using protomodel::common::CurrencyId;
using protomodel::quest::NeedType;

// True also means that the inventory and its deck set exist, so callers may dereference both
// afterwards.
bool HasDecks(protomodel::cards::Nation nation, const Profile& profile) {
  return profile.inventory.OrEmpty().deckSet.OrEmpty().byNation.Find(nation) != nullptr;
}

// A deck holds cards of its nation that the player owns, each once, and one of its generals. It may be empty, because
// some nations have no cards yet, and has no general where the player owns none.
bool IsPossible(const protomodel::cards::Deck& deck, protomodel::cards::Nation nation, const Config& config,
                const Profile& profile) {
  // Counting each id in its own list rejects duplicates: in {a, b, a} the count of a is 2, so the
  // list doesn't fit. An empty list fits.
  const auto fit = [&](const auto& ids) {
    return std::ranges::all_of(ids, [&](const auto& id) {
      const auto& card = config.cards.Get(id);
      return card && card->nation == nation && std::ranges::count(ids, id) == 1;
    });
  };
  // An id that isn't configured gives no general here and skips the nation test below. The
  // comparison with the completed deck then decides about it.
  const auto& general = config.generalCards.Get(deck.generalCardId);
  // CompleteDeck works on a copy and drops whatever the player may not use. If the copy still
  // equals the deck, nothing had to be mended. A deck without a general thus fails when the player
  // owns a configured one of its nation, because the copy has got that one.
  auto completed = deck;
  CompleteDeck(completed, config, profile);
  return deck.nation == nation && std::ssize(deck.cardIds) <= config.deckSettings.OrEmpty().maxCards &&
         fit(deck.cardIds) && fit(deck.buildingIds) && (!general || general->nation == nation) && completed == deck;
}

// Looks at the whole set before anything is stored, and stops at the first thing that is wrong.
ChangeDeckSetResponse::Result Check(const protomodel::cards::DeckSet& decks, const Config& config,
                                    const Profile& profile) {
  using Result = ChangeDeckSetResponse::Result;
  for (const auto& [nation, presets] : decks.byNation) {
    // This has to come before the next line, which dereferences the nation's entry in the profile.
    if (!HasDecks(static_cast<protomodel::cards::Nation>(nation), profile)) return Result::NoSuchNation;
    const auto& known = *profile.inventory->deckSet->byNation.Find(nation);
    // With three known decks, a request may bring up to three for that nation, and a fourth makes
    // it wrong.
    if (presets->byIndex.size() > known->byIndex.size()) return Result::WrongDeck;  // clients add none
    for (const auto& [index, deck] : presets->byIndex)
      if (!IsPossible(*deck, static_cast<protomodel::cards::Nation>(nation), config, profile)) return Result::WrongDeck;
  }
  // The selected nation must be in the request itself, because the request's set takes the place
  // of the one in the profile. Its selected index must likewise name a deck that came along.
  const auto* const selected = decks.byNation.Find(decks.selected);
  if (!selected) return Result::NoSuchNation;
  return (*selected)->byIndex.Find((*selected)->selectedIndex) ? Result::Success : Result::NoSuchDeck;
}

// A nation that has gained enough rises a level, which has a reward.
void AddExperience(std::int64_t amount, protomodel::cards::Nation nation, const Config& config, Profile& profile) {
  // Callers have found a card in the inventory before, so it exists here.
  auto& progress = profile.inventory->progress.Set();
  const auto experience = progress.experienceByNation[nation] += amount;
  auto& level = progress.levelByNation[nation];
  // Experience is a running total that a new level doesn't use up. If levels 2 and 3 cost 100 and
  // 250, going from 90 to 260 at level 1 passes both and grants both rewards. The loop ends at the
  // last configured level, while experience goes on growing.
  while (config.progressLevels.Find(level + 1) && experience >= config.GetLevelExperienceCost(level + 1))
    Grant(config.progressLevels.At(++level)->reward, config, profile);
}

// Takes the actions in the order of the request, each from the state that the one before has left.
// An empty list succeeds and changes nothing.
BatchLevelUpCardResponse::Result Upgrade(const BatchLevelUpCardRequest& request, const Config& config,
                                         Profile& profile) {
  using Result = BatchLevelUpCardResponse::Result;
  if (!profile.IsCardInInventory(request.cardId)) return Result::NoSuchCard;
  auto& card = *profile.inventory->cards.At(request.cardId);
  const auto& experience = config.experienceSettings.OrEmpty();
  for (const auto action : request.upgradeActions) {
    const auto step = CardCollection::NewUpgradeCardActionOpts(card, config, action);
    if (!step) return Result::Failed;
    // The upgrade changes the card, but its price depends on the state before it, so that state is
    // copied first.
    const auto before = card;
    if (const auto result = CardCollection::UpgradeCardAction(*step); result != Result::Success) return result;
    const auto nation = config.cards.At(card.id)->nation;
    // Sublevels are paid in coins, full levels in the card's own shards. Each adds its own amount
    // of experience to the card's nation, and only a full level is reported to quests.
    if (action == UpgradeAction::SubLevelUpCard) {
      if (!Pay(CurrencyId::Coins, CardCollection::CardSubLevelUpCost(before, config), config, profile))
        return Result::NotEnoughResources;
      AddExperience(experience.cardSubLevelUpExp, nation, config, profile);
    } else {
      card.shards -= CardCollection::CardLevelUpCost(before, config);
      // Having exactly enough will do: 50 shards at a cost of 50 leave 0, while 49 would leave -1.
      if (card.shards < 0) return Result::NotEnoughResources;
      AddExperience(experience.cardLevelUpExp, nation, config, profile);
      ServerNeedSender::SendNeedEvent(NeedType::CardLevelUped, std::string(card.id), profile, config);
    }
  }
  return Result::Success;
}

BatchLevelUpGeneralResponse::Result Upgrade(const BatchLevelUpGeneralRequest& request, const Config& config,
                                            Profile& profile) {
  using Result = BatchLevelUpGeneralResponse::Result;
  if (!profile.IsGeneralInInventory(request.generalId)) return Result::NoSuchGeneral;
  auto& general = *profile.inventory->generals.At(request.generalId);
  // Made once for all rounds, unlike the step for cards, which is made anew for each action.
  const auto step = GeneralCollection::NewUpgradeGeneralOpts(general, profile, config);
  if (!step) return Result::Failed;
  for (int i = 0; i < request.count; ++i) {
    if (general.level >= step->maxLevelTotal) return Result::MaxLevelReached;
    // Read before the general is upgraded, so that each round charges for the level it starts
    // from.
    const auto cost = GeneralCollection::UpgradeGeneralCost(*step);
    if (const auto result = GeneralCollection::UpgradeGeneral(*step); result != Result::Success) return result;
    if (general.shards < cost) return Result::NotEnoughResources;
    // The check above has shown that the cost is no more than the shards, so they can't fall below
    // zero.
    general.shards -= static_cast<int>(cost);
    ServerNeedSender::SendNeedEvent(NeedType::GeneralCardLevelUped, std::string(general.id), profile, config);
  }
  return Result::Success;
}

// Each round buys one mastery level. From level 2, a count of 2 needs settings for levels 3 and 4,
// and each is checked and paid by itself.
LevelUpMasteryResponse::Result Master(const LevelUpMasteryRequest& request, const Config& config, Profile& profile) {
  using Result = LevelUpMasteryResponse::Result;
  if (!profile.IsCardInInventory(request.cardId)) return Result::DoesntHaveCard;
  auto& card = *profile.inventory->cards.At(request.cardId);
  for (int i = 0; i < request.count; ++i) {
    const auto& next = config.masterySettings.OrEmpty().masteryConfigByMasteryLevel.Get(card.masteryLevel + 1);
    if (!next) return Result::MaxLevelUpped;
    // Mastery can't run ahead of the card's own level, which each mastery level sets a minimum
    // for.
    if (card.level < next->unitLevel) return Result::TooLowUnitLevel;
    const auto& price = *next->masteryPriceByRarity.At(config.cards.At(card.id)->rarity);
    // Points are kept under the card's id in lower case, so any other access has to convert the id
    // in the same way.
    auto& points = profile.inventory->masteryPointsByCard[ToLower(card.id)].Set().amount;
    points -= price.masteryPoints;
    if (points < 0) return Result::NotEnoughMasteryPoints;
    if (!Pay(CurrencyId::Coins, price.coins, config, profile)) return Result::NotEnoughCurrency;
    ++card.masteryLevel;
  }
  return Result::Success;
}

}  // namespace

// The handlers hold the configuration by reference, so it has to outlive the answers.
void AddCollectionAnswers(const Config& config, Answers& answers) {
  answers.On(calls::SetDeck, [&config](Player& player, const auto& request, const auto&) {
    auto& decks = player.profile.inventory.Set().deckSet.Set();
    // Only a deck that already exists for the selected nation can be replaced. An index without
    // one gets the same answer as a deck that isn't possible.
    auto* const deck = decks.byNation[decks.selected].Set().byIndex.Find(request.index);
    if (!deck || !IsPossible(request.deck.OrEmpty(), decks.selected, config, player.profile))
      return SetDeckResponse::Result::WrongDeck;
    *deck = request.deck;
    return SetDeckResponse::Result::Success;
  });
  answers.On(calls::SetNation, [](Player& player, const auto& request, const auto&) {
    if (!HasDecks(request.nation, player.profile)) return SetNationResponse::Result::NoSuchNation;
    player.profile.SetSelectedNation(request.nation);
    return SetNationResponse::Result::Success;
  });
  answers.On(calls::SetDeckIndex, [](Player& player, const auto& request, const auto&) {
    auto& profile = player.profile;
    // HasDecks comes first because the second half dereferences the inventory.
    const bool isSet = HasDecks(profile.SelectedNation(), profile) && profile.inventory->TrySwitchDeck(request.index);
    return isSet ? SetDeckIndexResponse::Result::Success : SetDeckIndexResponse::Result::NoSuchDeck;
  });
  answers.On(calls::ChangeDeckSet, [&config](Player& player, const auto& request, const auto&) {
    const auto result = Check(request.deckSet.OrEmpty(), config, player.profile);
    if (result == ChangeDeckSetResponse::Result::Success) player.profile.inventory.Set().deckSet = request.deckSet;
    return result;
  });

  answers.On(calls::BatchLevelUpCard, [&config](Player& player, const auto& request, const auto&) {
    return Upgrade(request, config, player.profile);
  });
  answers.On(calls::BatchLevelUpGeneral, [&config](Player& player, const auto& request, const auto&) {
    return Upgrade(request, config, player.profile);
  });
  answers.On(calls::LevelUpMastery, [&config](Player& player, const auto& request, const auto&) {
    return Master(request, config, player.profile);
  });

  // No screen offers another card's skin. It would disguise the unit, and lend it the health that it adds there.
  answers.On(calls::ApplyUnitSkin, [&config](Player& player, const auto& request, const auto&) {
    const auto& card = player.profile.inventory.OrEmpty().cards.Get(request.cardId);
    const bool fits = request.skinId.empty() || config.unitSkins.Get(request.skinId).OrEmpty().cardId == request.cardId;
    // Asking for the skin that the card already wears succeeds without applying it again.
    return (card && card->skin == request.skinId) ||
           (fits && UnitSkins::ApplySkin(request.skinId, request.cardId, player.profile, config));
  });
  answers.On(calls::BuyUnitSkin, [&config](Player& player, const auto& request, const auto&) {
    using Result = BuyUnitSkinResponse::Result;
    const auto& skin = config.unitSkins.Get(request.skinId);
    if (!skin || skin->priceAmount < 1) return Result::NotAvailable;  // Some are rewards alone.
    // Nothing granted means that the player has the skin already. Asking this before Pay keeps him
    // from being charged twice for it.
    if (Grant(skin->id, config, player.profile).empty()) return Result::AlreadyObtained;
    const bool isPaid = Pay(skin->currencyId, skin->priceAmount, config, player.profile);
    return isPaid ? Result::Success : Result::NotEnoughResources;
  });
}

}  // namespace game
