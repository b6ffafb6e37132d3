// The facade of the tutorial that is driven by graphs: chapter battles, soft tutorials and the lobby's tutorials.
#pragma once

#include <cstdint>

#include "platform/core/event.h"
#include "platform/core/object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"

namespace protomodel::player {
struct Profile;
}

namespace game {

namespace simulation {
enum class TutorialId : std::int32_t;
}
class ContainerBuilder;
struct AllMetaTutorialsData;
struct TutorialScenario;

struct NewTutorialStatus {
  bool IsNewFtueEnabled = false;  // chapters and soft tutorials run in place of the step tutorial's battles
  bool IsMetaEnabled = false;     // the lobby's tutorials run
  bool IsBootcampEnabled = false;
};

class INewTutorialFacade : public virtual Object {
 public:
  virtual Task<NewTutorialStatus> GetNewTutorialRunStatus() = 0;

  // Both say whether they have started a battle.
  virtual Task<bool> TryLoadFirstTutorial() = 0;
  virtual Task<bool> TryLoadSoftTutorial(int battlesWon) = 0;
  virtual Task<> LoadMissionController(int index) = 0;
  virtual Task<bool> IsSwitchToBootcampOnBattlesManagerOpen(std::shared_ptr<protomodel::player::Profile> profile) = 0;

  // Starts the next one that the player hasn't completed, unless it runs already: it lives through battles. When none
  // is left, the missions come.
  virtual Task<> LoadMetaTutorial() = 0;
  virtual Task<> LoadSpecificMetaTutorial(int index) = 0;
  virtual void SkipCurrentMetaTutorial() = 0;
  virtual bool IsMetaTutorialInProgress(simulation::TutorialId tutorialId) = 0;
  virtual bool IsMetaTutorialInProgress() = 0;
};

// These two run the graphs. The facade asks for them only when the configuration names something for them to run.
class ITutorialScenarioLoader : public virtual Object {
 public:
  virtual Task<> LoadScenario(Ref<TutorialScenario> scenario, int index, bool isSoftTutorial) = 0;
  virtual Task<> LoadMission(std::string graph) = 0;
};

class IMetaTutorialController : public virtual Object {
 public:
  Event<> NoneLeft;  // the player has completed all, now or before

  virtual Task<> StartTutorial(const AllMetaTutorialsData* allData) = 0;
  virtual Task<> LoadSpecificMetaTutorial(const AllMetaTutorialsData* allData, int index) = 0;
  virtual void SkipCurrentMetaTutorial() = 0;
  virtual simulation::TutorialId CurrentTutorialId() const = 0;  // 0 while none runs
};

// The facade, the step tutorial's controller and the bus of need events.
void RegisterGuidance(ContainerBuilder& builder);

}  // namespace game
