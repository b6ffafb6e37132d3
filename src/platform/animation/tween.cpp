/*
 * Runs values through time, frame by frame. Start puts a state into the Running list, and StepAll
 * moves each one on through RunTo, which splits the time into delay and loops and hands the part
 * of a loop to Apply. There a ValueTween writes a mixed value, while a SequenceState runs the
 * tweens inside it, which the list no longer steps. Tween handles share the state, so it can be
 * changed or killed from callbacks while it runs; much of the order here is for that.
 */
#include "platform/animation/tween.h"

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <vector>

#include "platform/core/call_safely.h"
#include "platform/core/format.h"
#include "platform/core/player_numbers.h"
#include "platform/core/unobserved_errors.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"

namespace game {

namespace detail {

class TweenState {
 public:
  virtual ~TweenState() = default;

  float duration = 0;
  Ease ease = Ease::OutQuad;
  float delay = 0;
  int loops = 1;
  LoopType loopType = LoopType::Restart;
  bool isRelative = false;
  AnyRef tag;
  AnyRef owner;
  Tween::Callback onUpdate, onStepComplete, onComplete, onKill;
  bool isPlaying = true;
  bool isNested = false;

  bool IsKilled() const { return _isKilled; }
  // Kills the tween once its owner is destroyed. Returns whether it is killed.
  bool EndsWithOwner() {
    // An Id of 0 means that no owner was set; such a tween isn't bound to anything.
    if (owner.Id() != 0 && !owner) Kill();
    return _isKilled;
  }
  float Time() const { return _time; }
  // Its delay and all loops; endless ones count once.
  float WholeTime() const { return delay + duration * static_cast<float>(std::max(loops, 1)); }

  // Goes on to a time since its start and tells of what happens on the way.
  void RunTo(float time) {
    // A long frame may pass several loops, and each is shown at its end and called back. With a
    // delay of 0.5 and two loops of 1, RunTo(2.7) stops at 1.5 and 2.5 and then completes.
    const auto loopEnd = [this] { return delay + static_cast<float>(_loopsDone + 1) * duration; };
    while (!_isDone && time >= loopEnd()) {
      _time = loopEnd();
      Show(1);
      ++_loopsDone;
      _isDone = loops >= 0 && _loopsDone >= loops;
      Call(onUpdate);
      if (!_isKilled) Call(onStepComplete);
      // A callback may have killed or paused the tween. A pause holds it at this loop's end, but
      // after the last loop it still completes.
      if (_isKilled || (!_isDone && !isPlaying)) return;
      if (duration <= 0 && !_isDone) return;  // endless loops without a length run once a frame
    }
    if (_isDone) {
      // A sequence keeps calling RunTo on tweens that have ended, so completion is told once.
      // Nested tweens stay alive, because JumpTo may let them run again.
      if (std::exchange(_hasCompleted, true)) return;
      Call(onComplete);
      if (!isNested) Kill();
      return;
    }
    if (_loopsDone > 0 && time <= _time) return;  // exactly at a loop's end, which is shown already
    _time = time;
    // Nothing is shown during the delay, so Begin reads the start value only after it.
    if (time < delay) return;
    // With a delay of 0.5, a duration of 2 and one loop done, time 3.5 gives (3.5 - 4.5 + 2) / 2 =
    // 0.5. The duration is above 0 here, as the loop above deals with 0.
    Show((time - loopEnd() + duration) / duration);
    Call(onUpdate);
  }

  // Endless loops would lose their precision after some days. An even number of them changes no direction.
  void ForgetPastLoops() {
    if (loops >= 0 || loopType == LoopType::Incremental || _loopsDone < 4) return;
    // At least two loops stay counted: 7 done become 3. The count, the shown loop and the time
    // must move together, or Show would rewind at the wrong moment. Incremental loops need their
    // true count and are left out.
    const int past = (_loopsDone - 2) / 2 * 2;
    _loopsDone -= past;
    _shownLoop -= past;
    _time -= static_cast<float>(past) * duration;
  }

  // Jumps to another time without calling back.
  void JumpTo(float time) {
    _time = time;
    _hasCompleted = _isDone = false;
    const auto since = time - delay;
    const auto most = loops < 0 ? since : static_cast<float>(loops) * duration;
    const auto at = std::clamp(since, 0.0f, std::max(most, 0.0f));
    _loopsDone = duration > 0 ? static_cast<int>(at / duration) : 0;
    // The very end belongs to the last loop: with three loops of 1, at is 3 and the count 2, so
    // that part 1 is shown and not the start of a fourth.
    if (loops >= 0) _loopsDone = std::min(_loopsDone, loops - 1);
    // A tween that hasn't begun has no start value to go back to.
    if (_hasBegun) Show(duration > 0 ? at / duration - static_cast<float>(_loopsDone) : 0);
  }

  void Kill() {
    // The mark is set before onKill runs, so that a Kill from within that callback returns at
    // once.
    if (std::exchange(_isKilled, true)) return;
    Call(onKill);
    KillNested();
    onUpdate = onStepComplete = onComplete = onKill = nullptr;  // they may hold this tween
  }

 protected:
  // Reads where the value starts from; only once, so that every loop is the same.
  virtual void Begin() = 0;
  virtual void Apply(float part, int loop) = 0;
  virtual void Rewind() {}  // the next loop begins where the first one did
  virtual void KillNested() {}

 private:
  void Show(float part) {
    if (!std::exchange(_hasBegun, true)) Begin();
    // Yoyo needs no rewinding, since each loop begins where the last one ended. Jumping back to an
    // earlier loop doesn't rewind either.
    if (std::exchange(_shownLoop, _loopsDone) < _loopsDone && loopType != LoopType::Yoyo) Rewind();
    const bool isBack = loopType == LoopType::Yoyo && _loopsDone % 2 != 0;
    Apply(isBack ? 1 - part : part, loopType == LoopType::Incremental ? _loopsDone : 0);
  }

  static void Call(const Tween::Callback& callback) {
    if (callback) CallSafely(Tween::Callback(callback));  // a copy: it may be replaced meanwhile
  }

  float _time = 0;
  int _loopsDone = 0;
  int _shownLoop = 0;
  bool _hasBegun = false;
  bool _isDone = false;
  bool _hasCompleted = false;
  bool _isKilled = false;
};

}  // namespace detail

namespace {

using detail::TweenState;

std::vector<std::shared_ptr<TweenState>>& Running() {
  static auto& running = *new std::vector<std::shared_ptr<TweenState>>;  // never destroyed: it is used until the exit
  return running;
}

void Step(TweenState& tween, float seconds) {
  // The owner is checked before the pause, so that a paused tween also ends with its owner.
  if (tween.isNested || tween.EndsWithOwner() || !tween.isPlaying) return;
  try {
    tween.RunTo(tween.Time() + seconds);
    tween.ForgetPastLoops();
  } catch (...) {  // its value can't be read or written any more
    UnobservedErrors::Report(std::current_exception());
    tween.Kill();
  }
}

void StepAll() {
  const auto seconds = GameTime::Delta();
  auto& running = Running();
  const auto count = running.size();  // tweens that are added meanwhile begin in the next frame
  // Callbacks may add tweens and so move the vector's contents, hence the index and the copied
  // pointer. Erasing waits until after the loop to keep the indices right.
  for (std::size_t i = 0; i < count; ++i) Step(*std::shared_ptr(running[i]), seconds);
  std::erase_if(running, [](const auto& tween) { return tween->isNested || tween->IsKilled(); });
}

// The list holds the state until it is killed or nested, so the caller may drop the handle. The
// first tween adds the frame listener, which stays for good.
Tween Start(std::shared_ptr<TweenState> state) {
  static const auto& onFrame = *new Subscription(FrameLoop::AddListener(FramePhase::Update, &StepAll));
  static_cast<void>(onFrame);
  Running().push_back(state);
  return Tween(std::move(state));
}

float Mix(float from, float to, float part) { return from + (to - from) * part; }
Vector3 Mix(const Vector3& from, const Vector3& to, float part) { return Lerp(from, to, part); }

template <class T, class Set>
class ValueTween final : public TweenState {
 public:
  ValueTween(std::function<T()> get, std::function<Set> set, const T& to, float seconds)
      : _get(std::move(get)), _set(std::move(set)), _to(to) {
    duration = std::max(seconds, 0.0f);
  }

 private:
  void Begin() override {
    _from = _get();
    // The target becomes absolute here; as Begin runs once, later loops don't add the start again.
    if (isRelative) _to = _from + _to;
  }
  // Incremental loops go past the target: from 0 to 10, an eased part of 0.5 in loop 2 gives 25.
  void Apply(float part, int loop) override { _set(Mix(_from, _to, Evaluate(ease, part) + static_cast<float>(loop))); }

  std::function<T()> _get;
  std::function<Set> _set;
  T _from{};
  T _to;
};

template <class T, class Set>
Tween StartValue(std::function<T()> get, std::function<Set> set, const T& to, float seconds) {
  return Start(std::make_shared<ValueTween<T, Set>>(std::move(get), std::move(set), to, seconds));
}

// Changes something of an object for as long as that lives.
template <class Object, class T, class Get, class Set>
Tween Change(Ref<Object> object, const T& to, float seconds, Get get, Set set) {
  using Value = std::conditional_t<std::is_same_v<T, float>, float, const T&>;
  return TweenTo(std::function<T()>([object, get] { return get(*object); }),
                 std::function<void(Value)>([object, set](Value value) { set(*object, value); }), to, seconds)
      .SetTag(object)
      .BindTo(object);
}

Vector3 Flat(Vector2 v) { return {v.x, v.y, 0}; }
Vector2 Flat(const Vector3& v) { return {v.x, v.y}; }

class SequenceState final : public TweenState {
 public:
  // Any other easing would bend the time of all the tweens inside.
  SequenceState() { ease = Ease::Linear; }

  void Insert(float start, const std::shared_ptr<TweenState>& tween) {
    tween->isNested = true;
    // Entries are sorted by start, and those with the same start keep the order in which they were
    // added.
    _entries.insert(std::ranges::upper_bound(_entries, start, {}, &Entry::start), {start, tween});
    // The length is read now, so a delay or loops set on the tween later don't lengthen the
    // sequence.
    duration = std::max(duration, start + tween->WholeTime());
  }

 private:
  struct Entry {
    float start;
    std::shared_ptr<TweenState> tween;
  };

  void Begin() override {}

  void Apply(float part, int /*loop*/) override {
    const auto position = Evaluate(ease, part) * duration;
    if (position >= _position) {
      for (const auto& [start, tween] : _entries)
        if (start <= position && !tween->EndsWithOwner()) tween->RunTo(TimeOf(*tween, start, position));
    } else {
      // Going back runs in reverse, so that where several tweens change one value, the earliest
      // writes last and its start value remains. Only tweens already reached and not still
      // complete at the new position jump. At 0 all that were reached do, as a callback at 0 has
      // no length and would fail the second test.
      for (auto i = _entries.rbegin(); i != _entries.rend(); ++i)
        if (i->start <= _position && (position <= 0 || position < i->start + i->tween->WholeTime()) &&
            !i->tween->EndsWithOwner())
          i->tween->JumpTo(position - i->start);
    }
    _position = position;
  }

  void Rewind() override { Apply(0, 0); }

  // At the end it is never less than the whole time, which the subtraction may round down.
  static float TimeOf(const TweenState& tween, float start, float position) {
    // RunTo completes a tween only once the time reaches its loop's end, so a lost last digit
    // would leave it unfinished.
    return position >= start + tween.WholeTime() ? std::max(position - start, tween.WholeTime()) : position - start;
  }

  void KillNested() override {
    for (const auto& entry : _entries) entry.tween->Kill();
  }

  std::vector<Entry> _entries;
  float _position = 0;
};

// Calls back once it is reached.
class CallbackState final : public TweenState {
 public:
  // With a duration of 0 it completes in the first RunTo. JumpTo makes no calls but resets it, so
  // it calls again when the sequence next passes forwards.
  explicit CallbackState(Tween::Callback callback) { onComplete = std::move(callback); }

 private:
  void Begin() override {}
  void Apply(float /*part*/, int /*loop*/) override {}
};

}  // namespace

// The setters need a handle with a state; IsActive, Duration and the controls from Pause to Kill
// also accept an empty one.
Tween& Tween::SetEase(Ease ease) {
  _state->ease = ease;
  return *this;
}
Tween& Tween::SetDelay(float seconds) {
  _state->delay = std::max(seconds, 0.0f);
  return *this;
}
Tween& Tween::SetLoops(int count, LoopType type) {
  // A negative count never ends, and 0 counts as 1.
  _state->loops = count == 0 ? 1 : count;
  _state->loopType = type;
  return *this;
}
Tween& Tween::SetRelative() {
  _state->isRelative = true;
  return *this;
}
Tween& Tween::SetTag(AnyRef tag) {
  _state->tag = tag;
  return *this;
}
Tween& Tween::BindTo(AnyRef owner) {
  _state->owner = owner;
  return *this;
}
Tween& Tween::OnUpdate(Callback callback) {
  _state->onUpdate = std::move(callback);
  return *this;
}
Tween& Tween::OnStepComplete(Callback callback) {
  _state->onStepComplete = std::move(callback);
  return *this;
}
Tween& Tween::OnComplete(Callback callback) {
  _state->onComplete = std::move(callback);
  return *this;
}
Tween& Tween::OnKill(Callback callback) {
  _state->onKill = std::move(callback);
  return *this;
}

bool Tween::IsActive() const { return _state && !_state->IsKilled(); }
float Tween::Duration() const { return _state ? _state->duration : 0; }

void Tween::Pause() {
  if (_state) _state->isPlaying = false;
}
void Tween::Restart() {
  if (!IsActive()) return;
  _state->JumpTo(0);
  _state->isPlaying = true;
}
void Tween::Complete() {
  if (!IsActive() || _state->loops < 0) return;
  // Otherwise RunTo would stop a paused tween at the end of its next loop.
  _state->isPlaying = true;
  _state->RunTo(_state->WholeTime());
}
void Tween::Kill() {
  if (_state) _state->Kill();
}

void Tween::KillAll(AnyRef tag) {
  if (tag.Id() == 0) return;
  // A copy of the list, because onKill may start new tweens. Nested ones are left to their
  // sequence.
  for (const auto& tween : std::vector(Running()))
    if (tween->tag == tag && !tween->isNested) tween->Kill();
}

// It is in the running list from the start, and an empty one completes in its first step, so it
// must be filled before then.
Sequence::Sequence() : Tween(Start(std::make_shared<SequenceState>())) {}

// After a tween of 0.3 and an interval of 0.2, the next one starts at 0.5, while Join takes the
// start of the tween inserted last.
Sequence& Sequence::Append(const Tween& tween) { return Insert(Duration(), tween); }
Sequence& Sequence::Join(const Tween& tween) { return Insert(_lastStart, tween); }

Sequence& Sequence::Insert(float seconds, const Tween& tween) {
  _lastStart = seconds;
  static_cast<SequenceState&>(*_state).Insert(seconds, tween._state);
  return *this;
}

Sequence& Sequence::AppendInterval(float seconds) {
  _state->duration += seconds;
  return *this;
}

Sequence& Sequence::AppendCallback(Callback callback) { return InsertCallback(Duration(), std::move(callback)); }

Sequence& Sequence::InsertCallback(float seconds, Callback callback) {
  // This leaves _lastStart alone, so a Join after a callback still goes with the last tween.
  static_cast<SequenceState&>(*_state).Insert(seconds, std::make_shared<CallbackState>(std::move(callback)));
  return *this;
}

Tween TweenTo(std::function<float()> get, std::function<void(float)> set, float to, float seconds) {
  return StartValue<float>(std::move(get), std::move(set), to, seconds);
}
Tween TweenTo(std::function<Vector3()> get, std::function<void(const Vector3&)> set, const Vector3& to, float seconds) {
  return StartValue<Vector3>(std::move(get), std::move(set), to, seconds);
}

Tween FadeTo(Ref<CanvasGroup> group, float alpha, float seconds) {
  return Change(
      group, alpha, seconds, [](auto& one) { return one.Alpha(); },
      [](auto& one, float value) { one.SetAlpha(value); });
}
Tween FadeTo(Ref<Graphic> graphic, float alpha, float seconds) {
  return Change(
      graphic, alpha, seconds, [](auto& one) { return one.Alpha(); },
      [](auto& one, float value) { one.SetAlpha(value); });
}
Tween FillTo(Ref<Image> image, float amount, float seconds) {
  return Change(
      image, amount, seconds, [](auto& one) { return one.FillAmount(); },
      [](auto& one, float value) { one.SetFillAmount(value); });
}
Tween ScaleTo(Ref<Transform> transform, float scale, float seconds) {
  return Change(
      transform, Vector3{scale, scale, scale}, seconds, [](auto& one) { return one.LocalScale(); },
      [](auto& one, const Vector3& value) { one.SetLocalScale(value); });
}
Tween MoveTo(Ref<RectTransform> rect, Vector2 anchoredPosition, float seconds) {
  return Change(
      rect, Flat(anchoredPosition), seconds, [](auto& one) { return Flat(one.AnchoredPosition()); },
      [](auto& one, const Vector3& value) { one.SetAnchoredPosition(Flat(value)); });
}

Tween CountTo(Ref<Label> label, int from, int to, float seconds) {
  // Numbers may be longer than what a float holds.
  return Change(
      label, 1.0f, seconds, [](auto&) { return 0.0f; },
      [from, to](auto& one, float part) {
        // The tween itself runs from 0 to 1, and the number is worked out in double, where to -
        // from can't overflow: from 100 to 200, a part of 0.25 gives 125.
        const auto now = std::lround(from + (static_cast<double>(to) - from) * static_cast<double>(part));
        one.SetText(FormatForPlayer("{0:N0}", now));
      });
}

}  // namespace game
