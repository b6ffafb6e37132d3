/*
 * Turns a value and its maximum into a text and a part of the full bar, and lets each kind of bar
 * show that part in its own way. Both setters with numbers meet in Show, which writes the label
 * and then calls the virtual ShowPart. The view of two stats stands apart and shares only the
 * division.
 */
#include "ui/widgets/labeled_bars.h"

#include <algorithm>

#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "platform/core/player_numbers.h"

namespace game {
namespace {

// A maximum of 0 or below gives 0 and is never divided by. The result isn't clamped: 12 of 40
// gives 0.3, but 50 of 40 gives 1.25.
float PartOf(double value, double max) { return max > 0 ? static_cast<float>(value / max) : 0; }

}  // namespace

void UILabeledBar::Visit(Fields& fields) {
  fields("_shortString", _shortString);
  fields("_label", _label);
  fields("_labelFormat", _labelFormat);
}

void UILabeledBar::Set(int value, int max) {
  const auto text = [this](std::int64_t number) {
    return _shortString ? ToShortString(number) : std::to_string(number);
  };
  Show(FormatOrEmpty(_labelFormat, text(value), text(max)), static_cast<float>(value), static_cast<float>(max));
}

void UILabeledBar::Set(float value, float max) { Show(FormatOrEmpty(_labelFormat, value, max), value, max); }

void UILabeledBar::Set(const std::string& text) {
  _label->SetText(text);
  SetVisible(_label, true);
}

void UILabeledBar::Show(const std::string& text, float value, float max) {
  // The qualified name avoids the virtual call, which would make the rectangle bar fill up before
  // the real part is set.
  UILabeledBar::Set(text);
  ShowPart(PartOf(value, max));
}

void UILabeledBar::Hide() { SetVisible(_label, false); }

void UILabeledImageBar::Visit(Fields& fields) {
  UILabeledBar::Visit(fields);
  fields("_image", _image);
}

void UILabeledRectBar::Visit(Fields& fields) {
  UILabeledBar::Visit(fields);
  fields("_fillRect", _fillRect, "");
  fields("_fillParent", _fillParent, "");
}

void UILabeledRectBar::OnWake() {
  if (!_fillRect) return;
  // With both anchors on the left edge, the x of the size delta is the width itself, while the
  // height still follows the parent.
  _fillRect->SetAnchors({0, 0}, {0, 1});
  InitializeSize();
}

void UILabeledRectBar::InitializeSize() {
  // ShowPart calls this too, as a value may arrive before OnWake. The size is taken once, so later
  // changes of the parent aren't followed.
  if (_sizeIsInitialized || !_fillParent) return;
  _sizeDeltaDefault = _fillParent->Size();
  _sizeIsInitialized = true;
}

void UILabeledRectBar::Set(const std::string& text) {
  UILabeledBar::Set(text);
  ShowPart(1);
}

void UILabeledRectBar::ShowPart(float part) {
  InitializeSize();
  if (_fillRect)
    _fillRect->SetSizeDelta({std::clamp(part, 0.0f, 1.0f) * _sizeDeltaDefault.x, _fillRect->SizeDelta().y});
}

void UILabeledSliderBar::Visit(Fields& fields) {
  UILabeledBar::Visit(fields);
  fields("_slider", _slider);
}

void StatsProgressBarView::Visit(Fields& fields) {
  fields("_currentStat", _currentStat);
  fields("_nextStat", _nextStat);
  fields("_currentStatText", _currentStatText);
  fields("_nextStatText", _nextStatText);
}

void StatsProgressBarView::ApplyValue(double current, double next, double max) {
  _currentStat->SetFillAmount(PartOf(current, max));
  _nextStat->SetFillAmount(PartOf(next, max));
  _currentStatText->SetText(FormatForPlayer("{0:F1}", current));
  _nextStatText->SetText(FormatForPlayer("{0:F1}", next));
}

}  // namespace game
