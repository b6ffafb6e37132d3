#pragma once

#include <array>
#include <vector>

#include "platform/core/subscription.h"
#include "platform/lockstep/asset.h"
#include "platform/lockstep/math/vectors.h"
#include "platform/lockstep/values.h"

namespace game::lockstep {
class Session;
}
namespace game::simulation {
struct SquadData;
}

namespace game::widgets {

// The players' squads as they were one tick before, for handlers of a squad's end: by then the battle has removed
// it.
class FormerSquads {
 public:
  struct Squad {
    lockstep::EntityRef entity;
    lockstep::PlayerRef owner;
    lockstep::AssetRef<simulation::SquadData> data;
    lockstep::FPVector3 position;
  };

  FormerSquads();
  FormerSquads(const FormerSquads&) = delete;

  const Squad* Find(lockstep::EntityRef entity) const;  // null for one that wasn't there

 private:
  void Read(const lockstep::Session& game);

  std::vector<Squad> _squads;
  const std::array<Subscription, 2> _subscriptions;
};

}  // namespace game::widgets
