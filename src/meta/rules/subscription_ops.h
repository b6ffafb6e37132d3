// The player's subscription.
#pragma once

#include <algorithm>
#include <cstdint>

#include "meta/items/amounts.h"
#include "protomodel/clock.h"
#include "protomodel/player/profile.h"
#include "protomodel/subscription/subscription.proto.h"

namespace game {

class SubscriptionOps {
 public:
  // Extends a running subscription, or starts one now.
  static void AddDays(protomodel::player::Profile& profile, std::int64_t days) {
    auto& endTime = profile.subscription.Set().endTime;
    endTime =
        protomodel::EndOf(std::max(endTime, protomodel::SynchronizedNow()), MultiplyWrapping(days, protomodel::kDay));
  }
};

}  // namespace game
