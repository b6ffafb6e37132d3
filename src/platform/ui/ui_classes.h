#pragma once

namespace game {

// Makes the interface's components known to templates.
void RegisterUIClasses();

}  // namespace game
