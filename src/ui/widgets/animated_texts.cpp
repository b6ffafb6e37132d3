/*
 * Types a text out over the frames, and pops coloured texts up by an animator trigger. For typing,
 * SetText starts anew with an empty label, and OnFrame turns the time that has passed into steps
 * and shows the part up to the current byte. For a bubble, Show stores the text, colour and two
 * actions, which the events of the animation run later.
 */
#include "ui/widgets/animated_texts.h"

#include <algorithm>
#include <utility>

#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

constexpr AnimationId kShow = "show";

// In UTF-8 the later bytes of a character look like 10xxxxxx: "ä" is C3 A4, and A4 & C0 gives 80.
bool ContinuesCharacter(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) == 0x80; }

}  // namespace

void PrintingText::Visit(Fields& fields) {
  fields("_textComponent", _textComponent, ".");
  fields("dtForSymbol", _dtForSymbol);
}

void PrintingText::SetText(std::string value) {
  _fullText = std::move(value);
  _currentIndex = 0;
  _currentTime = 0;
  _textComponent->SetText("");
}

void PrintingText::ShowFullText() {
  // With the index at the end, OnFrame returns early and types nothing more.
  _currentIndex = _fullText.size();
  _textComponent->SetText(_fullText);
}

void PrintingText::OnFrame() {
  if (_currentIndex == _fullText.size()) return;
  _currentTime += GameTime::Delta();
  // One long frame may take several steps, and the time left over counts for the next one, so the
  // pace doesn't depend on the frame rate.
  for (; _currentTime > _dtForSymbol && _currentIndex < _fullText.size(); _currentTime -= _dtForSymbol) Step();
  _textComponent->SetText(_fullText.substr(0, _currentIndex));
}

void PrintingText::Step() {
  const auto size = _fullText.size();
  // Tags in a row are skipped in one step. For a '<' that is never closed, find gives npos, and
  // min makes that the last byte, so the index lands on the end and not beyond it.
  while (_currentIndex < size && _fullText[_currentIndex] == '<')
    _currentIndex = std::min(_fullText.find('>', _currentIndex), size - 1) + 1;
  if (_currentIndex < size) ++_currentIndex;
  while (_currentIndex < size && ContinuesCharacter(_fullText[_currentIndex])) ++_currentIndex;
}

void TextBubble::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_text", _text);
  fields("_positiveColor", _positiveColor);
  fields("_neutralColor", _neutralColor);
  fields("_negativeColor", _negativeColor);
}

void TextBubble::VisitAnimation(AnimationEvents& events) {
  // The action is copied because it may show the next text.
  const auto run = [](std::function<void()> action) {
    if (action) action();
  };
  events("OnAnimationMiddle", [this, run] { run(_animationMiddle); }, kShow);
  events("OnAnimationFinish", [this, run] { run(_animationFinish); }, kShow);
}

void TextBubble::Show(const std::string& text, BubbleTextColor textColor, std::function<void()> onAnimationFinish,
                      std::function<void()> onAnimationMiddle) {
  // A first Show with None leaves the label's colour alone, as the bubble starts with None. After
  // Positive, None sets the neutral colour.
  if (textColor != _currentTextColor) _text->SetColor(ColorOf(textColor));
  _currentTextColor = textColor;
  _animationFinish = std::move(onAnimationFinish);
  _animationMiddle = std::move(onAnimationMiddle);
  _text->SetText(text);
  // Comes last, so that the animation's events find the new actions. Those of an earlier Show are
  // replaced, even if they haven't run.
  _animator->SetTrigger(kShow);
}

const Color& TextBubble::ColorOf(BubbleTextColor textColor) const {
  switch (textColor) {
    case BubbleTextColor::None:
    case BubbleTextColor::Neutral: return _neutralColor;
    case BubbleTextColor::Positive: return _positiveColor;
    case BubbleTextColor::Negative: return _negativeColor;
  }
  throw ArgumentOutOfRangeException("textColor");
}

}  // namespace game
