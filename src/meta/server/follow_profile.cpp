/*
 * Turns profile and login events into at most one call of the function per frame. The event
 * handlers only set a flag, which the frame listener clears and acts upon. The returned
 * subscription owns all three inner ones and ends them together.
 */
#include "meta/server/follow_profile.h"

#include <memory>
#include <utility>

#include "framework/events/listener.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"

namespace game {

Subscription FollowProfile(const Object* listener, std::function<void()> show) {
  struct Following {
    bool isStale = false;  // there is a profile that hasn't been shown yet
    Subscription onProfile;
    Subscription onLogin;
    Subscription onFrame;
  };
  const auto following = std::make_shared<Following>();
  // The handlers hold a plain pointer: a shared one would let the object own itself through its
  // subscriptions and never be freed.
  const auto mark = [following = following.get()](const auto&) { following->isStale = true; };
  following->onProfile = MetaServer::Listen<ProfileChangedEvent>(listener, mark);
  following->onLogin = MetaServer::Listen<AuthenticatedEvent>(listener, mark);
  following->onFrame = FrameLoop::AddListener(
      FramePhase::Update, [following = following.get(), listener = Listener(listener), show = std::move(show)] {
        // The flag is cleared before the call, so a change made during it is shown in a later
        // frame.
        if (!std::exchange(following->isStale, false)) return;
        if (const auto alive = listener.Lock()) show();
      });
  return Subscription([following] {});
}

}  // namespace game
