/*
 * Turns UTF-8 text, with or without tags, into measured glyphs in the order of reading, and breaks
 * these into lines on demand. The constructor fills the characters and a span index for each, then
 * Shape cuts them into runs of one font, level, script and span, and ShapeRun appends the glyphs
 * of each run. Lines and VisualOrder work on the finished glyphs and shape nothing anew. The ICU
 * and HarfBuzz objects are static and shared by all texts, and Lines keeps its last answer, so
 * callers have to take turns.
 */
#include "platform/text/text.h"

#include <hb.h>
#include <unicode/ubidi.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/uscript.h>
#include <unicode/ustring.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <charconv>
#include <limits>
#include <map>
#include <utility>

namespace game {
namespace {

// Holds the place of a sprite among the characters, so that line breaking and the reading order
// see exactly one character there.
constexpr char16_t kSprite = 0xFFFC;
constexpr char16_t kFirstRightToLeft = 0x590;  // nothing before it is read that way

std::map<std::string, Ref<Sprite>, std::less<>> s_sprites;
std::function<Ref<Sprite>(const std::string&)> s_spriteSource;

// Answers nothing unless the text is a known name or # with six or eight hex digits; a color tag
// with such a value then stays visible as text.
std::optional<Color32> ColorFrom(std::string_view text) {
  static const std::map<std::string_view, Color32> names{
      {"black", {0, 0, 0}},       {"blue", {0, 0, 255}}, {"green", {0, 128, 0}}, {"grey", {128, 128, 128}},
      {"orange", {255, 128, 0}},  {"red", {255, 0, 0}},  {"white", {}},          {"yellow", {255, 235, 4}},
      {"purple", {160, 32, 240}},
  };
  if (const auto named = names.find(text); named != names.end()) return named->second;
  if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return std::nullopt;
  std::uint32_t value = 0;
  const auto [end, error] = std::from_chars(text.data() + 1, text.data() + text.size(), value, 16);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  // Six digits get full opacity: FF8000 becomes FF8000FF, so the shifts below fit both lengths.
  if (text.size() == 7) value = value << 8 | 0xFF;
  const auto byte = [value](int shift) { return static_cast<std::uint8_t>(value >> shift); };
  return Color32{byte(24), byte(16), byte(8), byte(0)};
}

// A length as tags give it: 20, 80% of `whole`, 0.5em of `em`.
std::optional<float> LengthFrom(std::string_view text, float whole, float em) {
  float number = 0;
  // from_chars accepts a minus sign but no plus.
  if (text.starts_with('+')) text.remove_prefix(1);
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc()) return std::nullopt;
  const std::string_view unit(end, static_cast<std::size_t>(text.data() + text.size() - end));
  if (unit.empty() || unit == "px") return number;
  if (unit == "%") return number * whole / 100;
  if (unit == "em") return number * em;
  return std::nullopt;
}

std::string_view WithoutQuotes(std::string_view text) {
  if (text.size() >= 2 && text.front() == '"' && text.back() == '"') return text.substr(1, text.size() - 2);
  return text;
}

// The value behind the name within a tag like <sprite name="coin" color="#FFCC00">.
std::string_view AttributeOf(std::string_view tag, std::string_view name) {
  // Callers put a space before the name, so that it's found only at the start of an attribute. For
  // " name" in the example, what follows is ="coin" and the answer is coin; a missing attribute
  // gives an empty view.
  const auto at = tag.find(name);
  if (at == std::string_view::npos) return {};
  auto rest = tag.substr(at + name.size());
  if (!rest.starts_with("=\"")) return {};
  rest.remove_prefix(2);
  return rest.substr(0, rest.find('"'));
}

void Append(std::u16string& to, std::string_view utf8) {
  const auto before = to.size();
  // UTF-16 never needs more units than UTF-8 has bytes (three bytes become one unit, four become
  // two), so this is room enough; the rest is cut off below.
  to.resize(before + utf8.size());
  std::int32_t size = 0;
  UErrorCode error = U_ZERO_ERROR;
  u_strFromUTF8WithSub(to.data() + before, static_cast<std::int32_t>(utf8.size()), &size, utf8.data(),
                       static_cast<std::int32_t>(utf8.size()), 0xFFFD, nullptr, &error);
  to.resize(before + static_cast<std::size_t>(size));
  // This goes over the earlier text too, but that has been cleaned already and keeps its length,
  // so the span indices given to it still fit.
  std::erase(to, u'\r');
  std::ranges::replace(to, u'\t', u' ');
}

// Takes the tags out of a text.
class TagReader {
 public:
  // The first span has to be there already: it is the style outside of all tags and the measure
  // for sizes in percent.
  TagReader(std::u16string& characters, std::vector<std::uint16_t>& spanOf, std::vector<Text::Span>& spans)
      : _characters(characters), _spanOf(spanOf), _spans(spans), _now(spans.front()) {}

  void Read(std::string_view text) {
    while (!text.empty()) {
      const auto end = text.front() == '<' ? text.find('>') : std::string_view::npos;
      if (end != std::string_view::npos && TakeTag(text.substr(1, end - 1))) {
        text.remove_prefix(end + 1);
        continue;
      }
      // Searching from the second character on makes a refused < ordinary text and ensures
      // progress: of "<3 <name>", first "<3 " is added, then <name> is tried by itself.
      const auto next = std::min(text.find('<', 1), text.size());
      Add(text.substr(0, next));
      text.remove_prefix(next);
    }
  }

 private:
  void Add(std::string_view text) {
    Append(_characters, text);
    _spanOf.resize(_characters.size(), static_cast<std::uint16_t>(_spans.size() - 1));
  }

  // Spans are only ever appended, never altered, because characters refer to them by index.
  void Change(const Text::Span& span) {
    _now = span;
    _spans.push_back(span);
  }

  // False means that nothing was changed and that Read has to show the tag as text.
  bool TakeTag(std::string_view tag) {
    if (tag.starts_with('/')) return TakeEnd(tag.substr(1));
    const auto nameEnd = std::min(tag.find_first_of("= "), tag.size());
    const auto name = tag.substr(0, nameEnd);
    const auto value = WithoutQuotes(tag.substr(std::min(nameEnd + 1, tag.size())));
    if (name == "br") {
      Add("\n");
      return true;
    }
    if (name == "sprite") return TakeSprite(tag);

    auto changed = _now;
    if (name == "b") {
      changed.isBold = true;
    } else if (name == "i") {
      changed.isItalic = true;
    } else if (name == "color") {
      changed.color = ColorFrom(value);
      if (!changed.color) return false;
    } else if (name == "size") {
      // Percentages count from the text's own size, em from the current one: in a text of size 10,
      // 50% within <size=20> gives 5, not 10.
      const auto size = LengthFrom(value, _spans.front().size, _now.size);
      if (!size) return false;
      changed.size = *size;
    } else if (name == "voffset") {
      const auto rise = LengthFrom(value, _now.size, _now.size);
      if (!rise) return false;
      changed.rise = *rise;
    } else {
      return false;
    }
    // Remembers the style from before the tag, which its end brings back.
    _open.emplace_back(name, _now);
    Change(changed);
    return true;
  }

  bool TakeEnd(std::string_view name) {
    // Takes the innermost open tag of that name. Tags opened within it are closed along with it:
    // after <b>a<i>b</b> the style is plain again, and a later </i> finds nothing and stays as
    // text.
    const auto open = std::find_if(_open.rbegin(), _open.rend(), [name](const auto& one) { return one.first == name; });
    if (open == _open.rend()) return false;
    Change(open->second);
    _open.erase(open.base() - 1, _open.end());
    return true;
  }

  bool TakeSprite(std::string_view tag) {
    const auto sprite = TextSprites::Find(AttributeOf(tag, " name"));
    if (!sprite) return false;
    const auto before = _now;
    auto span = _now;
    span.sprite = sprite;
    // A sprite doesn't take on the colour of the text around it: without one of its own it is
    // white.
    span.color = ColorFrom(AttributeOf(tag, " color")).value_or(Color32());
    Change(span);
    _characters += kSprite;
    _spanOf.push_back(static_cast<std::uint16_t>(_spans.size() - 1));
    // Letters after the sprite need a span without it, or Shape would take them for sprites as
    // well.
    Change(before);
    return true;
  }

  std::u16string& _characters;
  std::vector<std::uint16_t>& _spanOf;
  std::vector<Text::Span>& _spans;
  Text::Span _now;
  // The names are views into the text that is being read, which has to outlive them.
  std::vector<std::pair<std::string_view, Text::Span>> _open;
};

// Spaces and marks, such as accents, are drawn in the font of the letter before them.
bool FollowsFont(UChar32 character) {
  if (character < 0x80) return character == ' ';
  constexpr auto kMarks = U_GC_M_MASK | U_GC_Z_MASK | U_GC_CF_MASK;
  return (U_MASK(u_charType(character)) & kMarks) != 0;
}

// An accent inherits its script from its letter; counted as common, it doesn't split the run.
UScriptCode ScriptOf(UChar32 character) {
  UErrorCode error = U_ZERO_ERROR;
  const auto script = uscript_getScript(character, &error);
  return script == USCRIPT_INHERITED ? USCRIPT_COMMON : script;
}

std::vector<UBiDiLevel> LevelsOf(const std::u16string& text) {
  static auto* const order = ubidi_open();
  UErrorCode error = U_ZERO_ERROR;
  // The first letter with a direction decides that of its paragraph; without any, it is left to
  // right.
  ubidi_setPara(order, text.data(), static_cast<std::int32_t>(text.size()), UBIDI_DEFAULT_LTR, nullptr, &error);
  const auto* const levels = ubidi_getLevels(order, &error);
  if (U_FAILURE(error)) return std::vector<UBiDiLevel>(text.size());
  // The levels belong to the shared object and last only until its next use, hence the copy.
  return {levels, levels + text.size()};
}

}  // namespace

// Letters that are shaped together.
struct Text::Run {
  std::uint32_t first = 0;
  std::uint32_t end = 0;
  std::uint8_t font = 0;
  std::uint8_t level = 0;
  UScriptCode script = USCRIPT_COMMON;  // as long as none of them belongs to one
};

Text::Text(std::string_view text, const TextStyle& style) {
  const auto font = style.font ? style.font : Fonts::Default();
  // The first font and the first span must be in place before tags are read and letters shaped, as
  // both steps refer to them.
  _fonts.push_back(SharedOf<const Font>(font.Get()));
  _spans.push_back({style.size, 0, style.isBold});
  if (style.isRich && text.find('<') != std::string_view::npos) {
    TagReader(_characters, _spanOf, _spans).Read(text);
  } else {
    Append(_characters, text);
    _spanOf.resize(_characters.size());
  }
  _glyphs.reserve(_characters.size());
  // If all characters come before the first right-to-left one, every level is zero and ICU needn't
  // be asked. Surrogates lie above that bound, so an emoji takes the longer way.
  Shape(std::ranges::all_of(_characters, [](char16_t character) { return character < kFirstRightToLeft; }));
  float width = 0;
  for (const auto& line : Lines(std::numeric_limits<float>::infinity())) width = std::max(width, line.width);
  // The lines just made for endless width are filed under the widest one's width. Lines cuts
  // larger widths down to it, so any call with enough room gets them without breaking anew.
  _width = _linesWidth = width;
}

std::uint8_t Text::FontIndex(const Font& font) {
  const auto known = std::ranges::find(_fonts, &font, [](const auto& one) { return one.get(); });
  // Counted before push_back, which may move the vector and invalidate the iterator. A new font
  // gets the old size as its index.
  const auto index = static_cast<std::uint8_t>(known - _fonts.begin());
  if (known == _fonts.end()) _fonts.push_back(SharedOf(&font));
  return index;
}

void Text::Shape(bool isSimple) {
  const auto levels = isSimple ? std::vector<UBiDiLevel>(_characters.size()) : LevelsOf(_characters);
  const auto size = static_cast<std::uint32_t>(_characters.size());
  Run run;
  for (std::uint32_t next = 0; next < size;) {
    const auto at = next;
    UChar32 character = 0;
    // Moves next past a whole character, which may be two units; at stays on its first.
    U16_NEXT(_characters.data(), next, size, character);
    const auto& span = _spans[_spanOf[at]];
    if (character == '\n' || span.sprite) {
      ShapeRun(run);
      // The empty run keeps the following letter from joining anything before the line end or
      // sprite.
      run = {next, next};
      // A sprite is as high as the text's size and keeps its proportions: 20 by 10 pixels at size
      // 10 become 20 wide. A line end has no width but still gets a glyph, by which Lines finds
      // it.
      const auto width = span.sprite ? span.size * span.sprite->Size().x / span.sprite->Size().y : 0;
      _glyphs.push_back({0, at, _spanOf[at], 0, levels[at], width});
      continue;
    }
    const Run own{at, next, FontOf(character, span, run), levels[at], isSimple ? USCRIPT_COMMON : ScriptOf(character)};
    // Spaces, digits and the like belong to no script and fit any run; the first letter that has
    // one sets it for the run.
    const bool fits = own.script == run.script || own.script == USCRIPT_COMMON || run.script == USCRIPT_COMMON;
    if (run.first < run.end && own.font == run.font && own.level == run.level && fits &&
        _spanOf[at] == _spanOf[run.first]) {
      run.end = next;
      if (own.script != USCRIPT_COMMON) run.script = own.script;
    } else {
      ShapeRun(run);
      run = own;
    }
  }
  ShapeRun(run);
}

// Accents and spaces stay with the letters before them.
std::uint8_t Text::FontOf(std::int32_t character, const Span& span, const Run& before) {
  const auto letter = static_cast<char32_t>(character);
  // Only a run of the very same span counts, as another may be bold and need another font.
  const bool isJoined = before.first < before.end && &span == &_spans[_spanOf[before.first]];
  if (isJoined && FollowsFont(character) && _fonts[before.font]->Has(letter)) return before.font;
  return FontIndex(*Fonts::For(letter, span.isBold ? &_fonts[0]->Bold() : _fonts[0].get()));
}

// Most texts need no more than their letters one by one, which is ten times as fast.
bool Text::SetLetters(const Run& run) {
  const auto& font = *_fonts[run.font];
  const auto span = _spanOf[run.first];
  const auto scale = _spans[span].size / font.UnitsPerSize();
  const auto before = _glyphs.size();
  for (auto i = run.first; i < run.end; ++i) {
    // The last letter of a run is asked for with 0 as its neighbour, since what follows is shaped
    // apart from it.
    const auto next = i + 1 < run.end ? _characters[i + 1] : u'\0';
    const auto letter =
        _characters[i] < 0x80 && next < 0x80
            ? font.LetterBefore(static_cast<unsigned char>(_characters[i]), static_cast<unsigned char>(next))
            : Font::Letter{Font::Letter::kShaped};
    if (letter.advance == Font::Letter::kShaped) {
      // One pair that needs real shaping sends the whole run to HarfBuzz, so the glyphs added so
      // far must go or they'd appear twice.
      _glyphs.resize(before);
      return false;
    }
    _glyphs.push_back({letter.glyph, i, span, run.font, run.level, static_cast<float>(letter.advance) * scale});
  }
  return true;
}

void Text::ShapeRun(const Run& run) {
  if (run.first == run.end || (run.level == 0 && SetLetters(run))) return;
  static auto* const buffer = hb_buffer_create();
  hb_buffer_clear_contents(buffer);
  // HarfBuzz gets the whole text with the run marked in it. So it knows the letters on either
  // side, and its clusters are places in _characters, as Glyph::character needs them.
  hb_buffer_add_utf16(buffer, reinterpret_cast<const std::uint16_t*>(_characters.data()),
                      static_cast<int>(_characters.size()), run.first, static_cast<int>(run.end - run.first));
  const bool isRightToLeft = run.level % 2 != 0;
  hb_buffer_set_direction(buffer, isRightToLeft ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  // Fills in the script and language, which aren't set here; the direction stays as given.
  hb_buffer_guess_segment_properties(buffer);
  const auto& font = *_fonts[run.font];
  hb_shape(font.Shaper(), buffer, nullptr, 0);
  if (isRightToLeft) hb_buffer_reverse(buffer);  // back into the order of reading

  unsigned count = 0;
  const auto* const infos = hb_buffer_get_glyph_infos(buffer, &count);
  const auto* const positions = hb_buffer_get_glyph_positions(buffer, &count);
  const auto span = _spanOf[run.first];
  const auto scale = _spans[span].size / font.UnitsPerSize();
  for (unsigned i = 0; i < count; ++i) {
    const auto& [advance, _, x, y, unused] = positions[i];
    _glyphs.push_back({infos[i].codepoint,
                       infos[i].cluster,
                       span,
                       run.font,
                       run.level,
                       static_cast<float>(advance) * scale,
                       {static_cast<float>(x) * scale, static_cast<float>(y) * scale}});
  }
}

bool Text::IsSpace(const Glyph& glyph) const {
  const auto character = _characters[glyph.character];
  return character == ' ' || character == '\n' || (character >= 0x80 && u_isUWhiteSpace(character));
}

// The height comes from the text's own font, whatever font a glyph is drawn in, so a letter from
// another font doesn't push lines apart. A raised span adds to the ascent what it takes from the
// descent.
Text::Line Text::LineOf(std::size_t first, std::size_t end) const {
  Line line{first, end};
  float width = 0;
  const auto makeRoom = [&](const Span& span) {
    line.ascent = std::max(line.ascent, _fonts[0]->Ascent() * span.size + span.rise);
    line.descent = std::max(line.descent, -_fonts[0]->Descent() * span.size - span.rise);
  };
  // No span has this index, so the first glyph is always measured.
  std::size_t lastSpan = _spans.size();
  for (auto i = first; i < end; ++i) {
    const auto& glyph = _glyphs[i];
    width += glyph.advance;
    // Taken over only at visible glyphs: spaces within the line count as soon as a letter follows,
    // those at its end don't.
    if (!IsSpace(glyph)) line.width = width;
    if (glyph.span != lastSpan) makeRoom(_spans[lastSpan = glyph.span]);
  }
  // An empty line is as high as the style of the glyph it stands before, mostly its line end; at
  // the end of the text, the first span decides.
  if (first == end) makeRoom(_spans[first < _glyphs.size() ? _glyphs[first].span : 0]);
  return line;
}

// Before which characters a line may begin.
std::vector<bool> Text::Breaks() const {
  static auto* const breaks = [] {
    UErrorCode error = U_ZERO_ERROR;
    return ubrk_open(UBRK_LINE, "", nullptr, 0, &error);
  }();
  // One more than there are characters, because the end of the text is reported as a boundary too.
  std::vector<bool> before(_characters.size() + 1);
  UErrorCode error = U_ZERO_ERROR;
  ubrk_setText(breaks, _characters.data(), static_cast<std::int32_t>(_characters.size()), &error);
  for (auto at = ubrk_first(breaks); at != UBRK_DONE; at = ubrk_next(breaks))
    before[static_cast<std::size_t>(at)] = true;
  return before;
}

const std::vector<Text::Line>& Text::Lines(float width) const {
  if (_width >= 0) width = std::min(width, _width);  // more makes no difference
  if (width == _linesWidth) return _lines;
  _linesWidth = width;
  _lines.clear();
  std::size_t first = 0;
  float used = 0;
  std::vector<bool> breaks;
  // Behind the last word before a glyph that doesn't fit any more, or within the only word.
  const auto findEnd = [&](std::size_t glyph) {
    // Asked for only when a line is too long for the first time; texts that fit are spared it.
    if (breaks.empty()) breaks = Breaks();
    auto end = glyph;
    while (end > first && !breaks[_glyphs[end].character]) --end;
    if (end > first) return end;
    // Without a place to break, the word is cut before this glyph, or further back if it shares
    // its character with the glyphs before it. One glyph stays at least, so each line gets on.
    end = glyph;
    while (end > first + 1 && _glyphs[end].character == _glyphs[end - 1].character) --end;
    return end;
  };
  for (std::size_t i = 0; i < _glyphs.size(); ++i) {
    const bool isNewLine = _characters[_glyphs[i].character] == '\n';
    used += _glyphs[i].advance;
    // Spaces may hang over, and one letter stands on every line.
    if (!isNewLine && (used <= width || IsSpace(_glyphs[i]) || i == first)) continue;
    const auto end = isNewLine ? i : findEnd(i);
    _lines.push_back(LineOf(first, end));
    // A line end belongs to neither line and is skipped.
    first = isNewLine ? end + 1 : end;
    // Goes back to measure the glyphs that moved to the new line; the loop's own step makes it
    // first again. As first is at least 1 here, this can't wrap.
    i = first - 1;
    used = 0;
  }
  // Even without glyphs left there is a line: an empty text has one, and a line end at the very
  // end is followed by an empty one.
  _lines.push_back(LineOf(first, _glyphs.size()));
  return _lines;
}

std::vector<std::size_t> Text::VisualOrder(const Line& line) const {
  std::vector<std::size_t> order;
  int highest = 0;
  for (auto i = line.first; i < line.end; ++i) {
    order.push_back(i);
    highest = std::max<int>(highest, _glyphs[i].level);
  }
  // From the highest level down, so that numbers in right-to-left text are turned twice and read
  // properly. Levels 0 1 1 2 2 1 give 0 1 2 4 3 5 after level 2 and 0 5 3 4 2 1 after level 1:
  // glyphs 3 and 4 are in order again.
  for (int level = highest; level > 0; --level) {  // turns round what stands at this level or above
    const auto isTurned = [&](std::size_t glyph) { return _glyphs[glyph].level >= level; };
    for (auto from = std::ranges::find_if(order, isTurned); from != order.end();) {
      const auto to = std::find_if_not(from, order.end(), isTurned);
      std::reverse(from, to);
      from = std::find_if(to, order.end(), isTurned);
    }
  }
  return order;
}

void TextSprites::Set(std::string name, Ref<Sprite> sprite) { s_sprites.insert_or_assign(std::move(name), sprite); }

void TextSprites::SetSource(std::function<Ref<Sprite>(const std::string&)> source) {
  s_spriteSource = std::move(source);
}

Ref<Sprite> TextSprites::Find(std::string_view name) {
  const auto found = s_sprites.find(name);
  if (found != s_sprites.end() && found->second) return found->second;
  // The source's answer isn't stored here, so it is asked again each time until Set gives the name
  // a sprite.
  return s_spriteSource ? s_spriteSource(std::string(name)) : nullptr;
}

}  // namespace game
