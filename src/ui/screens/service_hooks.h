// Hooks that join the services below the interface to its windows.
#pragma once

#include "ui/windows/ui_events.h"

namespace game {

class ContainerBuilder;

// A rewarded ad has been loaded, or has failed to load.
struct AdAvailabilityUpdatedEvent final : IUIControllerEvent {
  bool isAvailable = false;
  void Reset() override { isAvailable = false; }
};

// Passes the availability of ads on to the interface's bus, and gives each opened window a span of frame times.
void RegisterServiceHooks(ContainerBuilder& builder);

}  // namespace game
