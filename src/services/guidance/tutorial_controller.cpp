/*
 * Answers whether tutorials are completed, records completions and checkpoints, and passes
 * requests for steps on to a runner. Initialize has to finish first: it reads the flags and
 * publishes the instance that the static methods look up. Completion combines the player's profile
 * with those flags. The runner is held weakly and locked for each call, so it may come and go
 * while the controller lives.
 */
#include "services/guidance/tutorial_controller.h"

#include <algorithm>

#include "meta/needs/need_event_sender.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_facade.h"
#include "services/guidance/tutorial_step_data.h"

namespace game {
namespace {

using simulation::TutorialId;

// IsMetaTutorial treats every id outside this list as a meta tutorial. A new battle tutorial has
// to be added here, or IsCompleted won't count it as done when the new tutorial is enabled.
constexpr TutorialId kBattleTutorials[] = {TutorialId::FirstBattle, TutorialId::FTUE2, TutorialId::ThirdBattle,
                                           TutorialId::FourthBattle, TutorialId::FifthBattle};

// Weak, so it doesn't prolong the controller's life; Instance returns null again once the owner
// lets go.
std::weak_ptr<TutorialController> s_instance;

}  // namespace

TutorialController::TutorialController(std::shared_ptr<INewTutorialFacade> facade,
                                       std::shared_ptr<NeedEventSender> needEvents)
    : _facade(std::move(facade)), _needEvents(std::move(needEvents)) {}

std::shared_ptr<TutorialController> TutorialController::Instance() { return s_instance.lock(); }

Task<> TutorialController::Initialize() {
  const auto status = co_await _facade->GetNewTutorialRunStatus();
  _isNewTutorialEnabled = status.IsNewFtueEnabled;
  _isNewMetaTutorialEnabled = status.IsMetaEnabled;
  // Published only after the flags are set, so whoever gets an instance from here also sees the
  // answers of the facade.
  s_instance = SharedOf(this);
  _openNeedEvents = _needEvents->Open();
}

bool TutorialController::IsCompleted(TutorialId id, bool checkLastTutorialCompleted) {
  const auto controller = Instance();
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  if (!controller || !profile) return false;
  // The new tutorial replaces the battle ones, so they count as completed whatever the profile
  // says. With the flag on, FTUE2 gives true even for a new player, while a meta tutorial still
  // goes on to the profile.
  if (controller->_isNewTutorialEnabled && !IsMetaTutorial(id)) return true;
  return profile->IsTutorialCompleted(static_cast<int>(id)) ||
         (checkLastTutorialCompleted && profile->IsTutorialCompleted(static_cast<int>(GetLastTutorialId())));
}

TutorialId TutorialController::GetLastTutorialId() {
  const auto config = MetaServer::ConfigThatAvailableAfterInitialize();
  const auto named = config ? ParseEnum<TutorialId>(config->common.OrEmpty().lastTutorialId, true) : std::nullopt;
  // Used both when there is no configuration yet and when its name matches no TutorialId.
  return named.value_or(TutorialId::FifthBattle);
}

bool TutorialController::IsMetaTutorial(TutorialId id) { return std::ranges::count(kBattleTutorials, id) == 0; }

void TutorialController::Complete(TutorialId tutorialId) {
  const auto id = static_cast<int>(tutorialId);
  // Guards only against a second entry in the list. The event and the need event below go out even
  // if the tutorial was completed before, so listeners must bear repeats.
  if (!MetaServer::Profile()->IsTutorialCompleted(id))
    MetaServer::ModifyClientInfo([id](auto& clientInfo) { clientInfo.completedTutorials.push_back(id); });
  if (const auto controller = Instance()) controller->TutorialCompleted.Raise(tutorialId);
  NeedEventSender::SendNeedEvent(simulation::NeedType::TutorialPassed);
}

bool TutorialController::TryActivateTutorial() {
  // The locked pointer keeps the runner alive for the whole call, even if the call makes its owner
  // release it. The methods below do the same.
  const auto runner = _runner.lock();
  return runner && runner->TryActivateTutorial();
}

void TutorialController::ActivateTutorial(Ref<TutorialStartData> data, bool skipCompleteCheck) {
  if (const auto runner = _runner.lock()) runner->ActivateTutorial(data, skipCompleteCheck);
}

void TutorialController::FinishCurrentTutorialImmediately(bool saveProgress) {
  if (const auto runner = _runner.lock()) runner->FinishCurrentTutorialImmediately(saveProgress);
}

void TutorialController::TryShowTutorialWidget(Ref<TutorialStepData> data, Ref<TutorialStepData> prevData) {
  if (const auto runner = _runner.lock()) runner->TryShowTutorialWidget(data, prevData);
}

bool TutorialController::IsHinting() const {
  const auto runner = _runner.lock();
  return runner && runner->IsHinting();
}

void TutorialController::SaveCheckpoint(CheckpointType checkpointType, const std::string& checkpoint) {
  switch (checkpointType) {
    case CheckpointType::SavedDuringTutorial: _checkpoints->insert(checkpoint); return;
    case CheckpointType::SavedInProfile:
      // The profile keeps a list, not a set, so duplicates are ruled out here. The lambda has its
      // own copy of the string and doesn't depend on the caller's.
      if (std::ranges::count(MetaServer::Profile()->clientInfo.OrEmpty().passedTutorialCheckpoints, checkpoint) == 0)
        MetaServer::ModifyClientInfo(
            [checkpoint](auto& clientInfo) { clientInfo.passedTutorialCheckpoints.emplace_back(checkpoint); });
      return;
  }
  // Reached only by a value without a case above, since both cases return.
  throw ArgumentOutOfRangeException("checkpointType");
}

}  // namespace game
