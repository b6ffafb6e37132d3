#pragma once

namespace game {

// Makes the widgets that show the meta-game's items known to templates.
void RegisterItemClasses();

}  // namespace game
