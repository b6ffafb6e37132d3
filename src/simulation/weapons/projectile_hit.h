// The hit of a projectile where it arrives.
#pragma once

#include "simulation/model/engine.h"

namespace game::lockstep {
struct Hit;
}

namespace game::simulation {

struct Projectile;

// Hurts what it hit and all enemies around, and destroys the projectile; or lets it fly on.
void OnProjectileHit(Frame& frame, EntityRef entity, const Projectile& projectile, const Hit& hit);
// Whether it passes through what hides others, unless that is or holds its target.
bool FliesThrough(const Frame& frame, const Projectile& projectile, const Hit& hit);

}  // namespace game::simulation
