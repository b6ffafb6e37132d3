// The engine's values, of which the battle's records are made. All code of the battle names them without their
// namespace.
#pragma once

#include "platform/lockstep/asset.h"
#include "platform/lockstep/collections.h"
#include "platform/lockstep/math/rotation.h"
#include "platform/lockstep/values.h"

namespace game::lockstep {
class EntityPrototype;
class Frame;
class Random;
struct EntityViewAsset;
}  // namespace game::lockstep

namespace game::simulation {
using namespace lockstep;
// The client has classes of these names too, which views see beside the battle's.
using lockstep::Asset;
using lockstep::Random;
}  // namespace game::simulation
