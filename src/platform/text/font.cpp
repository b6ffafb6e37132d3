/*
 * Opens font files with FreeType for glyphs and HarfBuzz for shaping, both reading the same bytes
 * in memory. Fonts::Find looks a name up among the installed files, loads the font at its first
 * use and keeps it; Default and For build on Find. A font remembers the advances of letter pairs
 * and its bold companion once they are asked for. These stores, the shaping buffer and the list of
 * fallbacks have no lock, so calls must not overlap between threads.
 */
#include "platform/text/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb.h>

#include <fstream>
#include <map>
#include <system_error>

#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game {
namespace {

// Latin, Cyrillic and Greek; then what covers the rest of the world.
constexpr const char* kDefaults[] = {"Roboto-Regular", "DejaVuSans"};
constexpr const char* kLastFallbacks[] = {"DejaVuSans", "wqy-microhei"};

FT_Library Library() {
  // One library serves all fonts. If starting it raises, the next call tries again.
  static FT_Library library = [] {
    FT_Library made = nullptr;
    if (FT_Init_FreeType(&made)) throw InvalidOperationException("The font library doesn't start.");
    return made;
  }();
  return library;
}

// Font files by their names without the ending.
const std::map<std::string, std::filesystem::path, std::less<>>& Installed() {
  // The folders are searched once, so a font that is installed later isn't seen until the program
  // starts anew. For equal names emplace keeps the first, so the local folder wins.
  static const auto installed = [] {
    std::map<std::string, std::filesystem::path, std::less<>> files;
    for (const auto* const folder : {"/usr/local/share/fonts", "/usr/share/fonts"}) {
      // With an error code, a missing folder ends the loop instead of raising.
      std::error_code error;
      for (std::filesystem::recursive_directory_iterator i(folder, error), end; !error && i != end;
           i.increment(error)) {
        const auto ending = i->path().extension();
        if (ending == ".ttf" || ending == ".otf" || ending == ".ttc")
          files.emplace(i->path().stem().string(), i->path());
      }
    }
    return files;
  }();
  return installed;
}

std::vector<Ref<Font>> s_fallbacks;

}  // namespace

std::shared_ptr<Font> Font::Load(const std::filesystem::path& file) { return New<Font>(file); }

Font::Font(const std::filesystem::path& file) : Asset(file.stem().string()), _file(file) {
  std::error_code error;
  const auto size = std::filesystem::file_size(file, error);
  // A missing file leaves the data empty, which FreeType refuses below, so both cases raise the
  // same exception.
  _data.resize(error ? 0 : size);
  std::ifstream(file, std::ios::binary).read(_data.data(), static_cast<std::streamsize>(_data.size()));
  const auto* const bytes = reinterpret_cast<const FT_Byte*>(_data.data());
  // The face reads from _data for as long as it lives, so _data mustn't change after this. A font
  // without units per em is refused because the measures are divided by them.
  if (FT_New_Memory_Face(Library(), bytes, static_cast<FT_Long>(_data.size()), 0, &_face) || _face->units_per_EM == 0)
    throw FormatException(Format("{0} isn't a font.", file.string()));
  _unitsPerSize = static_cast<float>(_face->units_per_EM);
  _ascent = static_cast<float>(_face->ascender) / _unitsPerSize;
  _descent = static_cast<float>(_face->descender) / _unitsPerSize;

  for (std::size_t i = 0; i < _latin.size(); ++i) _latin[i] = FT_Get_Char_Index(_face, i) != 0;

  // The blob, too, points into _data without a copy. The shaper holds the face and the face holds
  // the blob, so the references made here are given back at once. No scale is set, so it measures
  // in the font's own units.
  auto* const blob =
      hb_blob_create(_data.data(), static_cast<unsigned>(_data.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr);
  auto* const face = hb_face_create(blob, 0);
  _shaper = hb_font_create(face);
  hb_face_destroy(face);
  hb_blob_destroy(blob);
}

Font::~Font() {
  // Both must go before _data, which is freed only after this body.
  hb_font_destroy(_shaper);
  FT_Done_Face(_face);
}

bool Font::Has(char32_t character) const {
  return character < _latin.size() ? _latin[character] : FT_Get_Char_Index(_face, character) != 0;
}

Font::Letter Font::LetterBefore(unsigned char letter, unsigned char next) const {
  constexpr std::size_t kCount = 128;
  if (_letters.empty()) _letters.resize(kCount * kCount);
  // Both letters must be below 128: 'A' before 'V' stands at 65 * 128 + 86 = 8406.
  auto& known = _letters[letter * kCount + next];
  if (known.advance != Letter::kUnknown) return known;

  static auto* const buffer = hb_buffer_create();
  hb_buffer_clear_contents(buffer);
  const char pair[] = {static_cast<char>(letter), static_cast<char>(next)};
  const int size = next ? 2 : 1;
  hb_buffer_add_latin1(buffer, reinterpret_cast<const std::uint8_t*>(pair), size, 0, size);
  hb_buffer_guess_segment_properties(buffer);
  hb_shape(_shaper, buffer, nullptr, 0);
  unsigned count = 0;
  const auto* const infos = hb_buffer_get_glyph_infos(buffer, &count);
  const auto* const positions = hb_buffer_get_glyph_positions(buffer, &count);
  // The pair is shaped together, so the first advance includes kerning. It counts as plain only if
  // each letter keeps its own glyph; a ligature makes one glyph of two, and the pair is marked
  // kShaped.
  const bool isPlain = count == static_cast<unsigned>(size) && positions[0].x_offset == 0 &&
                       infos[0].codepoint == FT_Get_Char_Index(_face, letter) &&
                       (!next || infos[1].codepoint == FT_Get_Char_Index(_face, next));
  known.advance = isPlain ? positions[0].x_advance : Letter::kShaped;
  known.glyph = static_cast<std::uint16_t>(infos[0].codepoint);
  return known;
}

const Font& Font::Bold() const {
  if (!_hasSoughtBold) {
    // Set before the search, so that a missing or broken file isn't tried again.
    // Roboto-Regular.ttf leads to Roboto-Bold.ttf.
    _hasSoughtBold = true;
    auto name = _file.stem().string();
    if (name.ends_with("-Regular")) name.resize(name.size() - 8);
    const auto file = _file.parent_path() / (name + "-Bold" + _file.extension().string());
    if (std::filesystem::exists(file)) _bold = Load(file);
  }
  return _bold ? *_bold : *this;
}

Ref<Font> Fonts::Find(std::string_view name) {
  static std::map<std::string, std::shared_ptr<Font>, std::less<>> fonts;
  if (const auto known = fonts.find(name); known != fonts.end()) return known->second.get();
  const auto found = Installed().find(name);
  if (found == Installed().end()) return nullptr;
  // The map owns the fonts until the program ends, so the references given out stay good.
  return fonts.emplace(name, Font::Load(found->second)).first->second.get();
}

Ref<Font> Fonts::Default() {
  static const auto font = [] {
    for (const auto* const name : kDefaults)
      if (const auto found = Find(name)) return found;
    throw KeyNotFoundException("No font is installed: scripts/install does it.");
  }();
  return font;
}

const std::vector<Ref<Font>>& Fonts::Fallbacks() { return s_fallbacks; }
void Fonts::AddFallback(Ref<Font> font) { s_fallbacks.push_back(font); }
void Fonts::ClearFallbacks() { s_fallbacks.clear(); }

const Font* Fonts::For(char32_t character, const Font* font) {
  if (font->Has(character)) return font;
  // Entries may be null and are skipped. The installed fonts come last, and the first character
  // that needs one loads its file.
  for (const auto& fallback : s_fallbacks)
    if (fallback && fallback->Has(character)) return fallback.Get();
  for (const auto* const name : kLastFallbacks)
    if (const auto found = Find(name); found && found->Has(character)) return found.Get();
  return font;
}

}  // namespace game
