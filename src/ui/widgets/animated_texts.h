// Texts that take their time to appear.
#pragma once

#include <functional>
#include <string>

#include "platform/animation/animator.h"
#include "platform/ui/label.h"

namespace game {

// Types a text out. A tag appears whole, together with the character after it.
class PrintingText final : public Component {
 public:
  const std::string& GetText() const { return _textComponent->GetText(); }
  void SetText(std::string value);
  void ShowFullText();
  bool IsTextFull() const { return GetText() == _fullText; }

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  void Step();

  Ref<Label> _textComponent;
  float _dtForSymbol = 0.1f;  // seconds
  std::string _fullText;
  std::size_t _currentIndex = 0;  // in bytes
  float _currentTime = 0;         // since the last step
};

// Pops a coloured text up.
class TextBubble final : public Component, public Implements<IAnimationListener> {
 public:
  enum class BubbleTextColor : std::uint8_t { None, Neutral, Positive, Negative };

  void Show(const std::string& text, BubbleTextColor textColor, std::function<void()> onAnimationFinish = nullptr,
            std::function<void()> onAnimationMiddle = nullptr);

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 private:
  const Color& ColorOf(BubbleTextColor textColor) const;

  Ref<Animator> _animator;
  Ref<Label> _text;
  Color _positiveColor;
  Color _neutralColor;
  Color _negativeColor;
  std::function<void()> _animationFinish;
  std::function<void()> _animationMiddle;
  BubbleTextColor _currentTextColor = BubbleTextColor::None;
};

}  // namespace game
