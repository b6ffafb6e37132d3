// Views of a number that write it in a way of their own.
#pragma once

#include <cstdint>

#include "platform/animation/tween.h"
#include "ui/widgets/text_view.h"

namespace game {

// Shows an amount in the short form: "12.5K".
class CurrencyRewardBlockView final : public Component {
 public:
  void SetValue(std::int64_t value);
  void SetColor(const Color& color) { _amount->SetColor(color); }
  void Visit(Fields& fields) override { fields("_amount", _amount); }

 private:
  Ref<Label> _amount;
};

// Can run to its new value, with one decimal. A value that is applied meanwhile ends the run.
class AnimatedRaisingParameterView final : public RaisingNamedParameterView {
 public:
  float AnimatedValue() const { return _animatedValue; }
  void SetAnimatedValue(float value);

  using TextView::ApplyValue;
  void ApplyValue(const std::string& value) override;
  void ApplyValueAnimated(float value);
  void Visit(Fields& fields) override;

 private:
  float _duration = 0.15f;  // seconds
  float _animatedValue = 0;
  Tween _run;
};

}  // namespace game
