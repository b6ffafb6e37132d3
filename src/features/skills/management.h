// The screen with all skills of one card, where players upgrade them and choose new ones.
//
//   co_await RunOver<ISkillManagementState>({card, keeper});
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "features/skills/skill_upgrader.h"
#include "features/skills/skill_view.h"
#include "ui/states/overlay_state.h"
#include "ui/widgets/hold_button.h"
#include "ui/widgets/progress_bars.h"

namespace game::skills {

struct SkillManagementStatePayload {
  std::shared_ptr<const game::skills::Card> Card;
  std::shared_ptr<UnitSkillViewModelKeeper> Keeper;  // holds the card's models, which this screen keeps up to date
  int IdxToScroll = -1;                              // the slot to begin at; otherwise the first new one
};

// Actions of a slot's buttons. One whose action is missing does nothing.
struct SkillActions {
  using Action = std::function<Task<>(int slotIdx)>;
  Action UpgradeLevel;
  Action UpgradeRarity;
  Action GoToSetSkill;
};

// One slot as a large card with its buttons.
class UnitSkillViewBig final : public UnitSkillView {
 public:
  void Construct(SkillActions actions) { _actions = std::move(actions); }
  void PlayLevelUpAnimation() { _animation->Play("LevelUp"); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void Show(const UnitSkillViewModel& model) override;

 private:
  void ShowSkill(const UnitSkillViewModel& model);
  void ShowWaitingSkills(const UnitSkillViewModel& model);
  Task<> Do(const SkillActions::Action& action) { return action ? action(Model().Idx) : CompletedTask(); }
  Task<> UpgradeLevel() { return Do(_actions.UpgradeLevel); }
  Task<> UpgradeRarity() { return Do(_actions.UpgradeRarity); }
  Task<> GoToSetSkill();

  Ref<Label> _idxText;
  Ref<Label> _nameText;
  Ref<Label> _descriptionText;
  Ref<Image> _rarityBack;
  Ref<Label> _rarityText;
  Ref<Label> _bigLevelText;
  Ref<IntegerSeparatedProgressBar> _levelProgress;
  Ref<Label> _levelUpCost;
  Ref<GameObject> _levelUpCurrency;
  Ref<Label> _notSetLockedDescriptionLine1Text;
  Ref<Label> _notSetLockedDescriptionLine2Text;
  Ref<Label> _rarityButtonText;
  Ref<UIButton> _upgradeLevelButton;
  Ref<UIButton> _upgradeRarityButton;
  std::vector<Ref<UIButton>> _goToSetSkillButtons;
  Ref<UIButtonStateApplier> _upgradeLevelButtonStateApplier;
  Ref<UIButtonStateApplier> _upgradeRarityButtonStateApplier;
  Ref<Animator> _animation;
  Ref<GameObject> _tutorialFinger;
  std::vector<Ref<Image>> _waitingSkills;  // what a locked slot will offer
  std::optional<std::vector<std::string>> _idsOfWaitingSkills;
  SkillActions _actions;
};

class ISkillManagementView : public Implements<IUISystem> {
 public:
  virtual void Construct(SkillActions actions) = 0;
  virtual Task<> Initialize(SkillModels models, CancellationToken token) = 0;
  virtual void PlayAnimation(int idx) = 0;
  virtual void AutoScrollToIdx(int idx, CancellationToken token) = 0;
};

class ISkillManagementState : public Implements<IStateController<SkillManagementStatePayload>> {};

class SkillManagementState final : public OverlayState<ISkillManagementView, ISkillManagementState> {
 public:
  SkillManagementState(std::shared_ptr<Resolver> resolver, std::shared_ptr<UnitSkillUpgrader> upgrader)
      : OverlayState(std::move(resolver)), _upgrader(std::move(upgrader)) {}

 private:
  bool CanShow(const SkillManagementStatePayload& payload) override;
  Task<> Prepare(SkillManagementStatePayload payload) override;
  void OnShown() override;
  void OnLeaving() override;
  Task<> Hide() override;

  const SkillModels& Models() const { return _payload.Keeper->GetModels(); }
  SkillModel Find(int idx) const;
  Task<> UpgradeLevel(int idx);
  Task<> UpgradeRarity(int idx);
  Task<> GoToSetScreen(int slotIdx);
  Task<> SendUpgrades();  // behind the waiting screen
  void OnUpgraded(int idx);
  void ShowProfile();
  void ShowBalance();
  void ShowDescriptions(bool withDelta);
  void UnmarkNew();

  const std::shared_ptr<UnitSkillUpgrader> _upgrader;
  SkillManagementStatePayload _payload;
  bool _showsGain = true;  // of the next level
};

void RegisterSkillManagement(ContainerBuilder& builder);

}  // namespace game::skills
