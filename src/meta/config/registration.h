#pragma once

namespace game {

class ContainerBuilder;

// Everything between a login and the game's configuration. The service manager, the status of the backend and the
// settings come from RegisterServiceManager; GlobalServices must be set before the first login.
void RegisterCachedConfig(ContainerBuilder& builder);

}  // namespace game
