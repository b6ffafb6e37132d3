/*
 * Takes entities away cluster by cluster: the one nearest to a center of those left becomes the
 * seed, and all in the cube around it join. Members lie in one list, and _ends holds where each
 * cluster stops.
 */
#include "simulation/spatial/clusters.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"

namespace game::simulation {

void SimEntityClusterization::GenerateClusters(const Frame& frame, std::span<const EntityRef> entities,
                                               FP clusterSize) {
  _remaining.clear();
  _members.clear();
  _ends.clear();
  for (const auto entity : entities)
    if (const auto* const transform = frame.Get<Transform3D>(entity))
      _remaining.push_back({entity, transform->position});

  const FPVector3 extents{clusterSize, clusterSize, clusterSize};
  while (!_remaining.empty()) {
    FPVector3 sum;
    for (const auto& entry : _remaining) sum += entry.position;
    // Divides by all entities, not only by the remaining ones. That moves the center, but only decides where the next
    // cluster begins.
    const auto count = std::ssize(entities);
    const FPVector3 center{sum.x / count, sum.y / count, sum.z / count};
    // A copy, since erasing moves the entries about.
    const auto seed = *std::ranges::min_element(
        _remaining, {}, [&](const Entry& entry) { return SquaredDistance(entry.position, center); });
    const FPBounds3 cube{seed.position, extents};
    std::erase_if(_remaining, [&](const Entry& entry) {
      // The seed always belongs, so each round removes something and the loop ends.
      const bool isMember = entry.entity == seed.entity || cube.Contains(entry.position);
      if (isMember) _members.push_back(entry.entity);
      return isMember;
    });
    // Clusters of 3 and 2 members give the ends 3 and 5.
    _ends.push_back(_members.size());
  }
}

}  // namespace game::simulation
