#pragma once

namespace game {

// Lets templates name cameras, lights, renderers, particle systems, colliders and models.
void RegisterWorldClasses();

}  // namespace game
