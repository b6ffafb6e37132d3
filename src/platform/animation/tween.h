// Values that change by themselves.
//
//   FadeTo(group, 1, 0.3f).SetEase(Ease::OutBack).SetDelay(0.1f).OnComplete([] { ... });
//   Sequence().Append(FadeTo(group, 1, 0.3f)).Join(MoveTo(panel, {0, 40}, 0.3f)).SetLoops(-1, LoopType::Yoyo);
//
// A tween begins by itself in the next frame, takes its whole time whatever the values are, and is killed when it has
// come to its end. Two tweens of one value both run: the later one wins.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>

#include "platform/animation/curve.h"
#include "platform/scene/transform.h"

namespace game {

class CanvasGroup;
class Graphic;
class Image;
class Label;
class RectTransform;

enum class LoopType : std::uint8_t {
  Restart,
  Yoyo,         // there and back
  Incremental,  // goes on from where it ended
};

namespace detail {
class TweenState;
}

// A handle; copies are the same tween. Each callback replaces the one that was there.
class Tween {
 public:
  using Callback = std::function<void()>;

  Tween() = default;
  explicit Tween(std::shared_ptr<detail::TweenState> state) : _state(std::move(state)) {}

  Tween& SetEase(Ease ease);  // OutQuad unless it is said
  Tween& SetDelay(float seconds);
  Tween& SetLoops(int count, LoopType type = LoopType::Restart);  // -1 for ever
  Tween& SetRelative();                                           // the end counts from the value at the start
  Tween& SetTag(AnyRef tag);                                      // for KillAll; at first what it changes
  Tween& BindTo(AnyRef owner);                                    // is killed when that is destroyed

  Tween& OnUpdate(Callback callback);        // after every step
  Tween& OnStepComplete(Callback callback);  // at the end of each loop
  Tween& OnComplete(Callback callback);
  Tween& OnKill(Callback callback);  // however it ends

  bool IsActive() const;   // not killed yet
  float Duration() const;  // of one loop
  void Pause();
  void Restart();  // from the beginning, its delay included
  void Complete();
  void Kill();  // where it stands

  static void KillAll(AnyRef tag);

 private:
  friend class Sequence;
  std::shared_ptr<detail::TweenState> _state;
};

// Several tweens as one. It takes them over: they run only within it.
class Sequence final : public Tween {
 public:
  Sequence();
  Sequence& Append(const Tween& tween);  // after all others
  Sequence& Join(const Tween& tween);    // together with the one before
  Sequence& Insert(float seconds, const Tween& tween);
  Sequence& AppendInterval(float seconds);
  Sequence& AppendCallback(Callback callback);
  Sequence& InsertCallback(float seconds, Callback callback);

 private:
  float _lastStart = 0;
};

// Any number, read when the tween begins.
Tween TweenTo(std::function<float()> get, std::function<void(float)> set, float to, float seconds);
// The same between two places.
Tween TweenTo(std::function<Vector3()> get, std::function<void(const Vector3&)> set, const Vector3& to, float seconds);

Tween FadeTo(Ref<CanvasGroup> group, float alpha, float seconds);
Tween FadeTo(Ref<Graphic> graphic, float alpha, float seconds);
Tween FillTo(Ref<Image> image, float amount, float seconds);
Tween ScaleTo(Ref<Transform> transform, float scale, float seconds);
Tween MoveTo(Ref<RectTransform> rect, Vector2 anchoredPosition, float seconds);
// Writes whole numbers into the label, with separators between thousands.
Tween CountTo(Ref<Label> label, int from, int to, float seconds);

}  // namespace game
