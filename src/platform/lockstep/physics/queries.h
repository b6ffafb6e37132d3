// Questions that systems ask before the physics step and read after it, in the same tick.
#pragma once

#include <span>
#include <vector>

#include "platform/lockstep/physics/collision_world.h"
#include "platform/lockstep/scratch.h"

namespace game::lockstep {

class QueuedQueries {
 public:
  enum class Hits : std::uint8_t { All, Nearest };

  // Answer the number under which the hits can be read.
  std::int32_t AddLineCast(FPVector3 from, FPVector3 to, const ColliderFilter& filter, Hits wanted = Hits::All);
  std::int32_t AddOverlap(const Shape3D& shape, FPVector3 position, FPQuaternion rotation,
                          const ColliderFilter& filter);

  // Answers what was asked since the last call, and forgets the answers before.
  void Answer(const CollisionWorld& world);

  // Raises an IndexOutOfRangeException for a number that isn't of this tick.
  std::span<const Hit> HitsOf(std::int32_t query) const;

 private:
  struct Query {
    bool isLine;
    Hits wanted;
    ColliderFilter filter;
    FPVector3 from, to;  // an overlap is at `from`
    Shape3D shape;
    FPQuaternion rotation;
  };

  Scratch<Query> _asked;
  Scratch<std::size_t> _ends;  // of each query's hits
  Scratch<Hit, 4096> _hits;
};

}  // namespace game::lockstep
