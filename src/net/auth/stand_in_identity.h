#pragma once

#include <memory>
#include <string>

#include "net/settings/server_settings.h"
#include "platform/tasks/task.h"

namespace game {

// Asks the stand-in backend for the name that it keeps with its accounts. Any stand-in may answer at a local address,
// and each knows only the credentials that it has issued itself. Fails when no name comes.
Task<std::string> IdentifyStandIn(std::shared_ptr<ServerSettings> settings);

}  // namespace game
