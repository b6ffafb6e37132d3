#pragma once

#include <optional>
#include <vector>

#include "platform/lockstep/math/vectors.h"
#include "platform/lockstep/system.h"

namespace game::lockstep {

// Finds out what predicted ticks needn't guess, because the player doesn't see it: systems whose work is dear pass over
// it. In a verified tick nothing is culled, so that all devices come to the same, wherever their players look.
class CullingSystem : public System {
 public:
  static CullingSystem& Of(const Frame& frame);

  // The circle on the ground that the player sees. Until it is first set, nothing is culled.
  void SetPredictionArea(FPVector2 centre, FP radius) { _area = Area{centre, radius}; }
  // Outside the area, in the tick that runs.
  bool IsCulled(EntityRef entity) const {
    const auto index = static_cast<std::size_t>(entity.index);
    return index < _culled.size() && _culled[index];
  }

  void Update(Frame& frame) override;

 private:
  struct Area {
    FPVector2 centre;
    FP radius;
  };

  std::optional<Area> _area;
  std::vector<bool> _culled;  // by the entity's index
};

}  // namespace game::lockstep
