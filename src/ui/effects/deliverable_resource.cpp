/*
 * Flies an icon along a curve and calls back when it arrives. Init stores the flight's data and
 * has to come before Launch, which runs Fly and absorbs its cancellation. Fly waits, then starts a
 * tween for the movement, fades the image in meanwhile, and waits out the rest of the flight.
 */
#include "ui/effects/deliverable_resource.h"

#include <algorithm>
#include <array>
#include <utility>

#include "platform/animation/tween.h"
#include "platform/core/random.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

// A Catmull-Rom curve through three points, which is passed at an even speed.
class Path {
 public:
  // Samples two pieces of 30 steps each into 61 points. Both pieces write index 30, which is
  // `through` either way. The outer points stand in for their missing neighbours. The lengths add
  // up the distances, so they never decrease.
  Path(const Vector3& start, const Vector3& through, const Vector3& end) {
    for (std::size_t i = 0; i <= kResolution; ++i) {
      const auto part = static_cast<float>(i) / kResolution;
      _points[i] = Between(start, start, through, end, part);
      _points[kResolution + i] = Between(start, through, end, end, part);
    }
    for (std::size_t i = 1; i < _points.size(); ++i)
      _lengths[i] = _lengths[i - 1] + Length(_points[i] - _points[i - 1]);
  }

  Vector3 At(float part) const {
    const auto length = part * _lengths.back();
    // Finds the first point farther along than `length`, so the divisor below is above 0. If
    // points 4.8 and 5.2 along enclose a length of 5, the result lies halfway between them. At
    // part 1 none is farther and the last point is returned. `part` must not be negative, or `next
    // - 1` would wrap around.
    const auto next = static_cast<std::size_t>(std::ranges::upper_bound(_lengths, length) - _lengths.begin());
    if (next == _points.size()) return _points.back();
    return Lerp(_points[next - 1], _points[next],
                (length - _lengths[next - 1]) / (_lengths[next] - _lengths[next - 1]));
  }

 private:
  static constexpr std::size_t kResolution = 30;  // straight pieces between two of the points

  // From b to c.
  static Vector3 Between(const Vector3& a, const Vector3& b, const Vector3& c, const Vector3& d, float t) {
    return b + ((c - a) + (a * 2 - b * 5 + c * 4 - d) * t + (d - a + (b - c) * 3) * (t * t)) * (t / 2);
  }

  std::array<Vector3, 2 * kResolution + 1> _points;
  std::array<float, 2 * kResolution + 1> _lengths{};
};

}  // namespace

void DeliverableResource::Visit(Fields& fields) {
  fields("_image", _image, ".");
  fields("_fadeTime", _fadeTime);
}

void DeliverableResource::Init(Ref<Transform> parent, const Vector3& startPosition, const Vector3& targetPosition,
                               std::vector<Ref<Transform>> paths, float duration, Callback callback) {
  GetTransform()->SetParent(parent);
  GetTransform()->SetPosition(startPosition);
  _targetPosition = targetPosition;
  _flyDuration = duration;
  _paths = std::move(paths);
  _callback = std::move(callback);
}

Task<> DeliverableResource::Launch(int delayMilliseconds, CancellationToken token) {
  try {
    if (!token.IsCancelled()) co_await Fly(delayMilliseconds, std::move(token));
  } catch (const OperationCancelledException&) {
    co_return;
  }
}

// The icon may be destroyed during any wait.
Task<> DeliverableResource::Fly(int delayMilliseconds, CancellationToken token) {
  // An empty list makes at() throw std::out_of_range, which Launch doesn't catch.
  const auto through =
      _paths.at(static_cast<std::size_t>(Random::Between(0, static_cast<int>(_paths.size()))))->Position();
  const auto transform = GetTransform();
  Tween::KillAll(transform);
  _image->SetAlpha(0);
  co_await Delay(std::chrono::milliseconds(delayMilliseconds), token);
  if (!transform) co_return;

  const Path path(transform->Position(), through, _targetPosition);
  // The tween holds its own copy of the path, so it doesn't depend on this coroutine's frame.
  TweenTo([] { return 0.0f; }, [transform, path](float part) { transform->SetPosition(path.At(part)); }, 1,
          _flyDuration)
      .SetEase(Ease::InSine)
      .SetTag(transform)
      .BindTo(transform);
  for (float timer = 0; timer < _fadeTime && _image;) {
    timer += GameTime::Delta();
    _image->SetAlpha(std::min(timer / _fadeTime, 1.0f));
    co_await NextFrame(token);
  }
  // The fade has used up part of the flight already: with the defaults 0.8 of 1 second is left.
  co_await DelaySeconds(_flyDuration - _fadeTime, token);
  // Invokes a copy, so the function outlives the call even if that replaces the member or destroys
  // the icon.
  if (transform && _callback) std::invoke(Callback(_callback), Ref(this));
}

}  // namespace game
