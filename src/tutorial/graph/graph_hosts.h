// Hosts of the tutorials' graphs, each on an object of its own.
#pragma once

#include <memory>
#include <string>

#include "platform/core/cancellation.h"
#include "platform/graph/graph.h"
#include "simulation/flow/events.h"

namespace game::tutorial {

// Runs one graph at a time. A start that is cancelled while it loads runs nothing.
class GraphHost : public Component {
 public:
  Task<> StartGraph(std::string address, CancellationToken token);

 protected:
  virtual bool Accepts(const graph::GraphAsset& asset) const = 0;
};

class FlowGraphHost final : public GraphHost {
  bool Accepts(const graph::GraphAsset& asset) const override { return !asset.HasStates(); }
};

class StateGraphHost final : public GraphHost {
  bool Accepts(const graph::GraphAsset& asset) const override { return asset.HasStates(); }
};

// Stands beside the graph of a battle, which ends when a player is defeated or surrenders.
class TutorialScenarioCleaner final : public Component {
 protected:
  void OnWake() override;

 private:
  void OnPlayerDefeated(const simulation::EventOnPlayerDefeated& /*event*/) { Destroy(GetGameObject()); }
  void OnPlayerSurrendered(const simulation::EventOnPlayerSurrendered& /*event*/) { Destroy(GetGameObject()); }
};

}  // namespace game::tutorial
