// Gives a battle its team signals, and takes them away again.
#pragma once

#include <memory>

#include "platform/tasks/task.h"

namespace game {
class ContainerBuilder;
}

namespace game::signals {

class ISignalRoom;

struct CommunicationsInitializer {
  // Both put the markers' object into the active scene and register the services of team_signals.h.
  static Task<> InitializeForLocal();
  static Task<> InitializeForOnline(std::shared_ptr<ISignalRoom> room);
  static void DisposeServices();  // also for a battle that has none
};

// The settings of signals, their form on the relay, and their components.
void RegisterTeamSignals(ContainerBuilder& builder);

}  // namespace game::signals
