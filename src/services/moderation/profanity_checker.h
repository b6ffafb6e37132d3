#pragma once

#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "framework/events/dispatcher.h"
#include "platform/core/object.h"

namespace game {

class Fields;

struct ProfanityConfig {
  std::vector<std::string> ReplacementList;  // "1#i" reads the digit as the letter
  std::string SkipChars;                     // they are ignored

  void Visit(Fields& fields);
};

// The blacklist has new words.
struct ProfanityListUpdatedEvent final : IDispatchableEvent {
  void Reset() override {}
};
using ProfanityEventBus = Dispatcher<ProfanityListUpdatedEvent>;

// Decides whether a name is acceptable, in any script. The blacklist only grows.
class ProfanityChecker final : public Object {
 public:
  explicit ProfanityChecker(std::shared_ptr<ProfanityEventBus> events) : _events(std::move(events)) {}

  void Init(const ProfanityConfig& config, const std::vector<std::string>& builtInWords);
  bool UpdateList(const std::vector<std::string>& words);  // says whether any of them was new

  // A text is bad when, with look-alikes replaced and repeated letters folded, it is a whole word of an entry.
  bool IsGoodWord(std::string_view text) const;

 private:
  struct Letter {
    char32_t value;
    bool isOptional;
  };

  std::vector<Letter> MakePattern(std::string_view text) const;

  const std::shared_ptr<ProfanityEventBus> _events;
  std::set<std::u32string> _badWords;  // in lower case
  std::map<char32_t, std::u32string> _replacements;
  std::u32string _skip;
};

}  // namespace game
