// The slots of a card's skills as all skill screens show them.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "features/skills/skill_rules.h"
#include "platform/core/event.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"
#include "protomodel/cards/card.proto.h"

namespace game::skills {

using protomodel::cards::Card;
using SkillsBySlot = decltype(Card::skillBySlot);

enum class UnitSkillViewState : std::uint8_t { Locked, NotSet, Set };

// Opens the screen that offers skills for an empty slot.
using GoToAvailableSkills = std::function<Task<>(int slotIdx)>;

// One slot. Views show the same object and follow it, so raise the event after you have changed its fields.
struct UnitSkillViewModel final : Object {
  Event<> Changed;

  int Idx = 0;
  std::string CardId;
  UnitSkillViewState State = UnitSkillViewState::Locked;
  int UnlocksAtUnitLevel = 0;  // of a locked slot; 0 when no level opens it
  bool IsNew = false;          // open, empty, and not seen yet
  bool RunTutorialOnElement = false;
  GoToAvailableSkills GoToAvailableSkillsWithScroll;

  // The skill, if there is one.
  std::string Id;
  std::string Name;
  std::string Description;
  std::string IconAddress;
  std::string TriggerIconAddress;  // empty when it has none
  game::skills::Rarity Rarity{};
  int Level = 0;
  int MaxLevel = 0;
  UnitSkillViewUpgradeAvailability UpgradeAvailability{};
  int LevelUpgradeCost = 0;
  int RarityUpgradeCost = 0;

  bool Can(UnitSkillViewUpgradeAvailability flag) const { return HasFlagNoBoxing(UpgradeAvailability, flag); }
};
using SkillModel = std::shared_ptr<UnitSkillViewModel>;
using SkillModels = std::vector<SkillModel>;  // in the order of the slots

struct UnitSkillsViewModel {
  std::shared_ptr<const game::skills::Card> Card;
  SkillModels SkillViewModels;
  bool CanRunSkillTutorial = false;
};

// Remembers on this device which open slots the player has seen.
struct UnitSkillNewSlotCache {
  static bool IsNewSlot(std::string_view cardId, int idx);
  static void RemoveNewMark(std::string_view cardId, int idx);
};

// Makes the models of one card at a time, and brings them up to date. Every screen that asks for one gets its own.
class UnitSkillViewModelKeeper final : public Object {
 public:
  static constexpr int SkillsCount = 10;  // the most that are shown

  const std::shared_ptr<const Card>& InitializedCard() const { return _card; }
  const SkillModels& GetModels() const { return _models; }

  // Sets the action of a tap on an empty slot, from the next models on.
  void SetGoToAvailableSkills(GoToAvailableSkills action) { _goToAvailableSkills = std::move(action); }
  // From the profile. Changes nothing and gives false when the player lacks the card.
  bool TryUpdateSkillViewModels(const std::string& cardId);
  // From skills and points that may be ahead of the profile. The models of a card that stays are kept.
  void PrepareModels(const Card& card, const SkillsBySlot& skillsBySlot, std::int64_t skillPoints);
  void UpdateUpgradeAvailabilityModels(std::int64_t skillPoints);

  // A model of its own that shows the skill one rarity higher.
  static SkillModel GetModelForNextRarity(const UnitSkillViewModel& source);

 private:
  std::shared_ptr<const Card> _card;
  SkillModels _models;
  GoToAvailableSkills _goToAvailableSkills;
};

// What the upgrades of the model's skill cost, and which of them can be paid.
void ShowUpgrades(UnitSkillViewModel& model, std::int64_t skillPoints);
// The text for the model's level and rarity; the next level's gain is left out where there is no next level.
void ShowDescription(UnitSkillViewModel& model, bool withDelta);

}  // namespace game::skills
