#pragma once

namespace game {

// Lets templates name cameras, lights, renderers, particle systems, colliders and models, and sprites at
// "model:NAME".
void RegisterWorldClasses();

}  // namespace game
