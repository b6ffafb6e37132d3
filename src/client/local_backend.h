#pragma once

namespace game {

// Has a stand-in backend run on this machine: starts the one beside this program whenever nobody answers at the port.
// It ends with the last client that has called this, however that ends.
void EnsureLocalBackend(int port);

}  // namespace game
