#pragma once

#include <memory>

#include "meta/server/of_player.h"
#include "platform/core/cancellation.h"
#include "platform/core/subscription.h"
#include "services/guidance/tutorial_facade.h"
#include "services/guidance/tutorials_config.h"

namespace game::tutorial {

class StateGraphHost;

// Runs the lobby's tutorials one after another, without those that the player has completed. A graph says by an event
// that its tutorial is over, and so does a login after the player has completed it on another device. It lives through
// battles, and takes its hints away meanwhile.
class MetaTutorialController final : public Implements<IMetaTutorialController> {
 public:
  Task<> StartTutorial(const AllMetaTutorialsData* allData) override;
  Task<> LoadSpecificMetaTutorial(const AllMetaTutorialsData* allData, int index) override;
  void SkipCurrentMetaTutorial() override { CompleteTutorial(); }
  simulation::TutorialId CurrentTutorialId() const override { return _currentTutorialId; }

 private:
  const MetaTutorialData* GetNextTutorial() const;  // null when none is left
  Task<> LoadNextOrClear();
  Task<> StartGraph(const MetaTutorialData& data);
  void CompleteTutorial();
  Task<> GoOn();
  void ReleaseStateMachine();

  const AllMetaTutorialsData* _metaTutorialData = nullptr;
  simulation::TutorialId _currentTutorialId{};  // 0 while none runs
  LastPlayer _player;
  Ref<StateGraphHost> _host;
  CancellationTokenSource _loading;
  Subscription _finish;
  Subscription _onLogin;
};

}  // namespace game::tutorial
