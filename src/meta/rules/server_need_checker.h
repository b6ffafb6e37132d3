// Turns something that has happened into the number by which it moves a quest's step.
#pragma once

#include <cstdint>
#include <string>
#include <variant>

#include "meta/rules/messages.h"

namespace game {

struct MatchContext {
  const protomodel::requests::MatchStatistics& statistics;  // of the reporting player
  const protomodel::requests::MatchState& state;
};

// The parameter of an occurrence: a finished match; the id of a card, general or league reward; the number of lootboxes
// opened; or the Coins spent. A parameter of the wrong shape counts nothing.
using NeedParameter = std::variant<std::monostate, MatchContext, std::string, std::int64_t, std::int32_t>;

struct NeedCount {
  int value = 0;
  bool accumulate = true;  // whether the value is added to the step's progress, or replaces it
};

class ServerNeedChecker {
 public:
  using NeedConfig = protomodel::quest::NeedConfig;

  static NeedCount CheckNeed(const NeedConfig& need, const NeedParameter& parameter, const Profile& profile,
                             const Config& config);
  // Counts the needs that can be read from the profile: its rating and its league rewards.
  static int CheckProfileNeed(const NeedConfig& need, const Profile& profile);
  // A match without a mode counts for every need. A need without a mode counts only such matches.
  static bool CheckBattleMode(protomodel::requests::BattleMode battleMode, const NeedConfig& need);
};

}  // namespace game
