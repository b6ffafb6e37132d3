// The player's progress in the step tutorial. It also answers for both tutorials whether one is completed.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <set>
#include <string>

#include "meta/server/of_player.h"
#include "platform/core/event.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "simulation/scenario/need.h"

namespace game {

class INewTutorialFacade;
class NeedEventSender;
struct TutorialStartData;
struct TutorialStepData;
enum class CheckpointType : std::uint8_t;

// Starts tutorials, shows their steps and moves from one to the next. It keeps the controller's current tutorial and
// step up to date.
class ITutorialStepRunner : public virtual Object {
 public:
  virtual bool TryActivateTutorial() = 0;
  virtual void ActivateTutorial(Ref<TutorialStartData> data, bool skipCompleteCheck) = 0;
  virtual void FinishCurrentTutorialImmediately(bool saveProgress) = 0;
  virtual void TryShowTutorialWidget(Ref<TutorialStepData> data, Ref<TutorialStepData> prevData) = 0;
  virtual bool IsHinting() const = 0;
};

class TutorialController final : public Object {
 public:
  TutorialController(std::shared_ptr<INewTutorialFacade> facade, std::shared_ptr<NeedEventSender> needEvents);

  static std::shared_ptr<TutorialController> Instance();  // null before Initialize has ended

  // False while there is no profile or no controller. With the flag, a player who has completed the last tutorial has
  // completed all.
  static bool IsCompleted(simulation::TutorialId id, bool checkLastTutorialCompleted);
  static bool IsAllTutorialsCompleted() { return IsCompleted(GetLastTutorialId(), true); }
  static simulation::TutorialId GetLastTutorialId();
  static bool IsMetaTutorial(simulation::TutorialId id);  // false of the tutorials that are battles
  // Saves the completion in the profile, and raises the event of it.
  static void Complete(simulation::TutorialId tutorialId);

  Task<> Initialize();  // from then on need events are heard
  void SetRunner(const std::shared_ptr<ITutorialStepRunner>& runner) { _runner = runner; }

  bool IsNewTutorialEnabled() const { return _isNewTutorialEnabled; }
  bool IsNewMetaTutorialEnabled() const { return _isNewMetaTutorialEnabled; }

  // Without a runner there are no steps, and these do nothing.
  bool TryActivateTutorial();  // says whether a step is current afterwards
  void ActivateTutorial(Ref<TutorialStartData> data, bool skipCompleteCheck);
  void FinishCurrentTutorialImmediately(bool saveProgress);
  void TryShowTutorialWidget(Ref<TutorialStepData> data, Ref<TutorialStepData> prevData);
  bool IsHinting() const;  // whether a finger points at something outside of all steps

  void SaveCheckpoint(CheckpointType checkpointType, const std::string& checkpoint);
  // Looks only at the checkpoints of this run, not at those in the profile.
  bool HasTutorialCheckpoint(const std::string& checkPoint) const { return _checkpoints->contains(checkPoint); }

  Event<simulation::TutorialId> TutorialCompleted;
  Ref<TutorialStartData> CurrentTutorial;
  Ref<TutorialStepData> CurrentTutorialStep;
  std::chrono::nanoseconds LastStepPassedSimulationTime{};  // since the start

 private:
  const std::shared_ptr<INewTutorialFacade> _facade;
  const std::shared_ptr<NeedEventSender> _needEvents;
  std::weak_ptr<ITutorialStepRunner> _runner;
  Subscription _openNeedEvents;
  OfPlayer<std::set<std::string>> _checkpoints;
  bool _isNewTutorialEnabled = false;
  bool _isNewMetaTutorialEnabled = false;
};

}  // namespace game
