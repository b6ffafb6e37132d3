// A number in a text, which may count its way there.
#pragma once

#include <functional>
#include <string>

#include "platform/animation/curve.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"
#include "platform/ui/label.h"

namespace game {

class ValueLabel final : public Component {
 public:
  std::string textFormat;  // with "{0}" for the value; empty for the value alone

  void SetText(int value) { SetText(std::to_string(value)); }
  void SetText(const std::string& text);
  // Ends a count first.
  void DisplayImmediate(const auto& value) {
    Break();
    SetText(value);
  }
  // Along the template's curve; times are seconds.
  void DisplayAnimated(int from, int to, float duration, float delay, std::function<void()> callback = nullptr);
  void Break() { _count.Cancel(); }  // where it stands, and without the callback

  void Visit(Fields& fields) override;

 protected:
  void OnDisable() override { Break(); }

 private:
  Task<> Count(int from, int to, float duration, float delay, std::function<void()> callback);

  Ref<Label> _label;
  AnimationCurve _curve{{{0, 0, 2, 2}, {1, 1}}};  // eases out unless the template has another
  LatestLoad _count;
};

}  // namespace game
