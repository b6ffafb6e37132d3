// The screen that raises the rarity of one skill, step by step up to the highest.
#pragma once

#include <memory>

#include "features/skills/skill_upgrader.h"
#include "ui/states/basic_view_state.h"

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

class SkillRarityUpgradeState final : public BasicViewState<ISkillRarityUpgradeView, SkillRarityUpgradeStatePayload>,
                                      public virtual ISkillRarityUpgradeState {
 public:
  SkillRarityUpgradeState(std::shared_ptr<ISharedViewLoader<ISkillRarityUpgradeView>> loader,
                          std::shared_ptr<IUIContainer> container, std::shared_ptr<UnitSkillUpgrader> upgrader)
      : BasicViewState(std::move(loader), std::move(container)), _upgrader(std::move(upgrader)) {}

 private:
  Task<> SetInitialViewState(SkillRarityUpgradeStatePayload payload, Ref<ISkillRarityUpgradeView> view,
                             CancellationToken token) override;
  void SubscribeOnInput(Ref<ISkillRarityUpgradeView>) override {}
  void UnsubscribeOnInput(Ref<ISkillRarityUpgradeView>) override { ShowCurrent(true); }

  Task<> UpgradeRarity();
  void ShowCurrent(bool withDelta);

  const std::shared_ptr<UnitSkillUpgrader> _upgrader;
};

void RegisterSkillRarityUpgrade(ContainerBuilder& builder);

}  // namespace game::skills
