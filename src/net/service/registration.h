#pragma once

#include <memory>

#include "net/settings/server_settings.h"
#include "platform/core/container.h"

namespace game {

// The service manager with all that it stands on. The IConfigCache and the IDeviceInfo are registered elsewhere.
void RegisterServiceManager(ContainerBuilder& builder, std::shared_ptr<ServerSettings> settings);

}  // namespace game
