// The screen that raises the rarity of one skill, step by step up to the highest.
#pragma once

#include <memory>

#include "features/skills/skill_upgrader.h"
#include "ui/states/overlay_state.h"

namespace game::skills {

// The model is that of the screen below, which keeps it up to date with every upgrade.
struct SkillRarityUpgradeStatePayload {
  game::skills::SkillModel SkillViewModel;
};

class ISkillRarityUpgradeView : public Implements<IUISystem> {
 public:
  virtual void Construct(std::function<Task<>()> upgradeRarity) = 0;
  virtual Task<> Initialize(SkillModel current, SkillModel next, CancellationToken token) = 0;
  // Prepares the animation from the two skills as they are now.
  virtual Task<> InitializeUpgradeAnimation(CancellationToken token) = 0;
  virtual Task<> PlayRarityUpgradeAnimation(CancellationToken token) = 0;
};

class ISkillRarityUpgradeState : public Implements<IStateController<SkillRarityUpgradeStatePayload>> {};

class SkillRarityUpgradeState final : public OverlayState<ISkillRarityUpgradeView, ISkillRarityUpgradeState> {
 public:
  SkillRarityUpgradeState(std::shared_ptr<Resolver> resolver, std::shared_ptr<UnitSkillUpgrader> upgrader)
      : OverlayState(std::move(resolver)), _upgrader(std::move(upgrader)) {}

 private:
  Task<> Prepare(SkillRarityUpgradeStatePayload payload) override;
  void OnLeaving() override { ShowCurrent(true); }

  Task<> UpgradeRarity();
  void ShowCurrent(bool withDelta);
  Task<> ShowRarities();

  const std::shared_ptr<UnitSkillUpgrader> _upgrader;
  SkillModel _model;
  bool _isUpgrading = false;
};

void RegisterSkillRarityUpgrade(ContainerBuilder& builder);

}  // namespace game::skills
