/*
 * Builds the RuntimePlayer in stages, whose order CreateRuntimePlayer fixes: identity, mode data,
 * deck, buildings and then the general. Cards and their modifiers are separate lists tied by hash,
 * so a deck card's idModifierHash equals the idHashcode of its modifiers. Values are worked out in
 * the configuration's own arithmetic and turned into fixed point by ToFP when they are stored.
 * Later stages append to lists that earlier ones assign, so they can't be swapped freely. The
 * profile keeps its lists in parallel, read by a common index, and CreateRuntimePlayer checks
 * their lengths once before it reads them.
 */
#include "battle/content/runtime_player_data_container.h"

#include <algorithm>
#include <limits>

#include "battle/content/battle_content.h"
#include "battle/content/card_types.h"
#include "battle/content/log_json.h"
#include "battle/content/runtime_config_container.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/reached_steps.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/math/floating.h"
#include "protomodel/cards/combat_parameters.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/progress/progress.proto.h"
#include "simulation/skills/skill_data.h"

namespace game::battle {
namespace {

using lockstep::ToFP;
using protomodel::cards::CardConfig;
using protomodel::cards::GeneralCardConfig;
using protomodel::config::Config;
using protomodel::mastery::UnitParameter;
using simulation::MetaModifiers;
using simulation::RuntimePlayer;
using simulation::RuntimePlayerCard;

const LoggerOf<RuntimePlayerDataContainer> s_log;

// Pairs each configured parameter with the field that receives it, so that the level step and the
// mastery step loop over the same list. Total damage and health aren't in it: they are set
// directly, and mastery bonuses don't reach them. A parameter left out here is ignored by both
// steps.
constexpr std::pair<UnitParameter, simulation::ParamModifier MetaModifiers::*> kParameters[] = {
    {UnitParameter::Armor, &MetaModifiers::armor},
    {UnitParameter::ArmorPierce, &MetaModifiers::armorPierce},
    {UnitParameter::FireRange, &MetaModifiers::fireRange},
    {UnitParameter::FireRate, &MetaModifiers::fireRate},
    {UnitParameter::FireReloadTime, &MetaModifiers::fireReloadTime},
    {UnitParameter::MovementSpeed, &MetaModifiers::movementSpeed},
    {UnitParameter::RotationSpeed, &MetaModifiers::rotationSpeed},
    {UnitParameter::SquadCooldown, &MetaModifiers::squadCooldown},
    {UnitParameter::CriticalChance, &MetaModifiers::criticalChance},
    {UnitParameter::CriticalDamage, &MetaModifiers::criticalDamage},
    {UnitParameter::ViewRange, &MetaModifiers::viewRange},
    {UnitParameter::RepairValue, &MetaModifiers::repairValue},
    {UnitParameter::RepairRange, &MetaModifiers::repairRange},
    {UnitParameter::DamageRadius, &MetaModifiers::damageRadius},
};

// Cards

MetaModifiers CombatParametersToMetaModifiers(std::int32_t hashcode, const CardConfig& card,
                                              const protomodel::cards::CombatParameters& parameters) {
  // The hash is an argument of its own because AddSpawnedSquads files the values under another id
  // than the card's. Tags and rarity come from the card, so a card that the configuration lacks,
  // passed as an empty one, gives their defaults.
  MetaModifiers modifiers{.totalDamage = ToFP(parameters.Values().TotalDamage),
                          .health = ToFP(parameters.Values().Health),
                          .experienceModifier = ToFP(parameters.experienceModifier),
                          .tags = static_cast<simulation::EntityTag>(card.allTags),
                          .idHashcode = hashcode,
                          .rarity = static_cast<std::int32_t>(card.rarity)};
  // Sets the multiplier alone; the additive part keeps its default, and mastery may bring one
  // later.
  for (const auto& [parameter, field] : kParameters)
    modifiers.*field = {.Multiplier = ToFP(parameters.GetValue(parameter)), .idHashcode = hashcode};
  return modifiers;
}

MetaModifiers GetLevelModifiers(const IBattleProfileData& profile, std::size_t index, const Config& config) {
  const auto& id = profile.cards[index];
  auto parameters =
      CardCollection::CalculateParametersModifiers(id, profile.cardLevels[index], profile.cardSubLevels[index], config);
  // The skin's buff multiplies the health of the level before the conversion to fixed point, and a
  // skin without a buff counts as 1. A health of 1.2 with a buff of 1.05 gives 1.26.
  parameters.Values().Health *= config.TryGetSkinHpBuff(profile.skins[index]).value_or(1);
  return CombatParametersToMetaModifiers(IdHash(id), config.cards.Get(id).OrEmpty(), parameters);
}

void ApplyMasteryModifiers(MetaModifiers& modifiers, const CardConfig& card, std::int32_t masteryLevel) {
  const auto& byLevel = card.unitParameters.OrEmpty().bonusesByMasteryLevel;
  const auto& bonuses = byLevel.Get(masteryLevel);
  // Mastery level 0 and a card with no mastery table are ordinary cases and pass in silence. Only
  // a gap in an existing table is an error, and then too the modifiers stay as they were.
  if (!bonuses && masteryLevel != 0 && !byLevel.empty())
    s_log.Error("The card {0} has no bonuses for the mastery level {1}", card.id, masteryLevel);
  // Sum works on the values that GetLevelModifiers has set, so mastery must come second.
  // Parameters that the bonuses don't name are left alone.
  for (const auto& [parameter, field] : kParameters)
    if (const auto& bonus = bonuses.OrEmpty().bonusByParameterType.Get(parameter))
      (modifiers.*field).Sum({ToFP(bonus->multiplicator), ToFP(bonus->additiveValue), IdHash(card.id)});
}

std::vector<RuntimePlayerCard> GetCards(const IBattleProfileData& profile, bool hasUnitSkills) {
  std::vector<RuntimePlayerCard> cards;
  for (std::size_t i = 0; i < profile.cards.size(); ++i) {
    const auto hash = IdHash(profile.cards[i]);
    // The other lists are read at the card's index, so they must be at least as long as the card
    // list.
    cards.push_back({.idHash = hash,
                     .skinIdHash = IdHash(profile.skins[i]),
                     .idModifierHash = hash,
                     .level = profile.cardLevels[i],
                     .masteryLevel = profile.cardMasteryLevels[i],
                     .subLevel = profile.cardSubLevels[i]});
    // Without unit skills the list keeps its default, even if the profile holds skills for the
    // card.
    if (hasUnitSkills) cards.back().skills = profile.cardSkills[i];
  }
  return cards;
}

// The cheapest infantry of the lowest tier; 0 for a deck without infantry.
std::int32_t GetDefaultSquad(const IBattleProfileData& profile, const Config& config) {
  // The tier outweighs the supply cost as long as costs stay below 1000: tier 1 at 300 gives 1300
  // and beats tier 2 at 50, which gives 2050.
  constexpr int kCostOfTier = 1000;
  std::int32_t cheapest = 0;
  auto lowestCost = std::numeric_limits<int>::max();
  for (const auto& id : profile.cards) {
    const auto& card = config.cards.Get(id).OrEmpty();
    const auto& parameters = card.combatParameters.OrEmpty();
    const auto cost = parameters.supplyCost + kCostOfTier * parameters.tier;
    // Of two infantry cards with equal cost, the one that stands earlier in the deck is kept.
    if (!IsInfantry(card.type) || cost >= lowestCost) continue;
    cheapest = IdHash(id);
    lowestCost = cost;
  }
  return cheapest;
}

// Buildings

std::vector<RuntimePlayerCard> GetBuildingCards(const IBattleProfileData& profile) {
  std::vector<RuntimePlayerCard> cards;
  for (std::size_t i = 0; i < profile.buildingCards.size(); ++i) {
    const auto hash = IdHash(profile.buildingCards[i]);
    cards.push_back({.idHash = hash,
                     .idModifierHash = hash,
                     .level = profile.buildingCardLevels[i],
                     .subLevel = profile.buildingCardSubLevels[i]});
  }
  return cards;
}

void AddBuildingModifiers(RuntimePlayer& player, const IBattleProfileData& profile, const Config& config) {
  for (std::size_t i = 0; i < profile.buildingCards.size(); ++i) {
    const auto& id = profile.buildingCards[i];
    // Filed under the hash that GetBuildingCards puts into idModifierHash, which ties the card to
    // these values. Buildings get no mastery and no skin buff.
    player.modifiers.push_back(CombatParametersToMetaModifiers(
        IdHash(id), config.cards.Get(id).OrEmpty(),
        CardCollection::CalculateParametersModifiers(id, profile.buildingCardLevels[i],
                                                     profile.buildingCardSubLevels[i], config)));
  }
}

simulation::BuildingsModifiers GetBuildingsModifier(const IBattleProfileData& profile, const Config& config) {
  if (const auto* const level = FindReached(config.progressLevels, profile.buildingsLevel))
    return {ToFP(level->OrEmpty().modifier)};
  s_log.Error("Unable to get buildings modifiers: config for current level {0} does not exist", profile.buildingsLevel);
  // A factor of 1 leaves the buildings at their basic strength, so a gap in the configuration
  // doesn't stop the battle.
  return {1};
}

// The general

// A skill that doesn't act at the general's level leaves its slot empty.
simulation::GeneralPassiveSkill GetPassiveSkill(const IBattleProfileData& profile, const GeneralCardConfig& general,
                                                std::string_view id, const Config& config) {
  const auto& skill = config.passiveSkillsConfigs.Get(id);
  // An unknown skill stands in as an empty one here, so the lookup needs no check of its own. The
  // branches below then tell a missing skill from a missing level and log just one of the two.
  const auto* const modifier = FindReached(skill.OrEmpty().modifierByLevel, profile.generalLevel);
  if (!skill)
    s_log.Error("[RuntimePlayerDataContainer] cannot find passive Skill with id: {0}", id);
  else if (!modifier)
    s_log.Error("[RuntimePlayerDataContainer] cannot find ModifierByLevel for passive skill {0} for general level: {1}",
                id, profile.generalLevel);
  // A modifier of 0 or less is a valid setting and empties the slot without an error. A null one
  // has already been logged above.
  if (!modifier || *modifier <= 0) return {};
  s_log.Information("Player={0} General={1} passiveSkill={2} modifier={3}", profile.name, general.id, id, *modifier);
  return {IdHash(id), ToFP(*modifier)};
}

simulation::General GetGeneral(const IBattleProfileData& profile, const GeneralCardConfig& card, const Config& config) {
  simulation::General general{.idHash = IdHash(card.id), .level = profile.generalLevel};
  // The general has a fixed number of slots, and ids beyond them are dropped: three ids for two
  // slots would fill both and leave out the third. Unused slots keep their default.
  for (std::size_t i = 0; i < std::min(card.skillIds.size(), general.skillIds.size()); ++i)
    general.skillIds[i] = IdHash(card.skillIds[i]);
  for (std::size_t i = 0; i < std::min(card.passiveSkillsIds.size(), general.passiveSkills.size()); ++i)
    general.passiveSkills[i] = GetPassiveSkill(profile, card, card.passiveSkillsIds[i], config);
  return general;
}

std::vector<simulation::SkillModifiers> GetGeneralSkillsModifiers(const IBattleProfileData& profile,
                                                                  const GeneralCardConfig& card, const Config& config) {
  std::vector<simulation::SkillModifiers> modifiers;
  // Covers all of the card's skills, including those for which GetGeneral had no slot.
  for (const auto& id : card.skillIds) {
    const auto* const found = FindReached(config.skillConfigs.Get(id).OrEmpty().modifierByLevel, profile.generalLevel);
    if (!found) s_log.Error("The skill {0} has no modifier for the general level {1}", id, profile.generalLevel);
    // The neutral factor keeps an entry for the skill even when its level is missing.
    const auto modifier = found ? *found : 1;
    s_log.Information("Player={0} General={1} skill={2} modifier={3}", profile.name, card.id, id, modifier);
    modifiers.push_back({IdHash(id), ToFP(modifier)});
  }
  return modifiers;
}

// The squads that skills bring in have the general's level, whatever the deck holds.
void AddSpawnedSquads(RuntimePlayer& player, const std::vector<std::string>& cardIds, const Config& config) {
  const auto level = player.general.level;
  for (const auto& id : cardIds) {
    const auto hash = IdHash(RuntimePlayerCard::GetGeneralUnitMetaId(id));
    // The card itself goes by its plain id, while its modifiers are found under the id from
    // GetGeneralUnitMetaId. A general's level of 0 is raised to 1 on the card.
    player.cards.push_back({.idHash = IdHash(id), .idModifierHash = hash, .level = std::max(level, 1), .isSkill = 1});
    // Two skills may bring in the same squad. Each adds a card, but the modifiers under this hash
    // are added once.
    if (std::ranges::count(player.modifiers, hash, &MetaModifiers::idHashcode) > 0) continue;
    player.modifiers.push_back(CombatParametersToMetaModifiers(
        hash, config.cards.Get(id).OrEmpty(), CardCollection::CalculateParametersModifiers(id, level, 0, config)));
  }
}

// Until the fifth battle is completed, the player is lent a general.
void FillGeneralInfo(const IBattleProfileData& profile, RuntimePlayer& player, const RuntimePlayerContext& context) {
  const auto& config = context.config;
  const std::string_view lent = config.common.OrEmpty().softTutorialGeneral;
  // The lent general applies only while the fifth battle is open and the configuration names one;
  // otherwise the profile's own is taken. The view points into the profile or the configuration
  // and copies nothing.
  const auto id = context.completed.fifth || lent.empty() ? std::string_view(profile.generalId) : lent;
  // Having no general is allowed: the record keeps its default general and gets no skill
  // modifiers, and nothing is logged.
  if (id.empty()) return;
  const auto& card = config.generalCards.Get(id);
  if (!card) return s_log.Error("[RuntimePlayerDataContainer] cannot find general card with id: {0}", id);
  // Must come before AddSpawnedSquads, which reads the level from player.general.
  player.general = GetGeneral(profile, *card, config);
  player.skillModifiers = GetGeneralSkillsModifiers(profile, *card, config);
  AddSpawnedSquads(player, GetLabelsFromSkillSpawnSquad(profile.generalId, config, context.assets), config);
}

}  // namespace

const RuntimePlayerDataContainer& RuntimePlayerDataContainer::Of(const lockstep::AssetDatabase& assets) {
  return FindSettings<RuntimePlayerDataContainer>(assets, "RuntimePlayerDataContainer");
}

RuntimePlayer RuntimePlayerDataContainer::CreateRuntimePlayer(const IBattleProfileData& profile, bool isBot,
                                                              const RuntimePlayerContext& context) const {
  s_log.Information("{0} profile id: {1}; icon: {2}. Is bot: {3}", "CreateRuntimePlayer", profile.id, profile.iconId,
                    isBot);
  // Has to precede the helpers, which index the parallel lists without checking bounds.
  if (!profile.IsConsistent()) throw InvalidOperationException("The lists of the battle profile differ in length.");
  // The names are bound by position, so they must follow the field order of RuntimePlayerContext.
  // Swapping the last two flags there would still compile and silently exchange their meaning.
  const auto& [assets, config, mode, completed, hasUnitSkills, hasBuildingCards] = context;
  s_log.Information("CreateRuntimePlayer iconId {0} iconHashCode {1}", profile.iconId, IdHash(profile.iconId));

  RuntimePlayer player;
  player.id = profile.id;
  player.name = profile.name;
  player.icon = IdHash(profile.iconId);
  player.frame = IdHash(profile.frameId);
  player.rating = profile.rating;
  player.winStreak = profile.winStreak;
  player.nation = static_cast<std::int32_t>(profile.nation);
  player.nationLevel = player.buildingsLevel = profile.buildingsLevel;
  player.team = profile.teamIdx;
  player.activateBot = isBot;

  player.battlePointsData = completed.fifth ? mode.BattlePointsDataRef : softTutorialBattlePointsData;
  player.tierData = mode.TierDataContainer.GetTierDataRef(profile.nation);
  // Construction data and a recruiter set in the profile take precedence; the choice by nation,
  // bot and completed battles is only the fallback.
  player.constructionData = profile.constructionData
                                ? profile.constructionData
                                : mode.ConstructionDataContainer.Get(profile.nation, isBot, completed);
  player.recruiterConfig = profile.recruiterConfig ? profile.recruiterConfig
                                                   : RecruiterConfigContainer::Of(assets).GetRecruiterConfigRef(
                                                         profile.nation, isBot, completed);

  // Cards and deck modifiers are assigned here, which replaces whatever the lists held.
  // AddBuildingModifiers and FillGeneralInfo append to them and so must run afterwards.
  player.cards = GetCards(profile, hasUnitSkills);
  player.modifiers = GetDeckModifiers(profile, config);
  // The flag governs the modifiers alone; the building cards themselves are listed below in either
  // case.
  if (hasBuildingCards) AddBuildingModifiers(player, profile, config);
  player.defaultSquadIdHash = GetDefaultSquad(profile, config);
  player.buildingCards = GetBuildingCards(profile);
  player.buildingsModifiers = GetBuildingsModifier(profile, config);
  FillGeneralInfo(profile, player, context);
  return player;
}

std::vector<MetaModifiers> RuntimePlayerDataContainer::GetDeckModifiers(const IBattleProfileData& profile,
                                                                        const Config& config) {
  std::vector<MetaModifiers> all;
  // The entry is placed in the list first and mastery then changes it in place. Entry i belongs to
  // card i, and PrintMasteryModifiers relies on that.
  for (std::size_t i = 0; i < profile.cards.size(); ++i)
    ApplyMasteryModifiers(all.emplace_back(GetLevelModifiers(profile, i, config)),
                          config.cards.Get(profile.cards[i]).OrEmpty(), profile.cardMasteryLevels[i]);
  return all;
}

void RuntimePlayerDataContainer::PrintMasteryModifiers(const IBattleProfileData& profile, const Config& config) {
  const auto withMastery = GetDeckModifiers(profile, config);
  struct Entry {
    std::string unitId;
    MetaModifiers modifiers;
    void Visit(Fields& fields) {
      fields("unitId", unitId);
      fields("modifiers", modifiers);
    }
  };
  std::vector<Entry> before, after;
  for (std::size_t i = 0; i < profile.cards.size(); ++i) {
    // Worked out again without mastery, since GetDeckModifiers returns only the final values.
    before.push_back({profile.cards[i], GetLevelModifiers(profile, i, config)});
    after.push_back({profile.cards[i], withMastery[i]});
  }
  s_log.Warning("Player {0} modifiers before mastery: {1}", profile.name, ToLogJson(before, "unitId"));
  s_log.Warning("Player {0} modifiers after mastery: {1}", profile.name, ToLogJson(after, "unitId"));
}

void RuntimePlayerDataContainer::Visit(Fields& fields) {
  fields("softTutorialBattlePointsData", softTutorialBattlePointsData);
}

std::vector<std::string> GetLabelsFromSkillSpawnSquad(std::string_view generalId, const Config& config,
                                                      const lockstep::AssetDatabase& assets) {
  std::vector<std::string> cardIds;
  const auto* const skills = assets.Find(RuntimeConfigContainerAsset::Of(assets).Config.skillsContainer);
  if (!skills) return cardIds;
  for (const auto& skillId : config.generalCards.Get(generalId).OrEmpty().skillIds) {
    // Skills are matched by the hash of their id, as the container stores no text to compare here.
    // A skill that isn't listed, or whose data asset isn't found, is passed over without a log
    // entry.
    const auto info =
        std::ranges::find(skills->info, IdHash(skillId), [](const auto& one) { return one.skillConnector.idHashcode; });
    const auto* const skill = info == skills->info.end() ? nullptr : assets.Find(info->refSkillData);
    if (!skill || skill->type != simulation::SkillType::SpawnSquads) continue;
    // Repeated units are kept, so a card id can occur more than once in the result.
    for (const auto& unit : skill->units) cardIds.push_back(unit.metaConnector.id);
  }
  return cardIds;
}

}  // namespace game::battle
