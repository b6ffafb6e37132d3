/*
 * Writes an amount in short form, and a parameter that can run to its new value. The run reads and
 * sets _animatedValue; a text applied directly ends it and is parsed, so that the next run starts
 * from there.
 */
#include "ui/widgets/number_views.h"

#include <algorithm>
#include <charconv>

#include "framework/utils/display_text.h"
#include "platform/core/player_numbers.h"

namespace game {

void CurrencyRewardBlockView::SetValue(std::int64_t value) { _amount->SetText(ToShortString(value)); }

void AnimatedRaisingParameterView::SetAnimatedValue(float value) {
  _animatedValue = value;
  // The qualified call bypasses the override below, which would kill the run at its first step.
  TextView::ApplyValue(FormatForPlayer("{0:F1}", value));
}

void AnimatedRaisingParameterView::ApplyValue(const std::string& value) {
  _run.Kill();
  auto plain = value;  // German, for example, has a comma before the decimals.
  std::ranges::replace(plain, ',', '.');
  const auto* const end = plain.data() + plain.size();
  float number = 0;
  // The whole text has to be a number: "12,5" gives 12.5, while "12%" leaves the old value as the
  // start of the next run.
  if (std::from_chars(plain.data(), end, number) == std::from_chars_result{end, {}}) _animatedValue = number;
  TextView::ApplyValue(value);
}

void AnimatedRaisingParameterView::ApplyValueAnimated(float value) {
  if (value == _animatedValue) return;
  _run.Kill();
  _run = TweenTo([this] { return _animatedValue; }, [this](float now) { SetAnimatedValue(now); }, value, _duration)
             .BindTo(Ref(this));
}

void AnimatedRaisingParameterView::Visit(Fields& fields) {
  RaisingNamedParameterView::Visit(fields);
  fields("_duration", _duration);
}

}  // namespace game
