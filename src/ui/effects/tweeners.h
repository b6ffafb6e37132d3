// Small animations that are set up in templates, and run by screens.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/animation/curve.h"
#include "platform/core/event.h"
#include "platform/ui/canvas.h"

namespace game {

enum class TweenMode : std::uint8_t {
  RelativeLerp = 1,  // each frame from where the value is: it comes near faster
  LerpFrom = 2,      // from where it was at the beginning
  CurveEasedRelativeLerp = 3,
  CurveEasedLerpFrom = 4,
  AbsoluteCurveSet = 50,  // the curve says the value itself, second by second
};

// Changes one property of its object. A chained one runs along.
class UITweener : public Component {
 public:
  struct Options {
    bool immediately = false;      // comes to its end at once
    bool finish = true;            // the run before comes to its end first, else it stops where it is
    std::optional<float> t;        // where to begin, as a part of the whole
    std::optional<float> time;     // the same in seconds
    float animationTimeScale = 0;  // 0 for the last one's
    bool loop = false;
  };

  Event<> Finished;  // by itself or by Finish

  // The callback is for this run alone.
  UITweener& Run(std::function<void()> callback = nullptr) { return Run(std::move(callback), Options()); }
  UITweener& Run(std::function<void()> callback, const Options& options);
  UITweener& Finish(bool withCallbacks);
  UITweener& Kill(bool withCallbacks = false);  // stays where it is

  float AnimationTime() const;
  float Time() const { return _time; }
  float T() const;  // the part that is over
  bool IsRunning() const { return _runningWithUpdate; }

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override { Tick(true); }

  // The property, with as many of its numbers as it has.
  virtual Vector3 Value() const = 0;
  virtual void SetValue(const Vector3& value) = 0;
  virtual Vector3 Target() const = 0;
  virtual Vector3 Eased(const Vector3& from, float part) const = 0;  // toward the target, along the curve
  virtual Vector3 CurveValue(float time) const = 0;
  virtual float GetAnimationCurveTime() const = 0;
  virtual void Prepare2Run() {}
  virtual void OnEnd() {}

 private:
  void Tick(bool withCallbacks);
  Vector3 ValueNow() const;
  void RunFinishCallbacks();

  Ref<UITweener> _chain;
  TweenMode _mode = TweenMode::AbsoluteCurveSet;
  float _animationTime = 1;
  float _animationTimeScale = 1;
  bool _runningWithUpdate = false;
  float _time = 0;
  bool _loop = false;
  Vector3 _from;
  std::function<void()> _callback;
};

// The opacity of a group. An object that is hidden appears with the run.
class UIFadeTweener final : public UITweener {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { StartValue(); }
  Vector3 Value() const override { return {_canvasGroup->Alpha(), 0, 0}; }
  void SetValue(const Vector3& value) override { _canvasGroup->SetAlpha(value.x); }
  Vector3 Target() const override { return {_target, 0, 0}; }
  Vector3 Eased(const Vector3& from, float part) const override;
  Vector3 CurveValue(float time) const override { return {_curve.Evaluate(time), 0, 0}; }
  float GetAnimationCurveTime() const override { return _curve.Duration(); }
  void Prepare2Run() override;
  void OnEnd() override;

 private:
  float StartValue();

  Ref<CanvasGroup> _canvasGroup;
  bool _disableOnAlpha0 = true;
  float _target = 1;
  AnimationCurve _curve;
  std::optional<float> _startValue;
};

class UIPositionTweener final : public UITweener {
 public:
  enum class PositionType : std::uint8_t { World = 1, Local = 2, Anchored = 3 };
  using Needs = Components<RectTransform>;

  void Visit(Fields& fields) override;

 protected:
  Vector3 Value() const override;
  void SetValue(const Vector3& value) override;
  Vector3 Target() const override { return _target; }
  Vector3 Eased(const Vector3& from, float part) const override;  // there is no such way for positions
  Vector3 CurveValue(float time) const override;
  float GetAnimationCurveTime() const override;

 private:
  PositionType _position = PositionType::Anchored;
  Vector3 _target;
  AnimationCurve _curveX;
  AnimationCurve _curveY;
  AnimationCurve _curveZ;
};

// The base for sizes and scales: one target and curve for both axes, or one for each.
class UIExtentTweener : public UITweener {
 public:
  void Visit(Fields& fields) override;

 protected:
  explicit UIExtentTweener(float depth) : _depth(depth) {}
  virtual Vector2 CommonTarget() const = 0;
  Vector3 Target() const override;
  Vector3 Eased(const Vector3& from, float part) const override;
  Vector3 CurveValue(float time) const override;
  float GetAnimationCurveTime() const override;

 private:
  const float _depth;  // what the third number goes to
  bool _splitAxesTarget = false;
  Vector2 _targetVector{_depth, _depth};
  bool _splitAxesCurves = false;
  AnimationCurve _curveX;
  AnimationCurve _curveY;
};

class UIRectSizeDeltaTweener final : public UIExtentTweener {
 public:
  using Needs = Components<RectTransform>;

  UIRectSizeDeltaTweener() : UIExtentTweener(0) {}
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { StartValue(); }
  Vector3 Value() const override;
  void SetValue(const Vector3& value) override;
  Vector2 CommonTarget() const override { return _targetValue; }
  void Prepare2Run() override { SetValue(StartValue()); }

 private:
  Vector3 StartValue();

  Vector2 _targetValue;
  std::optional<Vector3> _startValue;
};

class UIScaleTweener final : public UIExtentTweener {
 public:
  UIScaleTweener() : UIExtentTweener(1) {}
  void Visit(Fields& fields) override;

 protected:
  Vector3 Value() const override { return GetTransform()->LocalScale(); }
  void SetValue(const Vector3& value) override { GetTransform()->SetLocalScale(value); }
  Vector2 CommonTarget() const override { return {_targetValue, _targetValue}; }

 private:
  float _targetValue = 1;
};

// A list of tweeners that belong together, for code that runs them all.
class UITweenPlayer final : public Component {
 public:
  const std::string& Hint() const { return _hint; }
  bool IncludeChildren() const { return _includeChildren; }
  const std::vector<Ref<UITweener>>& Tweeners() const { return _tweeners; }

  void Visit(Fields& fields) override;

 private:
  std::string _hint;
  bool _includeChildren = false;
  std::vector<Ref<UITweener>> _tweeners;
};

}  // namespace game
