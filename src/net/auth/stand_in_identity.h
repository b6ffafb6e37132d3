#pragma once

#include <sys/types.h>

#include <istream>
#include <memory>
#include <string>

#include "net/settings/server_settings.h"
#include "platform/tasks/task.h"

namespace game {

// Asks the stand-in backend for the name that it keeps with its accounts. Any stand-in may answer at a local address,
// and each knows only the credentials that it has issued itself. Fails when no name comes, and when a port of the
// backend on this machine is another user's, who could give any name.
Task<std::string> IdentifyStandIn(std::shared_ptr<ServerSettings> settings);

// What root listens on may serve everybody, or be the game that root plays himself.
enum class RootsPorts { Own, Foreign };

// Whether another user of this machine has one of the ports from this one on.
bool HasForeignPort(int first, int count, RootsPorts roots = RootsPorts::Own);

// Whether the system's table of TCP sockets, as in /proc/net/tcp, has one of another user at this local port.
bool HasForeignSocket(std::istream& table, int port, uid_t user, RootsPorts roots);

}  // namespace game
