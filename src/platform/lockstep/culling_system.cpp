/*
 * Marks, for each predicted tick, the entities outside the circle that the player sees.
 */
#include "platform/lockstep/culling_system.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"

namespace game::lockstep {

CullingSystem& CullingSystem::Of(const Frame& frame) { return *frame.FindSystem<CullingSystem>(); }

void CullingSystem::Update(Frame& frame) {
  // Comes before the return, so that a verified tick doesn't keep older marks.
  _culled.clear();
  if (frame.IsVerified() || !_area) return;
  for (const auto [entity, transform] : frame.Filter<Transform3D>()) {
    if (SquaredDistance(transform.position.XZ(), _area->centre) <= _area->radius * _area->radius) continue;
    // Skipped indices become false.
    _culled.resize(static_cast<std::size_t>(entity.index) + 1);  // indices rise
    _culled.back() = true;
  }
}

}  // namespace game::lockstep
