// Runs the step tutorial: starts tutorials when their conditions hold, and leads from step to step by need events.
#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "meta/needs/need_event_sender.h"
#include "meta/needs/need_param.h"
#include "meta/server/of_player.h"
#include "platform/assets/assets.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_step_data.h"
#include "tutorial/steps/map_controller.h"

namespace game {
class AuthenticatedEvent;
class ContainerBuilder;
enum class TutorialProgressState : std::uint8_t;
struct OnWindowClosed;
struct OnWindowOpened;
struct UIElementActivityChanged;
}  // namespace game

namespace game::tutorial {

// The start records in the order of their files.
class TutorialStorage final : public Object {
 public:
  // Has to be completed before StartDatas is read, which until then lacks records.
  Task<> Init();
  const std::vector<Ref<TutorialStartData>>& StartDatas() const { return _startData; }

 private:
  // Handles are kept for as long as the storage lives, those of disabled records included.
  std::vector<AssetHandle<TutorialStartData>> _loads;
  std::vector<Ref<TutorialStartData>> _startData;
};

class TutorialStepRunner final : public Implements<ITutorialStepRunner, INeedEventHandler> {
 public:
  explicit TutorialStepRunner(std::shared_ptr<TutorialController> controller) : _controller(std::move(controller)) {}
  Task<> Initialize();  // after the controller

  bool TryActivateTutorial() override;
  void ActivateTutorial(Ref<TutorialStartData> data, bool skipCompleteCheck) override;
  // Does nothing if no tutorial is current.
  void FinishCurrentTutorialImmediately(bool saveProgress) override;
  void TryShowTutorialWidget(Ref<TutorialStepData> data, Ref<TutorialStepData> prevData) override;
  bool IsHinting() const override;
  void CheckNeedEvent(simulation::NeedType type, const NeedParam* param) override;

 private:
  using Step = Ref<TutorialStepData>;

  Ref<TutorialStartData> SelectStart() const;
  static bool IsSkipped(const TutorialStepData& step);
  void PassOver(const TutorialStepData& step);
  // More than a query: steps passed over on the way are reported and save their checkpoints.
  Step GetNextStep(Step current);
  void ActivateStep(Step data, Step prevData);
  bool IsCompletedBy(const TutorialStepData& step, const NeedParamsCollection& events, bool isProgress) const;
  // ActivateStep or Forget has to follow, or elements stay hidden and the battle stays paused.
  void FinishStep(Step data, bool hasNextStep, bool sendEvent);
  static void HideGuidance();
  void GoOnOrFinish(Step finished);
  void Forget(Step last);
  void OnAuthenticated(const AuthenticatedEvent& event);
  void SaveCheckpointOf(const TutorialStepData& step) const;
  void Report(const std::string& step, TutorialProgressState progress) const;
  Task<> Tick();

  void OnOpened(const OnWindowOpened& event);
  void OnClosed(const OnWindowClosed& event);
  static void OnActivityChanged(const UIElementActivityChanged& event);

  const std::shared_ptr<TutorialController> _controller;
  TutorialStorage _storage;
  const std::shared_ptr<TutorialMapController> _map = New<TutorialMapController>();
  // What the current step has gathered; it decides both completion and the choice of the next
  // step.
  NeedEventsStorage _events;
  // Names already reported as passed over, which aren't reported again.
  std::set<std::string> _alreadyCompletedSteps;
  // Whether the last activated step paused the battle, so that Forget releases only what was held.
  bool _isHeld = false;
  // Lasts for one step, and is set only if there is battle input.
  Subscription _rectangleSelection;
  // Set only for tutorials that close with the battle. Forget ends it, as otherwise a later end of
  // the battle would finish a different tutorial.
  Subscription _onBattleEnd;
  LastPlayer _player;
};

void RegisterSteps(ContainerBuilder& builder);

}  // namespace game::tutorial
