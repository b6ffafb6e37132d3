/*
 * Turns a bot's profile into an opponent in four steps that write to the same profile. DeckPlan
 * chooses cards from the build orders, and FillInventory replaces the inventory's cards with them,
 * at levels that BotCardLevelGenerator draws. FillProgress sets the nation's level, then FillDeck
 * copies all the inventory's cards into the current deck and picks a general. MockBotBuildingCards
 * has to come last: it puts buildings into the inventory, and FillDeck would take them for cards
 * of the deck. Nation and rating must be set beforehand, since the steps read them.
 */
#include "battle/launch/bot_deck_generator.h"

#include <algorithm>
#include <vector>

#include "battle/content/card_types.h"
#include "framework/logging/log_manager.h"
#include "framework/utils/stable_sort.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/deck_collection.h"
#include "platform/core/random.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/nation_name.h"
#include "protomodel/config/config.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"

namespace game::launch {
namespace {

using battle::BotStrength;
using battle::BuildOrderDataMerger;
using protomodel::cards::CardConfig;
using protomodel::cards::CardType;
using protomodel::cards::Nation;
using protomodel::config::Config;
using protomodel::player::Profile;
using Cards = std::vector<const CardConfig*>;

const LoggerOf<BotDeckGenerator> s_log;

constexpr int kSearchIterationsMax = 4;

bool Contains(const Cards& cards, const CardConfig* card) { return std::ranges::count(cards, card) > 0; }
bool Contains(std::string_view id, std::string_view part) { return id.find(part) != std::string_view::npos; }

// Groups of equal counts keep their order.
void SortMergeResultsDescending(std::vector<BuildOrderDataMerger::MergeResult>& groups) {
  StableSortBy(groups, &BuildOrderDataMerger::MergeResult::mergedOrdersCount, std::greater());
}

// Chooses the cards of one deck.
class DeckPlan {
 public:
  // Keeps references to the config and to the request's orders, so both must outlive the plan.
  DeckPlan(const Config& config, Nation nation, const BotDeckGenerator::Request& request)
      : _config(config), _nation(nation), _orders(request.buildOrders), _maxCards(request.deckSize) {
    for (const auto& [id, card] : config.cards) {
      const auto& window = card->availabilityParameters.OrEmpty();
      // The window includes its start but not its end: from 100 to 200, a card can be drawn at 100
      // and at 199, but not at 200.
      if (card->nation == nation && window.startTime <= request.nowMilli && request.nowMilli < window.endTime)
        _cardsForNation.push_back(&*card);
    }
  }

  // Named cards come first, then a random infantry card if none turned up, then the drawn cards
  // while there is room. With a size of 8 and 3 named cards, infantry among them, up to 8 are
  // drawn but just the first 5 get in. The call empties the plan, hence the && qualifier.
  Cards PrepareDeck() && {
    const bool hasInfantry = AddNecessaryCards();
    Trim();
    for (int i = 0; i < kSearchIterationsMax; ++i) FillAvailableCards();
    if (!hasInfantry && std::ranges::none_of(_availableCards, battle::IsInfantry, &CardConfig::type))
      AddRandomInfantry();
    for (const auto* const card : _availableCards)
      if (std::ssize(_deck) < _maxCards) _deck.push_back(card);
    return std::move(_deck);
  }

 private:
  // Adds the cards that the orders name. Says whether there is infantry among them, also of another nation.
  bool AddNecessaryCards() {
    bool hasInfantry = false;
    for (const auto* const order : _orders)
      for (const auto& entry : order->buildingsOrder) {
        // Looks in the whole config, so the availability window doesn't apply to named cards. An
        // unknown id is skipped, and so is a card that is already in the deck.
        const auto& card = _config.cards.Get(entry.squadId.id);
        if (!entry.useSquadId || !card || Contains(_deck, &*card)) continue;
        hasInfantry |= battle::IsInfantry(card->type);
        if (card->nation == _nation) _deck.push_back(&*card);
      }
    return hasInfantry;
  }

  // The last card stays.
  void Trim() {
    if (std::ssize(_deck) <= _maxCards) return;
    s_log.Error(
        "The amount ({0}) of necessary cards (certain units) more than max deck size {1}. Removing redundant cards.",
        _deck.size(), _maxCards);
    // Cuts out the middle. Of A, B, C, D with a limit of 2, positions 1 and 2 go, and A and D
    // stay. The limit must be at least 1, or the range would begin before the deck.
    _deck.erase(_deck.begin() + _maxCards - 1, _deck.end() - 1);
  }

  // A card for each group of the orders' entries, then another one for those that are asked for most.
  void FillAvailableCards() {
    // Sorting after the first round lets the groups take a turn each before the most demanded ones
    // go first.
    auto groups = BuildOrderDataMerger::MergeOrders(_orders);
    for (const auto& group : groups) AddCardFromMergeResult(group.search);
    SortMergeResultsDescending(groups);
    for (const auto& group : groups) AddCardFromMergeResult(group.search);
  }

  // When there are several candidates, the last one is never drawn.
  void AddCardFromMergeResult(const BuildOrderDataMerger::SearchResult& wanted) {
    if (std::ssize(_availableCards) >= _maxCards) return;
    auto candidates = _cardsForNation;
    // Leaving out what is already chosen makes repeated requests for one group yield different
    // cards. Once its candidates run out, a request adds nothing.
    std::erase_if(candidates, [&](const CardConfig* card) {
      return Contains(_deck, card) || Contains(_availableCards, card) || !wanted.IsMetBy(*card);
    });
    // The upper bound is exclusive, so three candidates give index 0 or 1, and two give 0. A
    // single one is taken without a draw, as the range from 0 to 0 would be empty.
    if (const auto count = static_cast<int>(candidates.size()); count > 0)
      _availableCards.push_back(*(candidates.begin() + (count > 1 ? Random::Between(0, count - 1) : 0)));
  }

  // Adds to _deck directly, ahead of the drawn cards, so that these give way when places are
  // short. If the nation has no such card available, the deck stays as it is.
  void AddRandomInfantry() {
    s_log.Warning("There is no any infantry in bot building order. Adding random infantry to the deck");
    auto infantry = _cardsForNation;
    std::erase_if(infantry, [](const CardConfig* card) { return card->type != CardType::Infantry; });
    if (!infantry.empty()) _deck.push_back(GetRandom(infantry));
  }

  const Config& _config;
  const Nation _nation;
  const battle::BuildOrders& _orders;
  const std::int32_t _maxCards;
  Cards _cardsForNation;
  Cards _availableCards;
  Cards _deck;
};

// Adds a missing general at level 1. One that the bot already has keeps its level, which the
// caller can change through the reference.
protomodel::cards::General& AddGeneral(Profile& bot, std::string_view id) {
  auto& general = bot.inventory->generals[id];
  if (!general) {
    general.Set().id = id;
    general->level = 1;
  }
  return *general;
}

// One generator serves the whole deck, because it corrects each level by those it drew before.
void FillInventory(Profile& bot, const Config& config, const Cards& deck) {
  BotCardLevelGenerator generator(bot.CurrentRating(), config);
  bot.inventory->cards.Clear();
  for (const auto* const cardConfig : deck) {
    const auto [level, subLevel, masteryLevel] = generator.GetRandomLevel(*cardConfig);
    auto& card = bot.inventory->cards[cardConfig->id].Set();
    card.id = cardConfig->id;
    card.level = level;
    card.subLevel = subLevel;
    card.masteryLevel = masteryLevel;
    card.shards = 1;
  }
  for (const auto& [id, general] : config.generalCards)
    if (general->isAvailableForBot) AddGeneral(bot, id);
}

void FillProgress(Profile& bot, const Config& config) {
  if (config.botMeta.empty()) return;
  // Adding a random share before the cast rounds up or down by chance: a building level of 3.25
  // would become 4 for shares from 0.75, otherwise 3.
  bot.inventory->progress.Set().levelByNation[bot.SelectedNation()] = static_cast<std::int32_t>(
      Random::Between(0.0f, 1.0f) + BotStrength::For(bot.CurrentRating(), config).buildingLevel);
}

std::string GetRandomGeneralId(Nation nation, const Config& config) {
  std::vector<std::string> candidates;
  for (const auto& [id, general] : config.generalCards)
    if (general->isAvailableForBot && general->nation == nation && !Contains(id, "Tutorial")) candidates.push_back(id);
  if (!candidates.empty()) return GetRandom(candidates);

  // The fallback is the first general in the config that isn't a tutorial one, whatever its
  // nation. An empty result means that there is none either, and FillDeck then sets no level.
  s_log.Error("[GetRandomGeneralId] couldn't find general for nation: {0}", NationName(nation));
  for (const auto& [id, general] : config.generalCards)
    if (!general->isTutorialGeneral) return id;
  return "";
}

std::int32_t GetRandomGeneralLevel(std::int32_t nationLevel) {
  const auto highest = std::max(nationLevel, 1);
  // The exclusive upper bound needs the + 1 for the nation's own level to come up. Nation levels 0
  // and 1 both give 1.
  return Random::Between(std::max(highest - BotStrength::kMostLevelsBelowNation, 1), highest + 1);
}

void FillDeck(Profile& bot, const Config& config) {
  const auto deck = bot.GetCurrentDeck();
  deck->cardIds.clear();
  for (const auto& [id, card] : bot.inventory->cards) deck->cardIds.emplace_back(id);
  DeckCollection::SortDeck(*deck, config);
  deck->generalCardId = GetRandomGeneralId(bot.SelectedNation(), config);
  if (!deck->generalCardId.empty())
    AddGeneral(bot, deck->generalCardId).level = GetRandomGeneralLevel(bot.SelectedNationLevel());
}

// The nation's first buildings, whatever their kinds.
void MockBotBuildingCards(Profile& bot, const Config& config) {
  const auto deck = bot.GetCurrentDeck();
  deck->buildingIds.clear();  // A newcomer's may be others, whose cards the bot lacks.
  auto room = config.deckSettings->maxInfrastructureCards + config.deckSettings->maxFortificationCards;
  for (const auto& [id, card] : config.cards) {
    if (card->nation != bot.SelectedNation() || !CardCollection::IsBuilding(*card) || Contains(id, "FirePillbox"))
      continue;
    // With room for 2, the third suitable building finds 0 and ends the search. Skipped cards
    // don't use up room.
    if (room-- <= 0) break;
    if (!bot.IsCardInInventory(id)) bot.inventory->cards.Set(id, CardCollection::Create(id, config).value());
    deck->buildingIds.emplace_back(id);
  }
}

}  // namespace

BotCardLevelGenerator::BotCardLevelGenerator(std::int32_t rating, const Config& metaConfig)
    : _metaConfig(metaConfig), _strength(BotStrength::For(rating, metaConfig)) {}

// Steers by the average of the levels given out so far. If it equals the target, or there is none
// yet, the offset may fall on either side. Otherwise it points back: with a target of 5 and levels
// 6 and 5 so far, the average is 5.5 and the offset lies between -kVariance and 0.
float BotCardLevelGenerator::DrawOffset() const {
  const auto share = Random::Between(0.0f, 1.0f);
  const double average = _cardsCount == 0 ? _strength.level : _sumLevel / static_cast<float>(_cardsCount);
  if (_strength.level == average) return BotStrength::kVariance * (2 * share - 1);
  return BotStrength::kVariance * (_strength.level < average ? -share : share);
}

BotCardLevelGenerator::Levels BotCardLevelGenerator::GetRandomLevel(const CardConfig& card) {
  const auto& settings = *_metaConfig.cardsSettings->byRarity.At(card.rarity);
  const auto masteries = static_cast<int>(_metaConfig.masterySettings.OrEmpty().masteryConfigByMasteryLevel.size());
  const auto offset = DrawOffset();
  // The cast drops the fraction: a target of 5 gives 4 with an offset of -0.4, and 5 with 0.4. The
  // rarity's default level is applied after its maximum. The sum below takes the clamped level, so
  // a high default makes later cards lean lower.
  const auto level =
      std::max(std::min(static_cast<int>(_strength.level + offset), settings.maxLevel), settings.defaultLevel);
  _sumLevel += static_cast<float>(level);
  ++_cardsCount;
  // Sublevels run from 0 to subLevels - 1. Mastery shares the level's offset, so both lean the
  // same way, and the outer max turns the -1 of an empty mastery table into 0.
  return {level, settings.subLevels > 0 ? Random::Between(0, settings.subLevels) : 0,
          std::max(std::min(static_cast<int>(_strength.masteryLevel + offset), masteries - 1), 0)};
}

void BotDeckGenerator::Generate(Profile& botProfile, const Config& metaConfig, const Request& request) {
  FillInventory(botProfile, metaConfig, DeckPlan(metaConfig, botProfile.SelectedNation(), request).PrepareDeck());
  FillProgress(botProfile, metaConfig);
  FillDeck(botProfile, metaConfig);
  MockBotBuildingCards(botProfile, metaConfig);
}

std::int32_t BotDeckGenerator::CalculateBotDeckSize(const Profile& playerProfile, const Config& metaConfig,
                                                    std::int32_t prototypeDeckSize, bool isFirstBattleCompleted) {
  const auto most = metaConfig.deckSettings->maxCards;
  auto size = prototypeDeckSize != 0 ? prototypeDeckSize : most;
  // A player of the first league with 6 cards meets a bot with 5, 6 or 7, as the upper bound of 2
  // is exclusive.
  if (prototypeDeckSize == 0 && isFirstBattleCompleted && playerProfile.LeagueIdx(metaConfig) == 0)
    size = static_cast<std::int32_t>(playerProfile.GetCurrentDeckCards().size()) + Random::Between(-1, 2);
  // The lower limit comes last: a player with 1 card can draw a size of 0, which becomes 1.
  // DeckPlan::Trim relies on it.
  return std::max(std::min(size, most), 1);
}

}  // namespace game::launch
