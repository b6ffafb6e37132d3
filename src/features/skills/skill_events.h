// Analytics events of spent skill points, and the moment at which the tutorial of skills may begin.
#pragma once

#include <string>

#include "features/skills/skill_rules.h"
#include "platform/core/container.h"
#include "protomodel/cards/card.proto.h"

namespace game::skills {

// These report the skill that the profile has in the slot by now.
void SendSkillPurchaseEvent(const std::string& cardId, int slotIdx, int spendAmount);
void SendSpinSkillEvent(const std::string& cardId, int slotIdx, int spendAmount);
void SendSpinRerollEvent(const std::string& cardId, int slotIdx, int spendAmount);

// The skill is as it is after the upgrade.
void SendSkillLevelUpgradeEvent(const std::string& cardId, const Skill& skill, int spendAmount);
void SendSkillRarityUpgradeEvent(const std::string& cardId, const Skill& skill, int spendAmount);

// A checkpoint of the profile, which the list of skills sets when it opens.
inline constexpr std::string_view ShowSkillWindowCheckpoint = "show_skill_window";

// Asks for a player who can buy his first skill, and for a card that can get it.
struct SkillTutorialProvider {
  static bool CanStartTutorial();
  static bool IsCardEligibleForTutorial(const protomodel::cards::Card& card);
};
void RegisterSkillTutorial(ContainerBuilder& builder);  // for the card slots

}  // namespace game::skills
