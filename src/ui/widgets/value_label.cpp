/*
 * Shows a value through an optional format and can count to it frame by frame. The count runs as a
 * task nobody waits for; cancelling _count ends it.
 */
#include "ui/widgets/value_label.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/utils/display_text.h"
#include "platform/tasks/frame_loop.h"

namespace game {

void ValueLabel::Visit(Fields& fields) {
  fields("_label", _label, ".");
  fields("textFormat", textFormat);
  fields("_curve", _curve, R"({ "keys": [{ "time": 0, "value": 0 }, { "time": 1, "value": 1 }] })");
}

void ValueLabel::SetText(const std::string& text) {
  _label->SetText(textFormat.empty() ? text : FormatOrEmpty(textFormat, text));
}

void ValueLabel::DisplayAnimated(int from, int to, float duration, float delay, std::function<void()> callback) {
  Count(from, to, duration, delay, std::move(callback)).Forget();
}

Task<> ValueLabel::Count(int from, int to, float duration, float delay, std::function<void()> callback) {
  const auto token = _count.Begin();
  for (float elapsed = 0; elapsed < delay; elapsed += GameTime::Delta()) co_await NextFrame(token);
  // A duration of zero skips the loop, and with it the division.
  for (float elapsed = 0; elapsed < duration;) {
    elapsed += GameTime::Delta();
    const double part = std::clamp(_curve.Evaluate(elapsed / duration), 0.0f, 1.0f);
    // From 0 to 10 at part 0.25 gives 2.5, shown as 2 under the default rounding to even.
    SetText(static_cast<int>(std::nearbyint(std::lerp(from, to, part))));
    co_await NextFrame(token);
  }
  // Makes the end exact, even where the curve doesn't finish at 1.
  SetText(to);
  if (callback) callback();
}

}  // namespace game
