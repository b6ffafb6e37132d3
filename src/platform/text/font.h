// The typefaces that texts are set in.
#pragma once

#include <bitset>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/scene/asset.h"

struct FT_FaceRec_;
struct hb_font_t;

namespace game {

class Font final : public Asset {
 public:
  // Raises a FormatException when the file isn't there or isn't a font.
  static std::shared_ptr<Font> Load(const std::filesystem::path& file);
  explicit Font(const std::filesystem::path& file);
  ~Font() override;

  const std::filesystem::path& File() const { return _file; }
  bool Has(char32_t character) const;
  // In parts of the text's size, from the line that letters stand on; the descent is negative.
  float Ascent() const { return _ascent; }
  float Descent() const { return _descent; }
  // The one that lies beside it under the same name, or itself.
  const Font& Bold() const;

  // A letter with the space that it leaves before the next one, in UnitsPerSize. `next` is 0 at a text's end.
  struct Letter {
    std::int32_t advance = kUnknown;
    std::uint16_t glyph = 0;
    static constexpr std::int32_t kUnknown = -1;
    static constexpr std::int32_t kShaped = -2;  // depends on more than that
  };
  Letter LetterBefore(unsigned char letter, unsigned char next) const;

  hb_font_t* Shaper() const { return _shaper; }  // measures in UnitsPerSize
  float UnitsPerSize() const { return _unitsPerSize; }
  FT_FaceRec_* Face() const { return _face; }

 private:
  std::filesystem::path _file;
  std::string _data;
  std::bitset<128> _latin;  // which of the most frequent characters it has
  FT_FaceRec_* _face = nullptr;
  hb_font_t* _shaper = nullptr;
  float _unitsPerSize = 1;
  float _ascent = 1;
  float _descent = 0;
  mutable std::vector<Letter> _letters;  // of every pair of the most frequent characters
  mutable std::shared_ptr<Font> _bold;
  mutable bool _hasSoughtBold = false;
};

class Fonts {
 public:
  // By its file's name, among those that are installed; null when it isn't.
  static Ref<Font> Find(std::string_view name);
  static Ref<Font> Default();

  // Searched in their order for characters that a text's own font lacks; what is installed comes after them.
  static const std::vector<Ref<Font>>& Fallbacks();
  static void AddFallback(Ref<Font> font);
  static void ClearFallbacks();

  // The font itself, or the first one that has the character; the font itself when none does.
  static const Font* For(char32_t character, const Font* font);
};

}  // namespace game
