/*
 * Places cards on the ladder of their rarity and works out what the next step costs and which
 * multiplier a position gives. Most calls start at FindSettings, which goes from the card id to
 * its config, its rarity and that rarity's Settings; a failed lookup is logged and becomes 0,
 * false, no value or neutral modifiers. Sub-level tables are keyed by one index running through
 * all levels. LevelUp and SubLevelUp carry out the steps for both the single and the batched
 * calls. Costs are read from the card's present position, so they must be fetched before the step.
 */
#include "meta/rules/card_collection.h"

#include <algorithm>

#include "meta/items/amounts.h"
#include "meta/rules/check.h"
#include "meta/rules/lists.h"
#include "meta/rules/reached_steps.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/availability.h"
#include "protomodel/config/config.h"

namespace game {
namespace {

using protomodel::cards::Card;
using protomodel::cards::CardConfig;
using protomodel::cards::CardType;
using protomodel::cards::CombatParameters;
using protomodel::cards::UpgradeAction;
using Result = protomodel::rpc::BatchLevelUpCardResponse::Result;
using Settings = CardCollection::Settings;

const LoggerOf<CardCollection> s_log;

// A missing entry is 0, and is logged with the given message and its key.
template <class T>
T EntryOf(const protomodel::Map<std::int32_t, T>& table, int key, std::string_view missing) {
  // The key must match exactly here, whereas ModifierOf goes through FindReached.
  if (!table.Find(key)) s_log.Error(missing, key);
  return table.Get(key);
}

// A position past the table's end takes the last entry. A null from FindReached is logged and
// becomes 0, which wipes out the product in FetchLevelModifier.
double ModifierOf(const protomodel::Map<std::int32_t, double>& table, int reached, std::string_view missing) {
  const auto* const modifier = FindReached(table, reached);
  if (!modifier) s_log.Error(missing, reached);
  return modifier ? *modifier : 0;
}

// Null if the config has no card settings, the card is unknown or its rarity has no entry. The
// message in missing must have a place for the rarity. The returned pointer shares ownership, so
// callers may hold on to it, as UpgradeCardActionOpts does.
std::shared_ptr<const Settings> FindSettings(std::string_view cardId, const Config& config, std::string_view missing) {
  if (!Check::NotNull(config.cardsSettings)) return nullptr;
  const auto card = CardCollection::GetCardConfig(cardId, config);
  if (!card) return nullptr;
  const auto& settings = config.cardsSettings->byRarity.Get(card->rarity);
  if (!settings) s_log.Error(missing, card->rarity);
  return settings.Hold();
}

// The last sub-level of a level and the first one of the next level have the same index.
int SubLevelIndex(int level, int subLevel, const Settings& settings) {
  // With 10 sub-levels, level 1 at sub-level 10 gives 10 * 0 + 10 = 10, and so does level 2 at
  // sub-level 0: 10 * 1 + 0. Level 3 at sub-level 4 gives 24. The product is computed in 64 bits
  // before it is narrowed.
  return static_cast<int>(settings.subLevels * (std::int64_t{level} - 1) + subLevel);
}

// The table is keyed by the level the card leaves, not the one it reaches. A cost of 0 can also
// mean that the entry is missing.
int LevelUpCost(const Card& card, const Settings& settings) {
  return EntryOf(settings.upCostByLevel, card.level, "Level up cost for card level {0} not found");
}

// The maximum is checked first, so a card at the top reports MaxLevelReached whatever its
// sub-level. With 10 sub-levels, 3/10 becomes 4/0; both have index 30, so the sub-level modifier
// stays the same and only the level's own modifier changes.
Result LevelUp(Card& card, const Settings& settings) {
  if (card.level >= settings.maxLevel) {
    s_log.Error("Max level reached");
    return Result::MaxLevelReached;
  }
  if (card.subLevel < settings.subLevels) {
    s_log.Error("Sub-level requirement not reached: got {0}, want {1}", card.subLevel, settings.subLevels);
    return Result::ConditionNotMet;
  }
  ++card.level;
  card.subLevel = 0;
  return Result::Success;
}

// maxLevel plays no part here: a card at the highest level can still climb its sub-levels.
Result SubLevelUp(Card& card, const Settings& settings) {
  if (card.subLevel >= settings.subLevels) {
    s_log.Error("Max sub-level reached");
    return Result::MaxSubLevelReached;
  }
  ++card.subLevel;
  return Result::Success;
}

// Without the common section no nation is held back; with it, only the listed ones are enabled.
bool IsEnabled(protomodel::cards::Nation nation, const Config& config) {
  return !config.common || IsListed(nation, config.common->nationsEnabled);
}

}  // namespace

std::optional<Card> CardCollection::Create(std::string_view cardId, const Config& config) {
  const auto settings = FindSettings(cardId, config, "Default card level for rarity {0} not found");
  if (!settings) return std::nullopt;
  Card card;
  card.id = cardId;
  // Only id and level are set; sub-level and shards keep the values of a new Card.
  card.level = settings->defaultLevel;
  return card;
}

void CardCollection::AddShards(Card& card, int count) { AddWrapping(card.shards, count); }

std::shared_ptr<const CardConfig> CardCollection::GetCardConfig(std::string_view cardId, const Config& config) {
  const auto& card = config.cards.Get(cardId);
  if (!card) s_log.Error("Unknown card ID: {0}", cardId);
  return card.Hold();
}

std::shared_ptr<const Settings> CardCollection::GetCardsSettings(std::string_view cardId, const Config& config) {
  return FindSettings(cardId, config, "Card settings for rarity {0} not found");
}

std::shared_ptr<const Settings> CardCollection::GetCardsSettings(const Card& card, const Config& config) {
  return GetCardsSettings(card.id, config);
}

protomodel::cards::Rarity CardCollection::GetCardRarity(std::string_view cardId, const Config& config) {
  return config.cards.At(cardId)->rarity;
}

bool CardCollection::IsBuilding(std::string_view cardId, const Config& config) {
  return IsBuilding(*config.cards.At(cardId));
}

bool CardCollection::IsBuilding(const CardConfig& cardConfig) {
  return cardConfig.type == CardType::Fortification || cardConfig.type == CardType::Infrastructure;
}

// The product of two tables, one keyed by level and one by running index. With 10 sub-levels,
// level 2 at sub-level 3 reads index 13; if the entries are 1.5 and 1.2, the result is 1.8.
double CardCollection::FetchLevelModifier(int level, int subLevel, const Settings& settings) {
  const auto ofLevel = ModifierOf(settings.modifierByLevel, level, "Level modifier for card level {0} not found");
  // Returns before the second lookup, which couldn't change the 0 and might log another message.
  if (ofLevel == 0) return 0;
  // Without the cap, a sub-level past the end would run into the next level: with 10 sub-levels,
  // level 1 at 11 would read index 11, which is level 2 at sub-level 1.
  const auto index = SubLevelIndex(level, std::min(subLevel, settings.subLevels), settings);
  return ofLevel * ModifierOf(settings.modifierBySubLevel, index, "SubLevel modifier for card subLevel {0} not found");
}

double CardCollection::FetchLevelModifier(const Card& card, const Settings& settings) {
  return FetchLevelModifier(card.level, card.subLevel, settings);
}

// Gives 0 without settings, whereas CalculateParametersModifiers leaves its factors at 1 in that
// case.
double CardCollection::FetchLevelModifier(const Card& card, const Config& config) {
  const auto settings = GetCardsSettings(card, config);
  return settings ? FetchLevelModifier(card, *settings) : 0;
}

double CardCollection::FetchNextLevelModifier(const Card& card, const Settings& settings) {
  return FetchLevelModifier(card.level + 1, 0, settings);
}

// On a full level the cap in FetchLevelModifier applies, so this returns the present modifier, not
// that of the next level.
double CardCollection::FetchNextSubLevelModifier(const Card& card, const Settings& settings) {
  return FetchLevelModifier(card.level, card.subLevel + 1, settings);
}

// Factors of 1 change nothing, so this is also the result for a card without settings.
CombatParameters CardCollection::DefaultModifiers() {
  CombatParameters modifiers;
  modifiers.Values().TotalDamage = modifiers.Values().Health = modifiers.experienceModifier = 1;
  return modifiers;
}

CombatParameters CardCollection::CalculateParametersModifiers(std::string_view cardId, int level, int subLevel,
                                                              const Config& config) {
  auto modifiers = DefaultModifiers();
  if (const auto settings = GetCardsSettings(cardId, config)) {
    // Both costs stay at 1 at every level, because MultiplyParameters doesn't touch them.
    modifiers.supplyCost = modifiers.teamPointCost = 1;
    // A gap in the tables gives 0 here, which turns damage, health and experience to 0.
    MultiplyParameters(modifiers, FetchLevelModifier(level, subLevel, *settings));
  }
  return modifiers;
}

CombatParameters CardCollection::CalculateParametersModifiers(const Card& card, const Config& config) {
  return CalculateParametersModifiers(card.id, card.level, card.subLevel, config);
}

// The factors are those of the new position as a whole, not the gain over the present one. The new
// level is taken at sub-level 0, where LevelUp would put the card.
CombatParameters CardCollection::CalculateNextLevelParametersModifiers(const Card& card, const Config& config) {
  return CalculateParametersModifiers(card.id, card.level + 1, 0, config);
}

CombatParameters CardCollection::CalculateNextSubLevelParametersModifiers(const Card& card, const Config& config) {
  return CalculateParametersModifiers(card.id, card.level, card.subLevel + 1, config);
}

// Multiplies in place, so repeated calls add up: 1.5 and then 2 make 3.
void CardCollection::MultiplyParameters(CombatParameters& parameters, double multiplier) {
  parameters.Values().TotalDamage *= multiplier;
  parameters.Values().Health *= multiplier;
  parameters.experienceModifier *= multiplier;
}

int CardCollection::CardLevelUpCost(const Card& card, const Config& config) {
  const auto settings = GetCardsSettings(card, config);
  return settings ? LevelUpCost(card, *settings) : 0;
}

int CardCollection::CardSubLevelUpCost(const Card& card, const Config& config) {
  const auto settings = GetCardsSettings(card, config);
  return settings ? CardSubLevelUpCost(card, *settings) : 0;
}

// On a full level this gives the price of the next level's first step, as both share an index. A
// price therefore doesn't mean that SubLevelUp will accept the step.
int CardCollection::CardSubLevelUpCost(const Card& card, const Settings& settings) {
  return EntryOf(settings.upCostBySubLevel, SubLevelIndex(card.level, card.subLevel, settings),
                 "Sub-level up cost for card sub-level {0} not found");
}

// The reason for a refusal is only logged; UpgradeCardAction returns it.
bool CardCollection::CardLevelUp(Card& card, const Config& config) {
  const auto settings = GetCardsSettings(card, config);
  return settings && LevelUp(card, *settings) == Result::Success;
}

bool CardCollection::CardSubLevelUp(Card& card, const Config& config) {
  const auto settings = GetCardsSettings(card, config);
  return settings && SubLevelUp(card, *settings) == Result::Success;
}

// The result refers to the card itself, which must outlive it and stay in place. The settings are
// looked up once and then serve both the cost and the step.
std::optional<CardCollection::UpgradeCardActionOpts> CardCollection::NewUpgradeCardActionOpts(Card& card,
                                                                                              const Config& config,
                                                                                              UpgradeAction action) {
  auto settings = GetCardsSettings(card, config);
  if (!settings) return std::nullopt;
  return UpgradeCardActionOpts{card, std::move(settings), action};
}

// Call this before UpgradeCardAction: for a card at level 3 it reads the entry for 3, but after
// the step the one for 4.
std::int64_t CardCollection::UpgradeCardActionCost(const UpgradeCardActionOpts& opts) {
  switch (opts.action) {
    case UpgradeAction::LevelUpCard: return LevelUpCost(opts.card, *opts.cardSettings);
    case UpgradeAction::SubLevelUpCard: return CardSubLevelUpCost(opts.card, *opts.cardSettings);
  }
  return 0;
}

Result CardCollection::UpgradeCardAction(const UpgradeCardActionOpts& opts) {
  switch (opts.action) {
    case UpgradeAction::LevelUpCard: return LevelUp(opts.card, *opts.cardSettings);
    case UpgradeAction::SubLevelUpCard: return SubLevelUp(opts.card, *opts.cardSettings);
  }
  // Reached for an action that is neither of the two. The card stays unchanged, and
  // UpgradeCardActionCost gives 0 for it.
  return Result::Failed;
}

bool CardExt::IsCardAvailable(const Card& card, const Config& config) { return config.IsCardAvailable(card.id); }

bool CardExt::IsGeneralAvailable(const protomodel::cards::General& general, const Config& config) {
  return config.IsGeneralAvailable(general.id);
}

// Goes by the card's config alone, so it also answers for cards the player doesn't own.
bool CardExt::IsShown(const CardConfig& card, const Config& config) {
  return protomodel::config::IsAvailable(card) && IsEnabled(card.nation, config);
}

bool CardExt::IsShown(const protomodel::cards::GeneralCardConfig& general, const Config& config) {
  return protomodel::config::IsAvailable(general) && IsEnabled(general.nation, config);
}

}  // namespace game
