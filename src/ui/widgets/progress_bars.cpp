/*
 * Moves bars to a value between 0 and 1, and draws each step through the subclass's Display. An
 * immediate value is drawn at once, while an animated one is only stored as a target, which
 * OnFrame then approaches frame by frame. Both ways share the current value, so a glide begins
 * where the bar stands.
 */
#include "ui/widgets/progress_bars.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

const LoggerOf<IntegerSeparatedProgressBar> s_log;

bool AreEqual(float a, float b) { return std::abs(a - b) < 0.01f; }

}  // namespace

// Shows the value even if one was set before: a 0 equals the initial value, and so wasn't displayed then.
void ProgressBar::OnWake() {
  // Target and current value both become 1, so the full bar has nothing to glide to.
  if (!_valueSet) _needValue = _currentValue = 1;
  Display(_currentValue);
}

void ProgressBar::SetValue(float value, bool immediately, Callback callback) {
  if (immediately)
    SetValueImmediate(value, callback);
  else
    SetValueAnimated(value, std::move(callback));
}

void ProgressBar::SetValueImmediate(float value, const Callback& callback) {
  _valueSet = true;
  // A bar that is already there neither redraws nor calls back: 0.505 after 0.5 changes nothing.
  if (AreEqual(_currentValue, value)) return;
  Display(value);
  // The target moves along, so a running glide ends on the next frame and its waiting callback is
  // called there.
  _needValue = _currentValue = value;
  if (callback) callback();
}

void ProgressBar::SetValueAnimated(float value, Callback callback) {
  // The former callback runs first, so a target that it sets can't replace the one asked for here.
  TakeCallback();
  _valueSet = true;
  _needValue = value;
  _callbackToCall = std::move(callback);
  _isAnimating = true;
}

// The callback is forgotten before the call, because it may set the next one.
void ProgressBar::TakeCallback() {
  if (const auto callback = std::exchange(_callbackToCall, nullptr)) callback();
}

void ProgressBar::OnFrame() {
  if (!_isAnimating) return;
  // A glide to the value already shown ends here too, so its callback still comes.
  if (AreEqual(_currentValue, _needValue)) {
    // Cleared before the callback, which may begin another glide that would otherwise be stopped.
    _isAnimating = false;
    return TakeCallback();
  }
  const auto step = _speed * GameTime::Delta();
  // At speed 1 and 0.02 seconds a frame, 0.5 bound for 0.8 goes to 0.52. The last step is cut to
  // what remains, so it can't overshoot. The speed mustn't be negative, or the limits would be
  // reversed.
  _currentValue += std::clamp(_needValue - _currentValue, -step, step);
  Display(_currentValue);
}

void EasyProgressBar::Visit(Fields& fields) {
  ProgressBar::Visit(fields);
  fields("_bar", _bar);
  fields("_maxValue", _maxValue);
}

void EasyProgressBar::OnWake() {
  ProgressBar::OnWake();
  // The base has drawn once with the template's width. From here on Display measures its own
  // rectangle: 200 wide at 0.25 gives 50.
  _maxValue.reset();
}

void EasyProgressBar::Display(float value) {
  _bar->SetSize(Axis::Horizontal, _maxValue.value_or(GetRect()->Size().x) * value);
}

void ImageProgressBar::Visit(Fields& fields) {
  ProgressBar::Visit(fields);
  fields("_progressBarFillImage", _progressBarFillImage);
}

void ShaderProgressBar::Visit(Fields& fields) {
  ProgressBar::Visit(fields);
  fields("_progressBarFillImage", _progressBarFillImage);
}

void ShaderProgressBar::InitColor(const Color& color) {
  _progressBarFillImage->SetColor(color);
  // The colour's alpha already shows the progress, so the value is only noted, not drawn.
  SetCurrentValue(color.a);
}

void SliderProgressBar::Visit(Fields& fields) {
  ProgressBar::Visit(fields);
  fields("_bar", _bar, ".");
}

void LabeledSliderProgressBar::Visit(Fields& fields) {
  fields("_bar", _bar);
  fields("_label", _label);
}

void LabeledSliderProgressBar::Display(int value, int max) {
  _label->textFormat = "{0}/" + std::to_string(max);
  _label->DisplayImmediate(value);
  _bar->SetValueImmediate(max != 0 ? static_cast<float>(value) / static_cast<float>(max) : 0);
}

void IntegerSeparatedProgressBar::Visit(Fields& fields) {
  fields("_filledColor", _filledColor);
  fields("_emptyColor", _emptyColor);
  fields("_bars", _bars, "5");
}

void IntegerSeparatedProgressBar::SetProgress(int value) {
  const auto count = static_cast<int>(_bars.size());
  // Values out of range are logged but still shown: 0 fills no bar, and 7 of 5 fills all five.
  if (value < 1) s_log.Error("Value [{0}] is less or equal than zero", value);
  if (value > count) s_log.Error("Value [{0}] is greater than [{1}] bars, add more to the template", value, count);
  for (int i = 0; i < count; ++i) _bars[static_cast<std::size_t>(i)]->SetColor(i < value ? _filledColor : _emptyColor);
}

}  // namespace game
