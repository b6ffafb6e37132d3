#pragma once

#include <string>

#include "platform/animation/tween.h"
#include "platform/ui/label.h"

namespace game {

// A number that counts up or down to its new value.
class AnimatedValueText final : public Component {
 public:
  // While it counts, a newer value is shown at once.
  void SetValue(int newValue, const std::string& prefix);
  void SetCurrentValue(int value) { _currentValue = value; }  // where the next count begins
  void SetColor(const Color& color) { _valueText->SetColor(color); }

  void Visit(Fields& fields) override;

 private:
  Ref<Label> _valueText;
  float _duration = 3;  // seconds
  int _currentValue = 0;
  int _newValue = 0;
  Tween _count;
};

}  // namespace game
