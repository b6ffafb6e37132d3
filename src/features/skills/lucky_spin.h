// The wheel that reveals a random skill, and lets the player choose between that and the one he had.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "features/skills/skill_payments.h"
#include "ui/states/overlay_state.h"

namespace game::skills {

struct SpunSkill {
  std::string Id;  // empty for no skill
  game::skills::Rarity Rarity = Rarity::NoRarity;
};

struct UnitSkillLuckySpinStatePayload {
  std::string CardId;
  int SkillIdx = 0;
  int Level = DefaultSkillLevel;
  SpunSkill TargetSkill;    // that the backend has drawn
  SpunSkill PreviousSkill;  // in the slot
};

struct UnitSkillLuckySpinItemModel {
  std::string IconAddress;
  std::string TriggerIconAddress;
  Rarity ShownRarity{};
};

struct UnitSkillLuckySpinRewardModel {
  SpunSkill Skill;
  std::string Name;
  std::string Description;
  std::string IconAddress;
  std::string TriggerIconAddress;
  std::function<Task<>()> OnSelect;
};

struct UnitSkillLuckySpinViewModel {
  int Level = DefaultSkillLevel;
  std::vector<UnitSkillLuckySpinItemModel> Items;
  UnitSkillLuckySpinItemModel TargetItem;
  UnitSkillLuckySpinRewardModel NewSkillModel;
  UnitSkillLuckySpinRewardModel OldSkillModel;  // without a skill there is nothing to choose
  std::function<Task<>()> ReRoll;
};

class IUnitSkillLuckySpinView : public Implements<IUISystem> {
 public:
  virtual Task<> Initialize(UnitSkillLuckySpinViewModel model, CancellationToken token) = 0;
  virtual void SetReRollPrice(const std::string& cost, bool canPay) = 0;
  virtual void RunRoulette() = 0;
};

// Only the choice of a skill leads out.
class IUnitSkillLuckySpinState : public Implements<IStateController<UnitSkillLuckySpinStatePayload>> {};

class UnitSkillLuckySpinState final : public OverlayState<IUnitSkillLuckySpinView, IUnitSkillLuckySpinState> {
 public:
  static constexpr int MaxItemsInRoulette = 30;

  using OverlayState::OverlayState;

 private:
  Task<> Prepare(UnitSkillLuckySpinStatePayload payload) override;
  // The wheel turns from when it is seen.
  void OnShown() override { Window->RunRoulette(); }
  void OnCloseClick() override {}

  Task<> InitializeView();
  UnitSkillLuckySpinRewardModel MakeReward(const SpunSkill& skill, std::function<Task<>()> onSelect) const;
  bool HasSpunElsewhere() const;
  int ReRollCost() const;
  void UpdateReRollPrice();
  Task<> ReRoll();
  bool HoldsNewSkill() const;
  Task<> SelectNewSkill();
  Task<> SelectOldSkill();
  void Finish();

  UnitSkillLuckySpinStatePayload _payload;  // with the skills of the last turn
};

void RegisterLuckySpin(ContainerBuilder& builder);

}  // namespace game::skills
