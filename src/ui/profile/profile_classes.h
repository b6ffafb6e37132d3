#pragma once

namespace game {

// Makes the views of a profile known to templates.
void RegisterProfileClasses();

}  // namespace game
