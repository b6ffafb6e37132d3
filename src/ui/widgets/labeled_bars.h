// Bars that say their numbers: "12/40".
#pragma once

#include <string>

#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/slider.h"

namespace game {

// The label alone. A bar whose maximum isn't above 0 is empty.
class UILabeledBar : public Component {
 public:
  void Set(int value, int max);
  void Set(float value, float max);
  virtual void Set(const std::string& text);
  void Hide();  // the label only

  void Visit(Fields& fields) override;

 protected:
  virtual void ShowPart(float /*part*/) {}

 private:
  void Show(const std::string& text, float value, float max);

  bool _shortString = false;  // whole numbers are shortened
  Ref<Label> _label;
  std::string _labelFormat = "{0}/{1}";
};

class UILabeledImageBar final : public UILabeledBar {
 public:
  void Visit(Fields& fields) override;

 private:
  void ShowPart(float part) override { _image->SetFillAmount(part); }

  Ref<Image> _image;
};

// Sets the width of a rectangle. With a text in place of numbers it is full.
class UILabeledRectBar final : public UILabeledBar {
 public:
  using UILabeledBar::Set;
  void Set(const std::string& text) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowPart(float part) override;
  void InitializeSize();

  Ref<RectTransform> _fillRect;
  Ref<RectTransform> _fillParent;  // has the size of the full bar
  bool _sizeIsInitialized = false;
  Vector2 _sizeDeltaDefault;
};

class UILabeledSliderBar final : public UILabeledBar {
 public:
  void Visit(Fields& fields) override;

 private:
  void ShowPart(float part) override { _slider->SetValue(part); }

  Ref<Slider> _slider;
};

// A value beside what it will be after an upgrade.
class StatsProgressBarView final : public Component {
 public:
  void ApplyValue(double current, double next, double max);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _currentStat;
  Ref<Image> _nextStat;
  Ref<Label> _currentStatText;
  Ref<Label> _nextStatText;
};

}  // namespace game
