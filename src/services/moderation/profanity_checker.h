#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/core/object.h"

namespace game {

class Fields;

struct ProfanityConfig {
  std::vector<std::string> ReplacementList;  // "1#i" reads the digit as the letter
  std::string SkipChars;                     // they are ignored

  void Visit(Fields& fields);
};

// Decides whether a name is acceptable, in any script. The blacklist only grows.
class ProfanityChecker final : public Object {
 public:
  ProfanityChecker() = default;

  void Init(const ProfanityConfig& config, const std::vector<std::string>& builtInWords);
  bool UpdateList(const std::vector<std::string>& words);  // returns whether any of them was new

  // A text is bad when, with look-alikes replaced and repeated letters folded, it is a whole word of an entry.
  bool IsGoodWord(std::string_view text) const;

 private:
  struct Letter {
    char32_t value;
    bool isOptional;
  };

  std::vector<Letter> MakePattern(std::string_view text) const;

  std::set<std::u32string> _badWords;  // in lower case
  std::map<char32_t, std::u32string> _replacements;
  std::u32string _skip;
};

}  // namespace game
