#pragma once

namespace game {

// Makes animators known to templates.
void RegisterAnimationClasses();

}  // namespace game
