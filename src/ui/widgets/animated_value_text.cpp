/*
 * Counts a label to a new number with a tween, and adds the prefix at each update.
 */
#include "ui/widgets/animated_value_text.h"

namespace game {

void AnimatedValueText::Visit(Fields& fields) {
  fields("_valueText", _valueText);
  fields("_duration", _duration);
}

void AnimatedValueText::SetValue(int newValue, const std::string& prefix) {
  _newValue = newValue;
  // Killing a running count sets _currentValue to the _newValue stored just above, hence that
  // order; the next count then starts at its goal.
  _count.Kill();
  _count = CountTo(_valueText, _currentValue, newValue, _duration).OnKill([self = Ref(this)] {
    if (self) self->_currentValue = self->_newValue;
  });
  if (!prefix.empty()) _count.OnUpdate([label = _valueText, prefix] { label->SetText(prefix + label->GetText()); });
}

}  // namespace game
