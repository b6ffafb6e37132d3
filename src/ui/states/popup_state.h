// The base of the popups that the main menu brings up by itself.
#pragma once

#include "ui/routes/feature_control.h"
#include "ui/states/window_state.h"

namespace game {

// The way to the reveal; None when nothing was gained.
inline InstructionPtr RevealOf(Resolver& resolver, const GainedRewards& rewards) {
  if (rewards.addedItems.empty()) return StateMachineInstruction::None;
  return resolver.Resolve<IRewardStateResolver>()->Show(rewards);
}

// Goes back at once when it has nothing to show.
template <class TWindow, class TState = IStateController<>>
class PopupState : public WindowState<TWindow, TState, IOnDemandController<InstructionPtr>> {
 public:
  using WindowState<TWindow, TState, IOnDemandController<InstructionPtr>>::WindowState;

  InstructionPtr GetDefaultResult() final { return StateMachineInstruction::GoBack; }

 private:
  bool CoversScene() const final { return false; }
};

// Offers a state to the feature control whenever that says that it would run.
template <class TState>
class OnDemandFeature : public Implements<IPrioritizingFeature> {
 public:
  OnDemandFeature(std::shared_ptr<Resolver> resolver, std::string featureName, typename TState::Payload payload = {})
      : _resolver(std::move(resolver)), _featureName(std::move(featureName)), _payload(std::move(payload)) {}

  std::string FeatureName() const final { return _featureName; }
  InstructionPtr TryGetStateMachineInstruction() final {
    return _resolver->Resolve<TState>()->ShouldControllerRun() ? GoTo<TState>(_resolver, _payload) : nullptr;
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
  const std::string _featureName;
  const typename TState::Payload _payload;
};

}  // namespace game
