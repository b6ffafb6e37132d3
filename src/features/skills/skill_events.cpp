/*
 * Reports to analytics what players spend on skills, and decides whether the skill tutorial may
 * start. Purchases, spins and rerolls name a slot, whose skill is looked up in the profile, so the
 * profile must already contain that skill when they are sent. Level and rarity upgrades bring the
 * skill along instead. The tutorial checks are static functions, which a small provider class
 * passes on to users of the container.
 */
#include "features/skills/skill_events.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/inventory/inventory.h"
#include "services/guidance/tutorial_controller.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/higher_services.h"

namespace game::skills {
namespace {

const LoggerOf<class SkillPointsSpentEventFacade> s_log;

void Send(NonItemGainType type, const std::string& cardId, const Skill& skill, int spendAmount) {
  ZellAnalytics::ItemSpent(
      {ToString(SkillCurrency), spendAmount, ItemSpendItemType::currency}, type,
      {.skillPointSpendInfo = SkillPointSpendInfo{cardId, skill.id, static_cast<Rarity>(skill.rarity), skill.level}});
}

void SendForSlot(NonItemGainType type, const std::string& cardId, int slotIdx, int spendAmount) {
  // Kept in a variable for the whole function, since card and skill below are references into the
  // profile.
  const auto profile = MetaServer::Profile();
  const auto& card = profile->inventory.OrEmpty().cards.Get(cardId);
  if (!card) return s_log.Warning("Failed to find card by id {0}", cardId);
  const auto& skill = card->skillBySlot.Get(slotIdx);
  // Without a card or a skill in the slot only a warning is logged and no event goes out.
  if (!skill) return s_log.Warning("Failed to find skill by slot index {0}", slotIdx);
  Send(type, cardId, *skill, spendAmount);
}

int MinUnitLevel() { return MetaServer::Config()->skillCollection.OrEmpty().settings.OrEmpty().minUnitLvlForFtue; }

class TutorialOfCardSlots final : public Implements<ISkillTutorialProvider> {
 public:
  bool CanStartTutorial() override { return SkillTutorialProvider::CanStartTutorial(); }
  bool IsCardEligibleForTutorial(const protomodel::cards::Card& card) override {
    return SkillTutorialProvider::IsCardEligibleForTutorial(card);
  }
};

bool HasSkill(const protomodel::cards::Card& card) {
  // A slot can have an entry and still be empty, so the skill's id decides and not the presence of
  // the entry.
  return std::ranges::any_of(card.skillBySlot, [](const auto& entry) { return !entry.second.OrEmpty().id.empty(); });
}

}  // namespace

void SendSkillPurchaseEvent(const std::string& cardId, int slotIdx, int spendAmount) {
  SendForSlot(NonItemGainType::SkillPurchase, cardId, slotIdx, spendAmount);
}
void SendSpinSkillEvent(const std::string& cardId, int slotIdx, int spendAmount) {
  SendForSlot(NonItemGainType::Spin, cardId, slotIdx, spendAmount);
}
void SendSpinRerollEvent(const std::string& cardId, int slotIdx, int spendAmount) {
  SendForSlot(NonItemGainType::SpinReroll, cardId, slotIdx, spendAmount);
}
void SendSkillLevelUpgradeEvent(const std::string& cardId, const Skill& skill, int spendAmount) {
  // The skill is reported as the caller passes it, so the caller decides whether its level is the
  // one before or after the upgrade.
  Send(NonItemGainType::SkillLevelUpgrade, cardId, skill, spendAmount);
}
void SendSkillRarityUpgradeEvent(const std::string& cardId, const Skill& skill, int spendAmount) {
  Send(NonItemGainType::SkillRarityUpgrade, cardId, skill, spendAmount);
}

bool SkillTutorialProvider::CanStartTutorial() {
  const auto tutorial = TutorialController::Instance();
  // Without a tutorial controller only the feature flag counts; with one, a running tutorial or a
  // visible hint blocks the start.
  if (!GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::enableUnitSkills) ||
      (tutorial && (tutorial->CurrentTutorial || tutorial->IsHinting())))
    return false;
  const auto profile = MetaServer::Profile();
  const auto& cards = profile->inventory.OrEmpty().cards;
  // Each of these rules the tutorial out alone: its checkpoint has been passed, there is no skill
  // currency to spend, or some card already has a skill.
  if (std::ranges::count(profile->clientInfo.OrEmpty().passedTutorialCheckpoints, ShowSkillWindowCheckpoint) ||
      profile->GetCurrencyAmount(SkillCurrency) <= 0 ||
      std::ranges::any_of(cards, [](const auto& entry) { return HasSkill(*entry.second); }))
    return false;
  // One card is enough: with a minimum of 5, levels 3 and 5 allow the tutorial, while 3 and 4 do
  // not.
  return std::ranges::any_of(cards, [](const auto& entry) { return entry.second->level >= MinUnitLevel(); });
}

bool SkillTutorialProvider::IsCardEligibleForTutorial(const protomodel::cards::Card& card) {
  // Looks at this card alone and repeats none of the checks in CanStartTutorial, so a caller needs
  // both answers.
  return MetaServer::Profile()->IsCardInInventory(card.id) && card.level >= MinUnitLevel();
}

void RegisterSkillTutorial(ContainerBuilder& builder) {
  builder.Register<TutorialOfCardSlots>(Lifetime::Singleton).As<ISkillTutorialProvider>();
}

}  // namespace game::skills
