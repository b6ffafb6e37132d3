#include "meta/server/follow_profile.h"

#include <memory>
#include <utility>

#include "framework/events/listener.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

// Whether there is a profile that hasn't been shown yet.
struct Follower final : Object {
  bool isStale = false;
};

}  // namespace

Subscription FollowProfile(const Object* listener, std::function<void()> show) {
  const auto follower = New<Follower>();
  const auto mark = [follower = follower.get()](const auto&) { follower->isStale = true; };
  MetaServer::Subscribe<ProfileChangedEvent>(follower.get(), std::function<void(const ProfileChangedEvent&)>(mark));
  MetaServer::Subscribe<AuthenticatedEvent>(follower.get(), std::function<void(const AuthenticatedEvent&)>(mark));
  const auto frames = std::make_shared<Subscription>(
      FrameLoop::AddListener(FramePhase::Update, [follower, listener = Listener(listener), show = std::move(show)] {
        if (!std::exchange(follower->isStale, false)) return;
        if (const auto alive = listener.Lock()) show();
      }));
  // The bus is kept in hand: views outlast the meta server when the program ends.
  return Subscription([events = MetaServer::Instance()->Events(), follower, frames] {
    frames->End();
    events->UnsubscribeListener(follower.get());
  });
}

}  // namespace game
