/*
 * Looks up skill modifiers by level and builds the general that a battle uses, from the profile
 * and configuration that MetaServer holds at the moment. The level lookups all go through
 * FindSkill, which logs an unknown id once, so that its callers just return their neutral answer.
 * GetGeneral finds the id through nation, preset and deck, then reads the fixed data from the
 * configuration and the level from the inventory.
 */
#include "meta/server/general_lookups.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/rules/reached_steps.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/math/floating.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "simulation/skills/general.h"

namespace game {
namespace {

using protomodel::config::Config;
using simulation::General;
using ModifierByLevel = protomodel::Map<std::int32_t, double>;

const LoggerOf<MetaServer> s_log;

// The modifiers of a skill in this section of the configuration. Null, and a line in the log, when there is no such
// skill.
template <auto Section>
std::shared_ptr<const ModifierByLevel> FindSkill(std::string_view id) {
  const auto config = MetaServer::Config();
  const auto skill = config ? ((*config).*Section).Get(id).Hold() : nullptr;
  if (!skill) s_log.Error("Card settings for id {0} not found", id);
  // The result points at the map inside the skill but shares ownership of the skill, so it stays
  // valid even if a response replaces the configuration meanwhile.
  return skill ? std::shared_ptr<const ModifierByLevel>(skill, &skill->modifierByLevel) : nullptr;
}
constexpr auto FindGeneralSkill = FindSkill<&Config::skillConfigs>;
constexpr auto FindPassiveSkill = FindSkill<&Config::passiveSkillsConfigs>;

double ModifierAt(const std::shared_ptr<const ModifierByLevel>& modifiers, int level) {
  // The missing skill is already in the log. 1 leaves a value unchanged when multiplied by it.
  if (!modifiers) return 1;
  if (const auto* const modifier = FindReached(*modifiers, level)) return *modifier;
  s_log.Error("Level modifier for card level {0} not found", level);
  return 1;
}

// The searches for a first or next level need ascending order, which they get from this sorted
// copy and not from the map.
std::vector<std::pair<int, double>> ByLevel(const ModifierByLevel& modifiers) {
  std::vector<std::pair<int, double>> sorted(modifiers.begin(), modifiers.end());
  std::ranges::sort(sorted, {}, &std::pair<int, double>::first);
  return sorted;
}

// An empty slot when the skill doesn't act at the general's level.
simulation::GeneralPassiveSkill MakePassiveSkill(const Config& config, const std::string& id, int level) {
  const auto skill = config.passiveSkillsConfigs.Get(id).Hold();
  if (!skill) {
    s_log.Error("[MetaServer] cannot find passive Skill with id: {0}", id);
    return {};
  }
  const auto* const modifier = FindReached(skill->modifierByLevel, level);
  if (!modifier) {
    s_log.Error("[MetaServer] cannot find ModifierByLevel for passive skill {0} for general level: {1}", id, level);
    return {};
  }
  // A modifier of 0 is how the table marks levels at which the skill isn't active yet, so this is
  // no error and isn't logged.
  if (*modifier <= 0) return {};
  return {IdHash(id), lockstep::ToFP(*modifier)};
}

}  // namespace

double GeneralLookups::GetGeneralSkillLevelModifier(std::string_view id, int level) {
  return ModifierAt(FindGeneralSkill(id), level);
}
double GeneralLookups::GetPassiveSkillLevelModifier(std::string_view id, int level) {
  return ModifierAt(FindPassiveSkill(id), level);
}

// Counts the entries of the table, which equals the highest level only if the levels run from 1
// without gaps.
int GeneralLookups::GetGeneralSkillLevelsCount(std::string_view id) {
  const auto modifiers = FindGeneralSkill(id);
  return modifiers ? static_cast<int>(modifiers->size()) : 1;
}
int GeneralLookups::GetGeneralPassiveSkillLevelsCount(std::string_view id) {
  const auto modifiers = FindPassiveSkill(id);
  return modifiers ? static_cast<int>(modifiers->size()) : 1;
}

GeneralLookups::FoundLevel GeneralLookups::GetFirstModifiedPassiveSkillLevel(std::string_view id) {
  const auto modifiers = FindPassiveSkill(id);
  if (!modifiers) return {};
  // With 0 at levels 1 and 2 and 0.1 at level 3, the answer is 3. If no modifier is above 0, the
  // answer is level 1 with isFound false.
  for (const auto& [level, modifier] : ByLevel(*modifiers))
    if (modifier > 0) return {level, true};
  return {};
}

GeneralLookups::FoundLevel GeneralLookups::GetNextPassiveUnlockedLevel(std::string_view id, int currentLevel) {
  const auto modifiers = FindPassiveSkill(id);
  // The current level needs an entry of its own here; a level between or beyond the entries is
  // answered with not found.
  if (!modifiers || !modifiers->Find(currentLevel)) return {};
  // Each level is compared with the one just before it. With 0.1 at levels 3 and 4 and 0.2 at
  // level 5, a search from 3 passes over 4 and returns 5.
  auto before = *modifiers->Find(currentLevel);
  for (const auto& [level, modifier] : ByLevel(*modifiers)) {
    if (level <= currentLevel) continue;
    if (modifier > before) return {level, true};
    before = modifier;
  }
  return {};
}

General GeneralLookups::GetGeneral(std::shared_ptr<protomodel::player::Profile> overrideProfile,
                                   const std::string& overrideGeneralCardId) {
  const auto profile = overrideProfile ? overrideProfile : MetaServer::Profile();
  if (!profile) {
    s_log.Error("Unable to get deck modifiers: profile is null");
    return {};
  }
  const auto config = MetaServer::Config();
  if (!config) {
    s_log.Error("Unable to get deck modifiers: config is null");
    return {};
  }
  const auto& inventory = profile->inventory.OrEmpty();
  const auto& decks = inventory.deckSet.OrEmpty();
  // The path to the deck is the selected nation, then that nation's selected preset. A gap at any
  // step ends as a missing deck.
  const auto& presets = decks.byNation.Get(decks.selected).OrEmpty();
  const auto deck = presets.byIndex.Get(presets.selectedIndex).Hold();
  // A deck is needed only to learn the general's id, so a named general works without one.
  if (!deck && overrideGeneralCardId.empty()) {
    s_log.Error("The selected nation {0} has no deck", decks.selected);
    return {};
  }
  const auto id = overrideGeneralCardId.empty() ? std::string(deck->generalCardId) : overrideGeneralCardId;
  // A deck without a general is a normal state and gives the general of zeros without a log entry.
  if (id.empty()) return {};
  const auto card = config->generalCards.Get(id).Hold();
  if (!card) {
    s_log.Error("[MetaServer] cannot find general card with id: {0}", id);
    return {};
  }

  const auto& owned = inventory.generals.Get(id);
  // A general that the player doesn't own is built as if at level 1.
  General general{IdHash(id), owned ? owned->level : 1, {}, {}};
  // The general has a fixed number of places; further ids in the configuration are dropped.
  for (std::size_t i = 0; i < std::min(card->skillIds.size(), general.skillIds.size()); ++i)
    general.skillIds[i] = IdHash(card->skillIds[i]);
  // Each passive skill keeps its position: one that is unknown or inactive leaves its place empty,
  // and later ones don't move up.
  for (std::size_t i = 0; i < std::min(card->passiveSkillsIds.size(), general.passiveSkills.size()); ++i)
    general.passiveSkills[i] = MakePassiveSkill(*config, card->passiveSkillsIds[i], general.level);
  return general;
}

}  // namespace game
