#pragma once

namespace game {

// Makes the widgets known to templates.
void RegisterWidgetClasses();

}  // namespace game
