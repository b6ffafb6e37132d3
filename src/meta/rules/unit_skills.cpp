/*
 * Works out which skills a card may draw, how many slots it has open, and what rolls and upgrades
 * cost, all from the configuration's skill and card settings. Prices are only reported; the one
 * thing changed here is the skill handed to Upgrade. A gap in the configuration is logged and
 * comes back as an empty list, -1 or a default step, so callers must check the answer before they
 * charge for it.
 */
#include "meta/rules/unit_skills.h"

#include <algorithm>
#include <set>

#include "framework/logging/log_manager.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/reached_steps.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using protomodel::cards::Rarity;

const LoggerOf<UnitSkills> s_log;

// The number of skills must have an entry of its own in the table. Unlike the steps by level in
// OpenSlots, a count between two entries doesn't fall back to the lower one but gives -1.
int CostOfRoll(std::ptrdiff_t skills, const Config& config) {
  const auto* const cost =
      config.skillCollection.OrEmpty().settings.OrEmpty().rollCostBySkillsNumber.Find(static_cast<int>(skills));
  if (!cost) s_log.Error("Roll cost not found for next count: {0}", skills);
  return cost ? *cost : -1;
}

}  // namespace

std::vector<std::string> UnitSkills::AvailableIds(const Profile& profile, const Config& config, std::string_view cardId,
                                                  int slotIdx) {
  const auto& collection = config.skillCollection.OrEmpty();
  // A card may be listed in several content groups; the skills of all of them are candidates.
  std::set<std::string, std::less<>> groups;
  for (const auto& [id, group] : collection.contentGroups)
    if (std::ranges::count(group->units, cardId)) groups.insert(id);
  if (groups.empty()) {
    s_log.Error("Card id [{0}] not found in content groups", cardId);
    return {};
  }

  // Skills are collected from every slot of the card, so one that sits in another slot isn't
  // offered a second time.
  std::set<std::string, std::less<>> held;
  for (const auto& [slot, skill] : profile.inventory.OrEmpty().cards.Get(cardId).OrEmpty().skillBySlot)
    held.insert(skill->id);
  std::vector<std::string> ids;
  for (const auto& [id, skill] : collection.skills) {
    // A skill that lists no slots fits all of them.
    const bool isAllowed = skill->availableSlots.empty() || skill->availableSlots.Get(slotIdx);
    if (isAllowed && groups.contains(skill->contentGroupId) && !held.contains(id)) ids.push_back(id);
  }
  if (ids.empty()) s_log.Error("No skills found for content groups where card [{0}] is presented", cardId);
  return ids;
}

int UnitSkills::OpenSlots(const Card& card, const Config& config) {
  if (CardCollection::IsBuilding(card.id, config)) return 0;  // no skill fits them
  // The last step at or below the card's level counts: with steps at levels 3 and 6, a card of
  // level 5 gets the slots of level 3. Below the first step there are none.
  const auto settings = CardCollection::GetCardsSettings(card, config);
  const auto* const slots = settings ? FindReached(settings->skillsByLevel, card.level) : nullptr;
  return slots ? *slots : 0;
}

int UnitSkills::RollCost(const Card& card, const Config& config) {
  return CostOfRoll(
      std::ranges::count_if(card.skillBySlot, [](const auto& entry) { return !entry.second->id.empty(); }), config);
}

// With two entries in skillBySlot of which one has an empty id, RollCost looks up the price for 1
// and this one the price for 2.
int UnitSkills::ReRollCost(const Card& card, const Config& config) {
  return CostOfRoll(std::ssize(card.skillBySlot), config);
}

UnitSkills::Step UnitSkills::Upgrade(Skill& skill, UpgradeAction action, const Config& config) {
  const auto rarity = static_cast<Rarity>(skill.rarity);
  const bool isRarity = action == UpgradeAction::SkillRarityUp;
  // Tested before the settings are looked up, so the highest rarity is reported as such even if it
  // has no settings.
  if (isRarity && rarity >= Rarity::Legendary) return {UpgradeResult::MaxLevelReached};
  const auto& settings = config.skillCollection.OrEmpty().settings.OrEmpty().byRarity.Get(rarity);
  if (!settings) {
    s_log.Error("Unable to get skill settings for rarity [{0}]", rarity);
    return {};
  }
  if (!isRarity && skill.level >= settings->maxLevel) return {UpgradeResult::MaxLevelReached};
  // Only the price of a level can be missing, as rarityUpCost is a plain member of the settings. A
  // skill at level 3 pays the entry for 3 and becomes level 4.
  const auto* const cost = isRarity ? &settings->rarityUpCost : settings->upCostByCurrentLevel.Find(skill.level);
  if (!cost) {
    s_log.Error("Unable to get skill cost for next level. Current level is [{0}],  rarity [{1}]", skill.level, rarity);
    return {};
  }
  // The change comes after the last check that can fail. The price was taken for the old level or
  // rarity and isn't affected by it.
  ++(isRarity ? skill.rarity : skill.level);
  return {UpgradeResult::Success, *cost};
}

}  // namespace game
