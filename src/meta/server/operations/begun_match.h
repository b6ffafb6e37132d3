// The match that this client has begun last. The profile names the last one of all the player's devices.
//
// MetaServer::WinMatch and LoseMatch tell of it, unless their match state names another one.
#pragma once

#include <string>

namespace game {

std::string BegunMatchId();  // empty before the first one

}  // namespace game
