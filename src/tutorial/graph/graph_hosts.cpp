/*
 * Loads a graph, checks that it is of the host's kind and runs it on the host's object, and
 * removes a battle's graph object once a player is out.
 */
#include "tutorial/graph/graph_hosts.h"

#include "framework/logging/log_manager.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep_view/session_runner.h"

namespace game::tutorial {

Task<> GraphHost::StartGraph(std::string address, CancellationToken token) {
  auto asset = co_await graph::GraphAsset::Load(address);
  // MetaTutorialController cancels the token just before it destroys the host, so the object may
  // not be touched ahead of this check.
  if (token.IsCancelled()) co_return;
  if (!Accepts(*asset)) co_return LoggerOf<GraphHost>().Error("The graph {0} is of another kind", address);
  auto runner = GetComponent<graph::GraphRunner>();
  if (!runner) runner = GetGameObject()->AddComponent<graph::GraphRunner>();
  runner->Run(std::move(asset));
}

void TutorialScenarioCleaner::OnWake() {
  auto& events = *lockstep::SessionRunner::Events();
  events.Subscribe(this, &TutorialScenarioCleaner::OnPlayerDefeated);
  events.Subscribe(this, &TutorialScenarioCleaner::OnPlayerSurrendered);
}

}  // namespace game::tutorial
