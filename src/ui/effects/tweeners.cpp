/*
 * Moves a fade, position, size or scale toward a target or along curves. Run ends the previous
 * run, lets the subclass prepare its object, reads the starting value and raises the running flag;
 * then Tick advances the time and hands the result of ValueNow to the subclass's SetValue. Finish
 * goes through the same Tick, while Kill drops the flag without touching the value. Fades and
 * sizes return to their first value before a run, positions and scales aren't reset.
 */
#include "ui/effects/tweeners.h"

#include <algorithm>
#include <utility>

#include "framework/scene/view_extensions.h"
#include "platform/core/errors.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

float ToPart(float value) { return std::clamp(value, 0.0f, 1.0f); }

}  // namespace

void UITweener::Visit(Fields& fields) {
  fields("_chain", _chain, "");
  fields("_mode", _mode, "LerpFrom");
  fields("_animationTime", _animationTime);
  fields("animationTimeScale", _animationTimeScale);
}

// The four lerp modes use the set time, and the curve mode lasts as long as its curves. Any other
// number, such as 10, throws.
float UITweener::AnimationTime() const {
  if (_mode == TweenMode::AbsoluteCurveSet) return GetAnimationCurveTime();
  if (_mode < TweenMode::RelativeLerp || _mode > TweenMode::CurveEasedLerpFrom)
    throw ArgumentOutOfRangeException("_mode");
  return _animationTime;
}

// An animation without length counts as over, which also avoids a division by zero.
float UITweener::T() const {
  const auto whole = AnimationTime();
  return whole > 0 ? _time / whole : 1;
}

// The run before ends first: its end would undo what is prepared for this one, and may hide the object.
UITweener& UITweener::Run(std::function<void()> callback, const Options& options) {
  if (IsActiveAndEnabled()) options.finish ? Finish(false) : Kill(false);
  _time = 0;
  Prepare2Run();
  // Prepare2Run may have activated the object, so the check comes again. If it is still inactive
  // no new run begins, and the callback is dropped uncalled.
  if (!IsActiveAndEnabled()) return *this;
  _loop = options.loop;
  if (_chain) _chain->Run(nullptr, options);
  _callback = std::move(callback);
  if (options.animationTimeScale > 0) _animationTimeScale = options.animationTimeScale;
  // Seconds win over the part: with 2 seconds in all, t = 0.25 begins at 0.5, but a given time of
  // 1 begins at 1.
  _time = options.time.value_or(options.t.value_or(0) * AnimationTime());
  _from = Value();
  _runningWithUpdate = true;
  if (options.immediately) Finish(true);
  return *this;
}

// Tick adds the frame's step to the full time, and a step above 0 leads into the ending branch.
// The loop flag has to go first, or Tick would wrap the time back to the start.
UITweener& UITweener::Finish(bool withCallbacks) {
  if (_chain) _chain->Finish(false);
  _loop = false;
  _time = AnimationTime();
  Tick(withCallbacks);
  return *this;
}

UITweener& UITweener::Kill(bool withCallbacks) {
  if (_chain) _chain->Kill(false);
  if (std::exchange(_runningWithUpdate, false) && withCallbacks) RunFinishCallbacks();
  return *this;
}

void UITweener::Tick(bool withCallbacks) {
  if (!_runningWithUpdate) return;
  _time += GameTime::Delta() * _animationTimeScale;
  const auto whole = AnimationTime();
  if (_loop && _time >= whole) _time -= whole;
  if (_time <= whole) return SetValue(ValueNow());
  // The exact end is set here because a frame seldom hits it: at 0.9 of 1 second a step of 0.2
  // gives 1.1.
  SetValue(_mode == TweenMode::AbsoluteCurveSet ? CurveValue(whole) : Target());
  // Cleared before OnEnd and the callbacks, so that a callback can call Run again without its new
  // run being switched off.
  _runningWithUpdate = false;
  OnEnd();
  if (withCallbacks) RunFinishCallbacks();
}

Vector3 UITweener::ValueNow() const {
  switch (_mode) {
    // Value() already holds the last step, so the steps add up: from 0 to 1, parts 0.1 and 0.2
    // give 0.1 and then 0.28, where LerpFrom gives 0.2.
    case TweenMode::RelativeLerp: return Lerp(Value(), Target(), ToPart(T()));
    case TweenMode::LerpFrom: return Lerp(_from, Target(), ToPart(T()));
    case TweenMode::CurveEasedRelativeLerp: return Eased(Value(), T());
    case TweenMode::CurveEasedLerpFrom: return Eased(_from, T());
    case TweenMode::AbsoluteCurveSet: break;
  }
  return CurveValue(_time);
}

void UITweener::RunFinishCallbacks() {
  // Emptied before the call: it fires once, and a new callback set by a Run inside it survives.
  if (const auto callback = std::exchange(_callback, nullptr)) callback();
  Finished.Raise();
}

void UIFadeTweener::Visit(Fields& fields) {
  UITweener::Visit(fields);
  fields("_canvasGroup", _canvasGroup, ".");
  fields("_disableOnAlpha0", _disableOnAlpha0);
  fields("_target", _target);
  fields("_curve", _curve);
}

Vector3 UIFadeTweener::Eased(const Vector3& from, float part) const {
  return Lerp(from, Target(), ToPart(_curve.Evaluate(part)));
}

// The alpha is remembered at waking or, if the object hasn't woken, at the first run, so that
// later runs don't begin from what the last one left.
float UIFadeTweener::StartValue() {
  if (!_startValue) _startValue = _canvasGroup->Alpha();
  return *_startValue;
}

void UIFadeTweener::Prepare2Run() {
  _canvasGroup->SetAlpha(StartValue());
  if (_disableOnAlpha0) SetVisible(this, true);
}

void UIFadeTweener::OnEnd() {
  // Only a completed run gets here, so a killed fade leaves its object active.
  if (_disableOnAlpha0 && _canvasGroup->Alpha() < 0.001f) SetVisible(this, false);
}

void UIPositionTweener::Visit(Fields& fields) {
  UITweener::Visit(fields);
  fields("_position", _position);
  fields("_target", _target);
  fields("_curveX", _curveX);
  fields("_curveY", _curveY);
  fields("_curveZ", _curveZ);
}

Vector3 UIPositionTweener::Value() const {
  const auto rect = GetComponent<RectTransform>();
  switch (_position) {
    case PositionType::World: return rect->Position();
    case PositionType::Local: return rect->LocalPosition();
    case PositionType::Anchored: return {rect->AnchoredPosition().x, rect->AnchoredPosition().y, 0};
  }
  throw ArgumentOutOfRangeException("_position");
}

void UIPositionTweener::SetValue(const Vector3& value) {
  const auto rect = GetComponent<RectTransform>();
  switch (_position) {
    case PositionType::World: return rect->SetPosition(value);
    case PositionType::Local: return rect->SetLocalPosition(value);
    case PositionType::Anchored: return rect->SetAnchoredPosition({value.x, value.y});
  }
}

Vector3 UIPositionTweener::Eased(const Vector3& /*from*/, float /*part*/) const {
  throw NotImplementedException("Positions don't move along easing curves.");
}

// An axis without keys stays as it is.
Vector3 UIPositionTweener::CurveValue(float time) const {
  auto value = Value();
  if (!_curveX.Keys().empty()) value.x = _curveX.Evaluate(time);
  if (!_curveY.Keys().empty()) value.y = _curveY.Evaluate(time);
  if (!_curveZ.Keys().empty()) value.z = _curveZ.Evaluate(time);
  return value;
}

float UIPositionTweener::GetAnimationCurveTime() const {
  return std::max({_curveX.Duration(), _curveY.Duration(), _curveZ.Duration()});
}

void UIExtentTweener::Visit(Fields& fields) {
  UITweener::Visit(fields);
  fields("_splitAxesTarget", _splitAxesTarget);
  fields("_targetVector", _targetVector);
  fields("_splitAxesCurves", _splitAxesCurves);
  fields("_curveX", _curveX);
  fields("_curveY", _curveY);
}

Vector3 UIExtentTweener::Target() const {
  const auto target = _splitAxesTarget ? _targetVector : CommonTarget();
  return {target.x, target.y, _depth};
}

Vector3 UIExtentTweener::Eased(const Vector3& from, float part) const {
  const auto x = ToPart(_curveX.Evaluate(part));
  if (!_splitAxesCurves) return Lerp(from, Target(), x);
  // The first curve slows down both axes.
  const auto way = Target() - from;
  // With the curves at 0.5 and 0.8, x covers 0.5 * 0.5 = 0.25 of its way and y 0.8 * 0.5 = 0.4.
  return from + Vector3{way.x * x, way.y * ToPart(_curveY.Evaluate(part)), way.z} * x;
}

Vector3 UIExtentTweener::CurveValue(float time) const {
  const auto x = _curveX.Evaluate(time);
  return {x, _splitAxesCurves ? _curveY.Evaluate(time) : x, _depth};
}

// The second curve counts only when the axes are split; otherwise a longer one would stretch the
// animation with nothing to show.
float UIExtentTweener::GetAnimationCurveTime() const {
  return _splitAxesCurves ? std::max(_curveX.Duration(), _curveY.Duration()) : _curveX.Duration();
}

void UIRectSizeDeltaTweener::Visit(Fields& fields) {
  UIExtentTweener::Visit(fields);
  fields("_targetValue", _targetValue, "[240, 120]");
}

Vector3 UIRectSizeDeltaTweener::Value() const {
  const auto size = GetComponent<RectTransform>()->SizeDelta();
  return {size.x, size.y, 0};
}

void UIRectSizeDeltaTweener::SetValue(const Vector3& value) {
  GetComponent<RectTransform>()->SetSizeDelta({value.x, value.y});
}

Vector3 UIRectSizeDeltaTweener::StartValue() {
  if (!_startValue) _startValue = Value();
  return *_startValue;
}

void UIScaleTweener::Visit(Fields& fields) {
  UIExtentTweener::Visit(fields);
  fields("_targetValue", _targetValue);
}

void UITweenPlayer::Visit(Fields& fields) {
  fields("_hint", _hint);
  fields("_includeChildren", _includeChildren);
  fields("_tweeners", _tweeners);
}

}  // namespace game
