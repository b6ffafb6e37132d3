// The marker of a signal on the map.
#pragma once

#include "framework/pools/local_pool.h"
#include "platform/core/date_time.h"
#include "platform/lockstep/values.h"
#include "platform/scene/math.h"
#include "platform/tasks/task.h"

namespace game {
class Animator;
class ObjectRenderer;
}  // namespace game

namespace game::signals {

// Its animator, if it has one, plays "Show" and is sent on to "Hide" shortly before the show time is over. While a
// signal is being dragged that waits.
class SignalView final : public Component {
 public:
  Event<Ref<SignalView>> OnDisplayFinish;

  void SetPosition(Vector2 position);  // the world's x and z
  void SetRotation(float yaw);
  void SetColor(const Color& color);
  // From now on it follows the entity's view, for as long as there is one. Ignored while it follows another.
  void LinkEntity(lockstep::EntityRef entity);

  // Finishes after the time. When the token is cancelled it stays where it is.
  Task<> ShowAsync(TimeSpan timeSpan, CancellationToken token);
  void OnFinish();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  std::vector<Ref<ObjectRenderer>> _renderers;
  Ref<Animator> _animator;
  float _hideTime = 0.3f;  // the length of "Hide", in seconds
  lockstep::EntityRef _entityRef;
};

class SignalViewPool final : public BaseLocalPool<SignalView> {};

}  // namespace game::signals
