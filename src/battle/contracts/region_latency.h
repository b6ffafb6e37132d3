#pragma once

#include "meta/server/operations/friend_operations.h"
#include "platform/core/object.h"

namespace game::battle {

// Measures how far the relay's regions are from the player.
class ISessionRegionLatencyRetriever : public virtual Object {
 public:
  virtual LatencyByRegion GetLatencyByRegions() = 0;
};

}  // namespace game::battle
