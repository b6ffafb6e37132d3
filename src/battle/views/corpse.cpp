/*
 * Moves a body down a little each frame once its rest is over.
 */
#include "battle/views/corpse.h"

#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"

namespace game::views {

Task<> Corpse::Play(Ref<Transform> body) {
  // Counted from before the rest: 15 seconds, the last 5 sinking about 2.5 units.
  const auto end = GameTime::Now() + kSeconds;
  co_await DelaySeconds(kRestSeconds, body->DestroyToken());
  while (body && body->GetGameObject()->IsActive() && GameTime::Now() < end) {
    body->SetPosition(body->Position() - kVectorUp * (kSinkSpeed * GameTime::Delta()));
    co_await NextFrame();
  }
}

}  // namespace game::views
