#pragma once

namespace game {

// From now on each frame ends with the interface: what fades goes on, layouts arrange it, its picture is made, and the
// pointer meets what has come under it. The first canvas calls this.
void StartInterfaceLoop();

}  // namespace game
