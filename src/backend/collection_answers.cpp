#include "backend/answers.h"
#include "net/calls/collection_calls.h"
#include "platform/core/text.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/progress/progress.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::cards::UpgradeAction;
using protomodel::common::CurrencyId;

// A nation that has gained enough rises a level, which has a reward.
void AddExperience(std::int64_t amount, protomodel::cards::Nation nation, const Config& config, Profile& profile) {
  auto& progress = *profile.inventory->progress;
  const auto experience = progress.experienceByNation[nation] += amount;
  auto& level = progress.levelByNation[nation];
  while (config.progressLevels.Find(level + 1) && experience >= config.GetLevelExperienceCost(level))
    Grant(config.progressLevels.At(level++)->reward, config, profile);
}

BatchLevelUpCardResponse::Result Upgrade(const BatchLevelUpCardRequest& request, const Config& config,
                                         Profile& profile) {
  using Result = BatchLevelUpCardResponse::Result;
  if (!profile.IsCardInInventory(request.cardId)) return Result::NoSuchCard;
  auto& card = *profile.inventory->cards.At(request.cardId);
  const auto& cardConfig = *config.cards.At(card.id);
  const auto& settings = *config.cardsSettings->byRarity.At(cardConfig.rarity);
  for (const auto action : request.upgradeActions) {
    if (action == UpgradeAction::SubLevelUpCard) {
      if (card.subLevel >= settings.subLevels) return Result::MaxSubLevelReached;
      const auto step = card.subLevel + settings.subLevels * (card.level - 1);
      if (!Pay(CurrencyId::Coins, settings.upCostBySubLevel.At(step), profile)) return Result::NotEnoughResources;
      ++card.subLevel;
      AddExperience(config.experienceSettings->cardSubLevelUpExp, cardConfig.nation, config, profile);
    } else {
      if (card.level >= settings.maxLevel) return Result::MaxLevelReached;
      if (card.subLevel != settings.subLevels) return Result::ConditionNotMet;
      card.shards -= settings.upCostByLevel.At(card.level);
      if (card.shards < 0) return Result::NotEnoughResources;
      ++card.level;
      card.subLevel = 0;
      AddExperience(config.experienceSettings->cardLevelUpExp, cardConfig.nation, config, profile);
    }
  }
  return Result::Success;
}

LevelUpMasteryResponse::Result Master(const LevelUpMasteryRequest& request, const Config& config, Profile& profile) {
  using Result = LevelUpMasteryResponse::Result;
  if (!profile.IsCardInInventory(request.cardId)) return Result::DoesntHaveCard;
  auto& card = *profile.inventory->cards.At(request.cardId);
  for (int i = 0; i < request.count; ++i) {
    const auto& next = config.masterySettings->masteryConfigByMasteryLevel.Get(card.masteryLevel + 1);
    if (!next) return Result::MaxLevelUpped;
    if (card.level < next->unitLevel) return Result::TooLowUnitLevel;
    const auto& price = *next->masteryPriceByRarity.At(config.cards.At(card.id)->rarity);
    auto& points = profile.inventory->masteryPointsByCard[ToLower(card.id)].Set().amount;
    points -= price.masteryPoints;
    if (points < 0) return Result::NotEnoughMasteryPoints;
    if (!Pay(CurrencyId::Coins, price.coins, profile)) return Result::NotEnoughCurrency;
    ++card.masteryLevel;
  }
  return Result::Success;
}

}  // namespace

void AddCollectionAnswers(const Config& config, Answers& answers) {
  answers.On(calls::SetDeck, [](Player& player, const auto& request, const auto&) {
    auto& decks = *player.profile.inventory->deckSet;
    auto* const deck = decks.byNation[decks.selected].Set().byIndex.Find(request.index);
    if (!deck || !request.deck || request.deck->nation != decks.selected) return false;
    *deck = request.deck;
    return true;
  });
  answers.On(calls::SetNation, [](Player& player, const auto& request, const auto&) {
    if (!player.profile.inventory->deckSet->byNation.Find(request.nation))
      return SetNationResponse::Result::NoSuchNation;
    player.profile.SetSelectedNation(request.nation);
    return SetNationResponse::Result::Success;
  });
  answers.On(calls::SetDeckIndex, [](Player& player, const auto& request, const auto&) {
    return player.profile.inventory->TrySwitchDeck(request.index);
  });
  answers.On(calls::ChangeDeckSet, [](Player& player, const auto& request, const auto&) {
    const auto& decks = request.deckSet.OrEmpty();
    const auto& presets = decks.byNation.Get(decks.selected).OrEmpty();
    if (!presets.byIndex.Find(presets.selectedIndex)) return false;
    player.profile.inventory->deckSet = request.deckSet;
    return true;
  });

  answers.On(calls::BatchLevelUpCard, [&config](Player& player, const auto& request, const auto&) {
    return Upgrade(request, config, player.profile);
  });
  answers.On(calls::BatchLevelUpGeneral, [&config](Player& player, const auto& request, const auto&) {
    using Result = BatchLevelUpGeneralResponse::Result;
    if (!player.profile.IsGeneralInInventory(request.generalId)) return Result::NoSuchGeneral;
    auto& general = *player.profile.inventory->generals.At(request.generalId);
    for (int i = 0; i < request.count; ++i) {
      const auto* const cost = config.generalsSettings->upCostByLevel.Find(general.level);
      if (!cost) return Result::MaxLevelReached;
      if (general.shards < *cost) return Result::NotEnoughResources;
      general.shards -= *cost;
      ++general.level;
    }
    return Result::Success;
  });
  answers.On(calls::LevelUpMastery, [&config](Player& player, const auto& request, const auto&) {
    return Master(request, config, player.profile);
  });

  answers.On(calls::ApplyUnitSkin, [](Player& player, const auto& request, const auto&) {
    auto& inventory = *player.profile.inventory;
    const auto& skins = inventory.unitSkins.Get(request.cardId).OrEmpty().availableSkins;
    const bool isOwned = request.skinId.empty() || std::ranges::count(skins, request.skinId) > 0;
    if (!isOwned || !player.profile.IsCardInInventory(request.cardId)) return false;
    inventory.cards.At(request.cardId)->skin = request.skinId;
    return true;
  });
  answers.On(calls::BuyUnitSkin, [&config](Player& player, const auto& request, const auto&) {
    using Result = BuyUnitSkinResponse::Result;
    const auto& skin = config.unitSkins.Get(request.skinId);
    if (!skin) return Result::NotAvailable;
    if (!AddOnce(skin->id, player.profile.inventory->unitSkins[skin->cardId].Set().availableSkins))
      return Result::AlreadyObtained;
    return Pay(skin->currencyId, skin->priceAmount, player.profile) ? Result::Success : Result::NotEnoughResources;
  });

  answers.Refuse(calls::BatchSkillUpgrade, calls::SetSkill, calls::ApplyTemporarySkill);
}

}  // namespace game
