// The states that show a batch of rewards, and decide what follows it.
#pragma once

#include <memory>
#include <string>

#include "platform/tasks/completion_source.h"
#include "ui/routes/reward_states.h"

namespace game {
class ChildStates;
class IFeatureControlSystem;
class PlayerTeam;
}  // namespace game

namespace game::reveals {

class MasteryOnboardingController;

struct RewardStatePayload {
  RewardScreenData Data;
};

// One of the two windows is a critical one, which no WindowState can have.
class RewardStateBase : public Implements<IStateController<RewardStatePayload>> {
 public:
  RewardStateBase(std::shared_ptr<Resolver> resolver, std::shared_ptr<ChildStates> childStates,
                  std::shared_ptr<IFeatureControlSystem> featureControlSystem,
                  std::shared_ptr<MasteryOnboardingController> masteryOnboardingController,
                  std::shared_ptr<PlayerTeam> team);

  Task<> OnStart(RewardStatePayload payload, ResourcesPtr, ChildrenPtr children, CancellationToken token) final;
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) final;
  Task<> OnStop(CancellationToken token) final;

 protected:
  virtual Task<> InitView(RewardScreenData data) = 0;
  virtual Task<> CloseView() = 0;
  virtual void OnAfterChildrenControllerShown() {}

  void OnClose();

 private:
  // The windows outlive the state, so what they are given holds it weakly.
  void Connect(RewardScreenData& data);
  Task<> RunChild(InstructionPtr reveal);
  InstructionPtr TryGetJokerState() const;

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<ChildStates> _childStates;
  const std::shared_ptr<IFeatureControlSystem> _featureControlSystem;
  const std::shared_ptr<MasteryOnboardingController> _masteryOnboardingController;
  const std::shared_ptr<PlayerTeam> _team;
  TaskCompletionSource<InstructionPtr> _stateResult;
  CancellationTokenSource _untilStop;
  ChildrenPtr _controllerChildren;
};

class LootboxRewardState final : public RewardStateBase {
 public:
  using RewardStateBase::RewardStateBase;

 private:
  Task<> InitView(RewardScreenData data) override;
  Task<> CloseView() override;
};

class PopupRewardState final : public RewardStateBase {
 public:
  using RewardStateBase::RewardStateBase;

 private:
  Task<> InitView(RewardScreenData data) override;
  Task<> CloseView() override;
  void OnAfterChildrenControllerShown() override { OnClose(); }  // The child has taken the popup's place.
};

}  // namespace game::reveals
