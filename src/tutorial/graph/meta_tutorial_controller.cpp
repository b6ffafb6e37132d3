/*
 * Goes through the list of tutorials in order and runs the first that the profile does not mark as
 * completed. LoadNextOrClear picks it and StartGraph gives it a new object with a host; the
 * graph's finish event or a skip then leads to CompleteTutorial, which waits a frame and picks
 * again. _currentTutorialId ties these together, as a pick that finds the same tutorial already
 * running leaves it alone.
 */
#include "tutorial/graph/meta_tutorial_controller.h"

#include "framework/logging/log_manager.h"
#include "meta/events/meta_events.h"
#include "meta/server/meta_server.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "tutorial/graph/graph_hosts.h"

namespace game::tutorial {
namespace {

const LoggerOf<MetaTutorialController> s_log;

}  // namespace

Task<> MetaTutorialController::StartTutorial(const AllMetaTutorialsData* allData) {
  _metaTutorialData = allData;
  _onLogin = MetaServer::Listen<AuthenticatedEvent>(this, [this](const AuthenticatedEvent& event) {
    if (event.profile->IsTutorialCompleted(static_cast<int>(_currentTutorialId))) LoadNextOrClear().Forget();
  });
  return LoadNextOrClear();
}

// Runs the chosen entry even if the player has completed it. When it ends, the usual pick from the
// start of the list follows.
Task<> MetaTutorialController::LoadSpecificMetaTutorial(const AllMetaTutorialsData* allData, int index) {
  _metaTutorialData = allData;
  return StartGraph(allData->Data.at(static_cast<std::size_t>(index)));
}

// Without a profile nothing counts as completed, so the first entry is taken. The result points
// into _metaTutorialData, which this class does not own.
const MetaTutorialData* MetaTutorialController::GetNextTutorial() const {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  for (const auto& data : _metaTutorialData->Data)
    if (!profile || !profile->IsTutorialCompleted(static_cast<int>(data.Id))) return &data;
  return nullptr;
}

Task<> MetaTutorialController::LoadNextOrClear() {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  const bool isOfOther = profile && _player.IsReplacedBy(*profile);
  const auto* const next = GetNextTutorial();
  if (!next) {
    _currentTutorialId = {};
    _finish.End();
    ReleaseStateMachine();
    co_await NextFrame();  // The overlay goes with the tutorial, and its hints with the overlay.
    NoneLeft.Raise();
  } else if (next->Id != _currentTutorialId || isOfOther) {
    // The same id still starts afresh when the profile belongs to another player, whose progress
    // has nothing to do with the running graph.
    s_log.Information("Starting tutorial {0}", next->Id);
    co_await StartGraph(*next);
  }
}

Task<> MetaTutorialController::StartGraph(const MetaTutorialData& data) {
  ReleaseStateMachine();
  // The id and the listener are set before the graph starts, so that even a graph that finishes at
  // once is heard and completed under the right id.
  _currentTutorialId = data.Id;
  _finish = graph::GraphEvents::Listen("MetaTutorialFinishedEvent", [this](const std::any&) { CompleteTutorial(); });
  const auto object = GameObject::Create("MetaTutorialController");
  Scenes::Keep(object);
  _host = object->AddComponent<StateGraphHost>();
  // ReleaseStateMachine has cancelled the old source, and a cancelled source stays so. With its
  // token the new load would run nothing.
  _loading = {};
  return _host->StartGraph(data.TutorialGraphAsset, _loading.Token());
}

void MetaTutorialController::CompleteTutorial() {
  if (_currentTutorialId == simulation::TutorialId{}) return;
  s_log.Information("Completing tutorial {0}", _currentTutorialId);
  ReleaseStateMachine();
  // The id stays set until the next pick, so it is the ended listener that keeps a second finish
  // event from completing the tutorial twice.
  _finish.End();
  TutorialController::Complete(_currentTutorialId);
  GoOn().Forget();
}

// The graph lives to the end of the frame, and another of its flows may say as well that it is over. Until the next one
// begins, the tutorial counts as running: no popup comes between the two.
Task<> MetaTutorialController::GoOn() {
  co_await NextFrame();
  co_await LoadNextOrClear();
}

void MetaTutorialController::ReleaseStateMachine() {
  // The cancel goes first, so that a load under way stops before it uses the destroyed host. _host
  // is emptied as well, and a repeated call destroys nothing.
  _loading.Cancel();
  if (const auto host = std::exchange(_host, nullptr)) Destroy(host->GetGameObject());
}

}  // namespace game::tutorial
