#pragma once

#include <functional>

#include "platform/core/object.h"
#include "platform/core/subscription.h"

namespace game {

// For whatever shows something of the player's profile: calls the function in the frame after each new profile, however
// it has come, until the subscription or the listener ends. By then the operation that has brought it is over, so that
// steps which the client has shown ahead of the backend aren't counted twice.
Subscription FollowProfile(const Object* listener, std::function<void()> show);

}  // namespace game
