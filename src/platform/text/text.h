// Texts with their letters chosen and measured, ready to be broken into lines of any width.
//
// Rich texts may hold <b>, <i>, <color=#RRGGBB> (or a name), <size=20> (or 80%), <voffset=0.2em>, each with its end
// </...>, and <br> and <sprite name="coin" color="#FFCC00">. Other text in angle brackets stays as it is.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/graphics/sprite.h"
#include "platform/text/font.h"

namespace game {

struct TextStyle {
  Ref<Font> font;  // null for the default
  float size = 24;
  bool isBold = false;
  bool isRich = true;
};

class Text {
 public:
  // A change of the style by tags.
  struct Span {
    float size = 0;
    float rise = 0;
    bool isBold = false;
    bool isItalic = false;
    std::optional<Color32> color;
    Ref<Sprite> sprite;
  };

  // In the order of reading.
  struct Glyph {
    std::uint32_t id = 0;
    std::uint32_t character = 0;  // its place in Characters
    std::uint16_t span = 0;
    std::uint8_t font = 0;
    std::uint8_t level = 0;  // odd when it is read from right to left
    float advance = 0;
    Vector2 offset;
  };

  struct Line {
    std::size_t first = 0;
    std::size_t end = 0;
    float width = 0;  // without the space at its end
    float ascent = 0;
    float descent = 0;  // below the line: positive
    float Height() const { return ascent + descent; }
  };

  Text() = default;
  Text(std::string_view text, const TextStyle& style);

  // Without tags. A sprite is U+FFFC.
  const std::u16string& Characters() const { return _characters; }
  const std::vector<Glyph>& Glyphs() const { return _glyphs; }
  const Span& SpanOf(const Glyph& glyph) const { return _spans[glyph.span]; }
  const Font& FontOf(const Glyph& glyph) const { return *_fonts[glyph.font]; }

  float Width() const { return _width; }              // when only the text's own line ends break it
  const std::vector<Line>& Lines(float width) const;  // until the next call
  // The line's glyphs from left to right.
  std::vector<std::size_t> VisualOrder(const Line& line) const;

 private:
  struct Run;

  void Shape(bool isSimple);
  void ShapeRun(const Run& run);
  bool SetLetters(const Run& run);
  std::uint8_t FontOf(std::int32_t character, const Span& span, const Run& before);
  std::uint8_t FontIndex(const Font& font);
  Line LineOf(std::size_t first, std::size_t end) const;
  bool IsSpace(const Glyph& glyph) const;
  std::vector<bool> Breaks() const;

  std::u16string _characters;
  std::vector<std::uint16_t> _spanOf;  // for each character
  std::vector<Span> _spans;
  std::vector<std::shared_ptr<const Font>> _fonts;  // the first is the text's own
  std::vector<Glyph> _glyphs;
  float _width = -1;
  mutable std::vector<Line> _lines;  // for the width that was asked for last
  mutable float _linesWidth = -1;
};

// The pictures that texts may name.
class TextSprites {
 public:
  static void Set(std::string name, Ref<Sprite> sprite);
  // Is asked for the names that have no sprite yet.
  static void SetSource(std::function<Ref<Sprite>(const std::string& name)> source);
  static Ref<Sprite> Find(std::string_view name);
};

}  // namespace game
