// Texts in the interface.
#pragma once

#include <string>
#include <vector>

#include "platform/core/event.h"
#include "platform/text/text.h"
#include "platform/ui/graphic.h"
#include "platform/ui/layout.h"

namespace game {

// A text in its rectangle; see platform/text/text.h for what it may hold.
class Label final : public Graphic {
 public:
  Label() { _snapsToPixels = true; }

  const std::string& GetText() const { return _text; }
  void SetText(std::string text);
  // Stands in previews for what code will write. A label that has one is meant to have a text whenever it is seen.
  const std::string& Sample() const { return _sample; }

  void SetFontSize(float size);
  void SetRich(bool isRich);  // whether tags count
  void SetWraps(bool wraps);  // into as many lines as it needs
  void SetAlignment(HorizontalAlignment horizontal, VerticalAlignment vertical);
  VerticalAlignment GetVerticalAlignment() const { return _verticalAlignment; }

  // The room that the text wants, in one line if it can, or when it is broken into this width.
  Vector2 PreferredSize();
  float PreferredHeight(float width);
  LayoutSize GetLayoutSize(Axis axis) override;

  // The characters in the rectangle, from left to right and line by line, with their places in its own space.
  struct Character {
    char16_t character;
    Rect place;
  };
  std::vector<Character> Characters();

  // Raised when another text is about to be seen, not when it only moves or changes its colour.
  Event<> PreRender;

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;
  void BuildMesh(UIMesh& mesh) override;

 private:
  // The text as it stands in the rectangle.
  struct Setting {
    std::vector<Text::Line> lines;
    float scale = 1;  // of the font's size, when it had to shrink
    float top = 0;
  };

  const Text& Shaped();
  Setting Typeset();
  float WidthForLines(float width) const;
  template <class Function>
  void ForEachGlyph(const Setting& setting, Function function);
  void ChangeText();

  std::string _text;
  std::string _sample;
  Color _shadow{0, 0, 0, 0};
  float _drop = 0;  // lowers the text by this part of its size, which centres a font of capitals
  Ref<Font> _font;
  float _fontSize = 24;
  float _minFontSize = 0;
  bool _isBold = false;
  bool _isRich = true;
  bool _wraps = true;
  HorizontalAlignment _horizontalAlignment = HorizontalAlignment::Left;
  VerticalAlignment _verticalAlignment = VerticalAlignment::Top;
  Text _shaped;
  bool _isStale = true;
  bool _isAnother = true;
};

}  // namespace game
