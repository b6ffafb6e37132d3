#pragma once

#include <functional>
#include <vector>

#include "platform/tasks/task.h"
#include "platform/ui/image.h"

namespace game {

// An icon that flies along a curve to where it is counted.
class DeliverableResource final : public Component {
 public:
  using Callback = std::function<void(Ref<DeliverableResource>)>;

  // The flight passes one of the `paths`, chosen by chance. Positions are those of the world; the duration is seconds.
  void Init(Ref<Transform> parent, const Vector3& startPosition, const Vector3& targetPosition,
            std::vector<Ref<Transform>> paths, float duration, Callback callback);
  // A cancelled flight ends quietly, without the callback.
  Task<> Launch(int delayMilliseconds, CancellationToken token);

  void Visit(Fields& fields) override;

 private:
  Task<> Fly(int delayMilliseconds, CancellationToken token);

  Ref<Image> _image;
  float _fadeTime = 0.2f;  // seconds
  float _flyDuration = 1;
  Vector3 _targetPosition;
  std::vector<Ref<Transform>> _paths;
  Callback _callback;
};

}  // namespace game
