#pragma once

namespace game::effects {

// Lets templates name the effects' components and records, and those of the world that they are made of.
void RegisterEffectClasses();

}  // namespace game::effects
