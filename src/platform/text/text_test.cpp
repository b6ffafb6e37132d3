/*
 * Checks texts from their tags to their broken lines, and the atlas that holds the pictures of
 * their glyphs. The text tests compare characters, spans, widths and visual order with written-out
 * expectations, using the default font throughout. The atlas tests compare the places and pixels
 * that come back. Sprites and atlas pages are static, so what one test adds is still there for the
 * next.
 */
#include "platform/text/text.h"

#include <gmock/gmock.h>

#include "platform/text/glyph_atlas.h"

namespace game {
namespace {

// One character for each glyph, in the order seen on the screen. Where several letters join into
// one glyph, only the character it refers to appears.
std::u16string LineOf(const Text& text, const Text::Line& line) {
  std::u16string characters;
  for (const auto glyph : text.VisualOrder(line)) characters += text.Characters()[text.Glyphs()[glyph].character];
  return characters;
}

TEST(TextTest, TagsChangeWhatTheyEnclose) {
  const auto coin = New<Sprite>("coin", New<Texture>("coin", 20, 10));
  TextSprites::Set("coin", coin.get());
  // The base size is 10. An offset of 0.5em is settled as 5 before the size doubles, hence 20+5.
  // The sprite's 93 is hex 5D, and the 5 behind it has no colour, as the style from before the
  // sprite returns. Refused tags count letter by letter.
  const struct {
    std::string text;
    std::u16string characters;
    std::string looks;  // of each letter: its size, b for bold, i for italic, the red of its colour
  } cases[] = {
      {"a<b>b</b>c", u"abc", "10 10b 10 "},
      {"<b>a<i>b</b>c</i>", u"abc</i>", "10b 10bi 10 10 10 10 10 "},
      {"<color=#FF0000>a<color=white>b</color>c</color>d", u"abcd", "10:255 10:255 10:255 10 "},
      {"<color=#8000007F>a", u"a", "10:128 "},
      {"<size=20>a<size=50%>b</size></size>c", u"abc", "20 5 10 "},
      {"<voffset=0.5em><size=200%>a</size></voffset>", u"a", "20+5 "},
      {"a<br>b", u"a\nb", "10 10 10 "},
      {"<sprite name=\"coin\" color=\"#5DDE67\">5", u"\uFFFC5", "10:93s 10 "},
      {"1 < 2 > 0 <3 <name>", u"1 < 2 > 0 <3 <name>", "10 10 10 10 10 10 10 10 10 10 10 10 10 10 10 10 10 10 10 "},
      {"<color=#nothing>a", u"<color=#nothing>a", "10 10 10 10 10 10 10 10 10 10 10 10 10 10 10 10 10 "},
  };
  for (const auto& one : cases) {
    const Text text(one.text, {nullptr, 10});
    EXPECT_EQ(text.Characters(), one.characters);
    std::string looks;
    for (const auto& glyph : text.Glyphs()) {
      const auto& span = text.SpanOf(glyph);
      looks += std::to_string(static_cast<int>(span.size));
      if (span.rise > 0) looks += "+" + std::to_string(static_cast<int>(span.rise));
      if (span.color) looks += ":" + std::to_string(span.color->r);
      looks += std::string(span.isBold ? "b" : "") + (span.isItalic ? "i" : "") + (span.sprite ? "s" : "") + " ";
    }
    EXPECT_EQ(looks, one.looks) << one.text;
  }
  // When the style isn't rich, even valid tags are plain text.
  EXPECT_EQ(Text("<b>a</b>", {nullptr, 10, false, false}).Characters(), u"<b>a</b>");
}

TEST(TextTest, LinesBreakWhereTheyMay) {
  const Text measure("aaaa", {nullptr, 20});
  const auto width = measure.Width();
  // There is room for four letters a. Spaces hang over the edge, so "a a" keeps all four that
  // follow it. Nine letters without a break are cut into 4, 4 and 1, a hyphen stays on its line,
  // and an empty text still has one line.
  const struct {
    std::string text;
    std::vector<std::u16string> lines;
  } cases[] = {
      {"", {u""}},
      {"aaaa aa aaaa", {u"aaaa ", u"aa ", u"aaaa"}},
      {"a a    a", {u"a a    ", u"a"}},
      {"aaaaaaaaa", {u"aaaa", u"aaaa", u"a"}},
      {"a\n\na", {u"a", u"", u"a"}},
      {"aaa-aa", {u"aaa-", u"aa"}},
      {"漢字漢字漢字", {u"漢字", u"漢字", u"漢字"}},
  };
  for (const auto& one : cases) {
    const Text text(one.text, {nullptr, 20});
    std::vector<std::u16string> lines;
    // One percent more than measured, so that rounding can't push the fourth letter out.
    for (const auto& line : text.Lines(width * 1.01f)) {
      lines.push_back(LineOf(text, line));
      // Holds with overhanging spaces too, as a line's width leaves them out.
      EXPECT_LE(line.width, width * 1.01f);
    }
    EXPECT_EQ(lines, one.lines) << one.text;
  }
}

TEST(TextTest, EveryScriptHasItsOrderAndItsLetters) {
  // The right side is what the eye meets from left to right. A number after Hebrew stands to the
  // left of it but keeps its digits in order. If the first letter is Hebrew, the whole line runs
  // from the right, so the final exclamation mark comes out leftmost.
  const std::pair<std::string, std::u16string> cases[] = {
      {"abc", u"abc"},
      {"שלום", u"םולש"},
      {"ab שלום 12 cd", u"ab 12 םולש cd"},
      {"שלום abc!", u"!abc םולש"},
      {"\u0645\u0631\u062D\u0628\u0627 5", u"5 \u0627\u0628\u062D\u0631\u0645"},
  };
  for (const auto& [original, seen] : cases) {
    const Text text(original, {nullptr, 20});
    EXPECT_EQ(LineOf(text, text.Lines(1000).front()), seen);
  }
  for (const auto* const original :
       {"Привет", "Ελλάδα", "سلام", "שלום", "你好", "こんにちは", "안녕하세요", "Tiếng Việt"}) {
    const Text text(original, {nullptr, 20});
    // Glyph 0 is what fonts show for a missing letter, so this proves that a font was found for
    // each character.
    for (const auto& glyph : text.Glyphs()) EXPECT_NE(glyph.id, 0U) << original;
  }
  // Letters of one word join; a letter and its accent are one.
  EXPECT_LT(Text("\u0633\u0644\u0627\u0645", {nullptr, 20}).Glyphs().size(), 4U);
  EXPECT_EQ(Text("e\u0301", {nullptr, 20}).Width(), Text("\u00E9", {nullptr, 20}).Width());
}

// The short way must not be seen.
TEST(TextTest, LettersOneByOneAreAsWideAsTogether) {
  for (const auto* const word : {"AVAToy", "Waffle office", "1,250/3,000", "W.A.", "\"quoted\""}) {
    const Text quick(word, {nullptr, 1000});
    const Text whole(std::string("\u2060") + word, {nullptr, 1000});  // an invisible character takes the long way
    // At size 1000, a difference of 1 is a thousandth of the letter size: rounding passes, a lost
    // kerning pair doesn't.
    EXPECT_NEAR(quick.Width(), whole.Width(), 1) << word;
  }
}

// Otherwise light letters can't be read on snow.
TEST(GlyphAtlasTest, AShadowSurroundsItsLetter) {
  constexpr int kSize = 34;
  const Text text("I", {nullptr, kSize});
  const auto& letter = text.Glyphs().front();
  const auto bare = GlyphAtlas::Get(text.FontOf(letter), letter.id, kSize).place;
  const auto shaded = GlyphAtlas::Get(text.FontOf(letter), letter.id, kSize, {2, 176}).place;
  // The place has to grow on all four sides, or the shadow would be cut off where it reaches
  // around the letter.
  EXPECT_LT(shaded.x, bare.x);
  EXPECT_LT(shaded.y, bare.y);
  EXPECT_GT(shaded.Max().x, bare.Max().x);
  EXPECT_GT(shaded.Max().y, bare.Max().y);
}

// The icon is red on the left, clear on the right.
TEST(GlyphAtlasTest, SmallIconsJoinTheLetters) {
  auto icon = New<Texture>("icon", 12, 12, Color32{0, 0, 0, 0});
  for (int y = 0; y < 12; ++y)
    for (int x = 0; x < 6; ++x) icon->Edit()[icon->IndexOf(x, y)] = {200, 0, 0, 255};
  const Rect whole{0, 0, 1, 1};

  const auto [page, place] = GlyphAtlas::Shrunken(icon.get(), whole, {4, 3});
  // Being on the same page as the white area is what lets icons, boxes and letters be drawn in one
  // go.
  EXPECT_EQ(page, GlyphAtlas::White().first);
  EXPECT_EQ(place.width * static_cast<float>(page->Width()), 4);
  // Reads the page at a fraction of the icon's width. With 4 pixels, 0.4 falls into the second
  // column, 0.9 into the fourth, and -0.1 into the column left of the icon.
  const auto at = [&](float x) {
    const auto column = (place.x + place.width * x) * static_cast<float>(page->Width());
    return page->Pixels()[page->IndexOf(static_cast<int>(column),
                                        static_cast<int>(place.Center().y * static_cast<float>(page->Height())))];
  };
  EXPECT_EQ(at(-0.1f), (Color32{200, 0, 0, 255}));  // the edge goes on
  EXPECT_EQ(at(0.4f), (Color32{200, 0, 0, 255}));
  EXPECT_EQ(at(0.9f).a, 0);

  EXPECT_EQ(GlyphAtlas::Shrunken(icon.get(), whole, {4, 4}).second, place);
  EXPECT_EQ(GlyphAtlas::Shrunken(icon.get(), whole, {40, 40}).first.Get(), icon.get());  // it would have to grow
  // An area reaching beyond the texture gets no wider place than the whole icon.
  EXPECT_EQ(GlyphAtlas::Shrunken(icon.get(), {0, 0, 9, 9}, {4, 4}).second.width, place.width);

  icon = New<Texture>("the same, loaded anew", 12, 12);
  // Another texture object of the same size is expected to get the place already there, not a
  // second one.
  EXPECT_EQ(GlyphAtlas::Shrunken(icon.get(), whole, {4, 4}).second, place);
}

}  // namespace
}  // namespace game
