// Bars that show a part of a whole, from 0 to 1.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "platform/ui/image.h"
#include "platform/ui/slider.h"
#include "ui/widgets/value_label.h"

namespace game {

// Jumps or glides to a value. It is full until a value is set. Values that differ by less than a hundredth are equal.
class ProgressBar : public UIBehaviour {
 public:
  using Callback = std::function<void()>;

  float CurrentValue() const { return _currentValue; }  // that is seen
  void SetValue(float value, bool immediately, Callback callback = nullptr);
  // Calls back only when there is something to change.
  void SetValueImmediate(float value, const Callback& callback = nullptr);
  // Calls back at the end, or when another one begins.
  void SetValueAnimated(float value, Callback callback = nullptr);

  void Visit(Fields& fields) override { fields("_speed", _speed); }

 protected:
  void OnWake() override;
  void OnFrame() override;
  virtual void Display(float value) = 0;
  void SetCurrentValue(float value) { _currentValue = value; }

 private:
  void TakeCallback();

  float _speed = 1;  // of the whole a second
  bool _isAnimating = false;
  bool _valueSet = false;
  float _needValue = 0;
  float _currentValue = 0;
  Callback _callbackToCall;
};

// By its length, of which the whole is that of the bar's own rectangle; until it is awake, what the template says.
class EasyProgressBar final : public ProgressBar {
 public:
  void SetBar(Ref<Graphic> bar) { _bar = bar->GetRect(); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void Display(float value) override;

 private:
  Ref<RectTransform> _bar;
  std::optional<float> _maxValue;
};

// Shows progress by how much of the picture is filled.
class ImageProgressBar final : public ProgressBar {
 public:
  void SetBar(Ref<Image> bar) { _progressBarFillImage = bar; }
  void Visit(Fields& fields) override;

 protected:
  void Display(float value) override { _progressBarFillImage->SetFillAmount(value); }

 private:
  Ref<Image> _progressBarFillImage;
};

// By the picture's opacity, for materials that make a bar of it.
class ShaderProgressBar final : public ProgressBar {
 public:
  void InitColor(const Color& color);
  void Visit(Fields& fields) override;

 protected:
  void Display(float value) override { _progressBarFillImage->SetAlpha(value); }

 private:
  Ref<Image> _progressBarFillImage;
};

class SliderProgressBar final : public ProgressBar {
 public:
  void Visit(Fields& fields) override;

 protected:
  void Display(float value) override { _bar->SetValueSilently(value); }

 private:
  Ref<Slider> _bar;
};

// A bar with its numbers: "3/10".
class LabeledSliderProgressBar final : public Component {
 public:
  void Display(int value, int max);
  void Visit(Fields& fields) override;

 private:
  Ref<SliderProgressBar> _bar;
  Ref<ValueLabel> _label;
};

// A row of lamps.
class IntegerSeparatedProgressBar final : public Component {
 public:
  void SetProgress(int value);
  void Visit(Fields& fields) override;

 private:
  Color _filledColor;
  Color _emptyColor{1, 1, 1, 0.2f};
  std::vector<Ref<Image>> _bars;
};

}  // namespace game
