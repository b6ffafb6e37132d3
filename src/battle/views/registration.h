#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::views {

// Makes the views' components and configuration known to templates.
void RegisterViewClasses();
// The same, and the services that outlast a battle.
void RegisterViews(ContainerBuilder& builder);

}  // namespace game::views
