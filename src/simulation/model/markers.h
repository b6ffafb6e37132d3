// Components that only mark an entity, and what maps say of theirs.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

// A squad that disbands itself after a time.
struct AutoDestructable {
  FP LifetimeSeconds;
  FP LifetimeSecondsLeft;
  void Visit(Fields& fields);
};

// A team loses when it has had such buildings and none of them is left.
struct DefeatIfLost {};

struct Headquarters {};

// A squad that the minimap doesn't show.
struct HiddenOnMinimap {};

struct KinematicBody {
  FPVector3 Gravity;
  FPVector3 Velocity;
  void Visit(Fields& fields);
};

struct MapObject {
  std::int32_t height = 0;
  std::int32_t width = 0;
  void Visit(Fields& fields);
};

// A unit that the player can select.
struct Selectable {};

}  // namespace game::simulation
