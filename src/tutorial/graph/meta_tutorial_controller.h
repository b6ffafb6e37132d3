#pragma once

#include <memory>

#include "platform/core/cancellation.h"
#include "platform/core/subscription.h"
#include "services/guidance/tutorial_facade.h"
#include "services/guidance/tutorials_config.h"

namespace game::tutorial {

class StateGraphHost;

// Runs the lobby's tutorials one after another, without those that the player has completed. A graph says by an event
// that its tutorial is over. None runs outside of the lobby, where its hints would stand over a battle.
class MetaTutorialController final : public Implements<IMetaTutorialController> {
 public:
  Task<> StartTutorial(const AllMetaTutorialsData* allData) override;
  Task<> LoadSpecificMetaTutorial(const AllMetaTutorialsData* allData, int index) override;
  void HoldMetaTutorial() override { ReleaseStateMachine(); }
  void SkipCurrentMetaTutorial() override { CompleteTutorial(); }
  simulation::TutorialId CurrentTutorialId() const override { return _currentTutorialId; }

 private:
  const MetaTutorialData* GetNextTutorial() const;  // null when none is left
  Task<> LoadNextOrClear();
  Task<> StartGraph(const MetaTutorialData& data);
  void CompleteTutorial();
  void ReleaseStateMachine();

  const AllMetaTutorialsData* _metaTutorialData = nullptr;
  simulation::TutorialId _currentTutorialId{};  // 0 while none runs
  Ref<StateGraphHost> _host;
  CancellationTokenSource _loading;
  Subscription _finish;
};

}  // namespace game::tutorial
