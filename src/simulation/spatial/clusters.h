// Splits entities into clusters of those that are near each other.
#pragma once

#include <span>
#include <vector>

#include "platform/lockstep/scratch.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class SimEntityClusterization {
 public:
  // A cluster is what lies in a cube around one of the entities, that far to each side. Entities without a place belong
  // to none.
  void GenerateClusters(const Frame& frame, std::span<const EntityRef> entities, FP clusterSize);

  std::size_t ClustersCount() const { return _ends.size(); }
  std::span<const EntityRef> operator[](std::size_t cluster) const {
    const auto begin = cluster == 0 ? 0 : _ends[cluster - 1];
    return std::span(_members).subspan(begin, _ends[cluster] - begin);
  }

 private:
  struct Entry {
    EntityRef entity;
    FPVector3 position;
  };
  Scratch<Entry> _remaining;
  Scratch<EntityRef> _members;
  Scratch<std::size_t> _ends;
};

}  // namespace game::simulation
