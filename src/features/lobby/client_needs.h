#pragma once

namespace game::lobby {

// Tells the need checker of the needs that look at the tutorial, the settings, windows, scenes and the battle's views.
void RegisterClientNeeds();

}  // namespace game::lobby
