/*
 * Turns a string into quads and tells layouts how much room it wants. Shaping is costly state kept
 * in _shaped and renewed only when it is asked for after a change; breaking into lines is done
 * afresh for each width. Typeset chooses the lines, the scale and the upper edge for the present
 * rectangle, and ForEachGlyph walks that result for both the mesh and the list of characters.
 * ForEachGlyph reads _shaped as it stands, so Typeset has to run before it.
 */
#include "platform/ui/label.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "platform/core/fields.h"
#include "platform/text/glyph_atlas.h"

namespace game {
namespace {

constexpr float kUnlimited = std::numeric_limits<float>::infinity();
constexpr float kRounding = 0.01f;  // a text fits into the width that it asked for
constexpr float kSlant = 0.2f;
// The depth is a 24th of the font's size but at least 2: size 24 would give 1 and gets 2, size 96
// gives 4.
constexpr float kLeastShadow = 2;
constexpr float kShadowPerSize = 1.0f / 24;
constexpr int kLargestGlyph = 256;  // in pixels; larger ones are scaled up

float HeightOf(const std::vector<Text::Line>& lines) {
  float height = 0;
  for (const auto& line : lines) height += line.Height();
  return height;
}

// The width of the longest part that no line may divide. Signs of the far east may stand on lines of their own.
float LongestWord(const Text& text) {
  constexpr char16_t kFirstFarEastern = 0x2E80;
  float longest = 0;
  float width = 0;
  for (const auto& glyph : text.Glyphs()) {
    const auto character = text.Characters()[glyph.character];
    // Spaces and line breaks end a word without counting, whereas a hyphen below is counted first
    // and ends it afterwards: with advances of 10, "ab-cd" gives 30.
    width = character == u' ' || character == u'\n' ? 0 : width + glyph.advance;
    longest = std::max(longest, width);
    if (character == u'-' || character >= kFirstFarEastern) width = 0;
  }
  return longest;
}

// A word or two at the end of a short text get company from the lines above. No word is broken for that.
void EvenOut(std::vector<Text::Line>& lines, const Text& text, float width) {
  constexpr std::size_t kMostLines = 4;
  constexpr int kRounds = 6;
  // A last line that fills more than half of the width is good enough.
  if (lines.size() < 2 || lines.size() > kMostLines || lines.back().width > width / 2) return;
  // The narrowest room in which the text needs no further line.
  float narrow = std::max(width / 2, LongestWord(text));
  // Halves the range between a width taken as too narrow and one known to do. With a width of 400
  // and a longest word of 120 it tries 300 first, and after six rounds the range is about 3 wide.
  // Lines are replaced only by a try that needs no more of them, so the text never gets higher by
  // a line.
  for (int round = 0; round < kRounds && narrow < width; ++round) {
    const auto middle = (narrow + width) / 2;
    const auto& tried = text.Lines(middle);
    if (tried.size() > lines.size()) {
      narrow = middle;
    } else {
      lines = tried;
      width = middle;
    }
  }
}

// Shears the last four vertices, so it must follow directly on the AddQuad of its glyph. Points at
// the base stay; one that is 10 above it moves right by 2, one below it moves left.
void Slant(std::vector<UIVertex>& vertices, float base) {
  for (auto i = vertices.size() - 4; i < vertices.size(); ++i)
    vertices[i].position.x += (vertices[i].position.y - base) * kSlant;
}

}  // namespace

void Label::Visit(Fields& fields) {
  Graphic::Visit(fields);
  fields("text", _text);
  fields("sample", _sample);
  fields("shadow", _shadow);
  fields("drop", _drop);
  fields("font", _font);
  fields("fontSize", _fontSize);
  fields("minFontSize", _minFontSize);
  fields("bold", _isBold);
  fields("rich", _isRich);
  fields("wraps", _wraps);
  fields("horizontalAlignment", _horizontalAlignment);
  fields("verticalAlignment", _verticalAlignment);
}

void Label::Validate() {
  Graphic::Validate();
  ChangeText();
}

// Two flags, because they are used up at different times: a layout may have the text shaped long
// before the mesh is built, and PreRender must still be raised then.
void Label::ChangeText() {
  _isStale = true;
  _isAnother = true;
  SetVerticesDirty();
  Layout::Mark(*GetRect());
}

void Label::SetText(std::string text) {
  if (text == _text) return;
  _text = std::move(text);
  ChangeText();
}

void Label::SetFontSize(float size) {
  if (size == _fontSize) return;
  _fontSize = size;
  ChangeText();
}

void Label::SetRich(bool isRich) {
  if (isRich == _isRich) return;
  _isRich = isRich;
  ChangeText();
}

// Wrapping only changes how the shaped text is broken, so the shaping stays valid and PreRender is
// not due.
void Label::SetWraps(bool wraps) {
  _wraps = wraps;
  SetVerticesDirty();
  Layout::Mark(*GetRect());
}

// No layout is marked, as alignment doesn't enter into the size that the label wants.
void Label::SetAlignment(HorizontalAlignment horizontal, VerticalAlignment vertical) {
  _horizontalAlignment = horizontal;
  _verticalAlignment = vertical;
  SetVerticesDirty();
}

// Font, size, boldness and tags go into the shaping, so a change of one has to pass through
// ChangeText to be seen here.
const Text& Label::Shaped() {
  if (std::exchange(_isStale, false)) _shaped = Text(_text, {_font, _fontSize, _isBold, _isRich});
  return _shaped;
}

// Without the allowance, a rectangle set to just the preferred width could lose its last word to a
// rounding error.
float Label::WidthForLines(float width) const { return _wraps ? width + kRounding : kUnlimited; }

Vector2 Label::PreferredSize() {
  const auto& text = Shaped();
  return {text.Width(), HeightOf(text.Lines(kUnlimited))};
}

float Label::PreferredHeight(float width) { return HeightOf(Shaped().Lines(WidthForLines(width))); }

// The height depends on the width that the rectangle has now, so widths must be settled before
// heights are asked for. The least size is 0: a layout short of room may squeeze a label.
LayoutSize Label::GetLayoutSize(Axis axis) {
  return {0, axis == Axis::Horizontal ? Shaped().Width() : PreferredHeight(GetRect()->Size().x), 0};
}

// Tries scales from 1 downwards, 5% at a time, until the text fits or the least size is reached.
// With sizes 24 and 12 the least scale is 0.5, and the fourteenth step, which would give 0.488, is
// held there.
Label::Setting Label::Typeset() {
  constexpr float kStep = 0.95f;
  const auto room = GetRect()->LocalRect();
  const auto& text = Shaped();
  const auto least = _minFontSize / _fontSize;  // _fontSize times this may come out above _minFontSize
  Setting setting;
  for (;;) {
    // Lines are measured at the full font size, so the room is enlarged instead: 200 wide at scale
    // 0.5 breaks like 400.
    setting.lines = text.Lines(WidthForLines(room.width / setting.scale));
    // Scales are compared, not sizes: the last step sets exactly this value, which is what ends
    // the loop for a text that never fits.
    if (_minFontSize <= 0 || setting.scale <= least) break;
    // A word that is longer than the line would go on in the next one.
    const auto widest = std::max(std::ranges::max(setting.lines, {}, &Text::Line::width).width, LongestWord(text));
    if (HeightOf(setting.lines) * setting.scale <= room.height + kRounding &&
        widest * setting.scale <= room.width + kRounding)
      break;
    setting.scale = std::max(setting.scale * kStep, least);
  }
  if (_wraps) EvenOut(setting.lines, text, room.width / setting.scale);
  const auto spare = room.height - HeightOf(setting.lines) * setting.scale;
  // The alignment counts 0, 1, 2 from the top, and y grows upwards. A text 40 high in a room of
  // 100 has 60 to spare, so in the middle it begins 30 below the upper edge. If it is too high,
  // the spare is negative and it sticks out at both ends.
  setting.top = room.y + room.height - spare * static_cast<float>(_verticalAlignment) / 2;
  setting.top -= _drop * _fontSize * setting.scale;
  return setting;
}

// Calls with each glyph and the point on its line where it begins.
template <class Function>
void Label::ForEachGlyph(const Setting& setting, Function function) {
  const auto room = GetRect()->LocalRect();
  auto top = setting.top;
  for (const auto& line : setting.lines) {
    const auto spare = room.width - line.width * setting.scale;
    Vector2 pen{room.x + spare * static_cast<float>(_horizontalAlignment) / 2, top - line.ascent * setting.scale};
    // Glyphs come in the order in which they stand from left to right, which differs from that of
    // the characters where scripts run leftwards.
    for (const auto index : _shaped.VisualOrder(line)) {
      const auto& glyph = _shaped.Glyphs()[index];
      function(glyph, pen);
      pen.x += glyph.advance * setting.scale;
    }
    top -= line.Height() * setting.scale;
  }
}

void Label::BuildMesh(UIMesh& mesh) {
  const auto setting = Typeset();
  const auto pixels = PixelsPerUnit();
  const auto ownColor = Color32::From(GetColor());
  const auto toPixel = [pixels](float unit) { return std::round(unit * pixels) / pixels; };
  // Shadows are black: of their colour only the opacity counts.
  const auto shadowDepth = _shadow.a > 0 ? toPixel(std::max(kLeastShadow, _fontSize * kShadowPerSize)) : 0;
  const auto shadowColor = Color32::From({0, 0, 0, _shadow.a});
  ForEachGlyph(setting, [&](const Text::Glyph& glyph, Vector2 pen) {
    const auto& span = _shaped.SpanOf(glyph);
    const auto size = span.size * setting.scale;
    auto color = span.color.value_or(ownColor);
    // A colour from a tag replaces the label's, but its opacity is multiplied by the label's, so
    // that fading the label fades these parts too.
    color.a = span.color ? (*span.color * ownColor).a : ownColor.a;
    const Vector2 at{toPixel(pen.x + glyph.offset.x * setting.scale),
                     toPixel(pen.y + (span.rise + glyph.offset.y) * setting.scale)};
    if (span.sprite) {
      // The picture stands on half the font's descent: with a descent of -0.2 and size 30 it
      // begins 3 below the baseline.
      const Rect place{at.x, at.y + _shaped.FontOf(glyph).Descent() * size / 2, glyph.advance * setting.scale, size};
      if (shadowDepth > 0)
        mesh.AddQuad(span.sprite->GetTexture(), {place.x, place.y - shadowDepth, place.width, place.height},
                     span.sprite->OuterUv(), shadowColor * ownColor);
      mesh.AddQuad(span.sprite->GetTexture(), place, span.sprite->OuterUv(), color);
      return;
    }
    const auto drawn = std::clamp(static_cast<int>(std::lround(size * pixels)), 1, kLargestGlyph);
    // The length of one pixel of the picture. Usually that is a pixel of the screen, which keeps
    // glyphs sharp; size 200 at 2 pixels per unit would need 400, so it is drawn with 256 and each
    // covers 200 / 256 units.
    const auto unit = drawn == kLargestGlyph ? size / static_cast<float>(drawn) : 1 / pixels;
    const auto& picture = GlyphAtlas::Get(_shaped.FontOf(glyph), glyph.id, drawn,
                                          {static_cast<int>(std::lround(shadowDepth / unit)), shadowColor.a});
    // A glyph without a picture still takes its advance, since ForEachGlyph moves the pen.
    if (!picture.texture) return;
    const auto& place = picture.place;
    mesh.AddQuad(picture.texture,
                 {at.x + place.x * unit, at.y + place.y * unit, place.width * unit, place.height * unit}, picture.uv,
                 color);
    if (span.isItalic) Slant(mesh.Vertices, at.y);
  });
  // The flag falls before the listeners run, so if one of them sets another text, the next build
  // announces that as well.
  if (std::exchange(_isAnother, false)) PreRender.Raise();
}

// Places are not rounded to pixels and reach from the font's descent to its ascent, so they are
// even boxes along the line and not the outlines of what is drawn.
std::vector<Label::Character> Label::Characters() {
  std::vector<Character> characters;
  const auto setting = Typeset();
  ForEachGlyph(setting, [&](const Text::Glyph& glyph, Vector2 pen) {
    const auto& font = _shaped.FontOf(glyph);
    const auto size = _shaped.SpanOf(glyph).size * setting.scale;
    characters.push_back({_shaped.Characters()[glyph.character],
                          {pen.x, pen.y + font.Descent() * size, glyph.advance * setting.scale,
                           (font.Ascent() - font.Descent()) * size}});
  });
  return characters;
}

}  // namespace game
