#pragma once

#include "platform/tasks/task.h"

namespace game {
class ContainerBuilder;
class Resolver;
}  // namespace game

namespace game::views {

// Makes the views' components and configuration known to templates.
void RegisterViewClasses();
// The same, and the services that outlast a battle.
void RegisterViews(ContainerBuilder& builder);
// A step of the start-up.
Task<> LoadLandingMarkers(Resolver& services);

}  // namespace game::views
