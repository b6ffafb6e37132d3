// The kinds of battles, as the client knows them. The protocol's enumeration has the same numbers.
#pragma once

#include <cstdint>

#include "protomodel/events/contest.proto.h"
#include "protomodel/requests/requests.proto.h"

namespace game::battle {

enum class BattleMode : std::int8_t {
  None,
  Replay,
  AiMode1X1,
  PvpMode1X1,
  PvpMode2X2,
  CommunityTournaments,
  RankedMatches,
  WhatIf,
  CustomMatch1X1,
  CustomMatch2X2,
};

struct BattleModeExtension {
  static constexpr bool Is2X2(BattleMode mode) {
    return mode == BattleMode::PvpMode2X2 || mode == BattleMode::CustomMatch2X2;
  }
  static constexpr bool IsCustomMatch(BattleMode mode) {
    return mode == BattleMode::CustomMatch1X1 || mode == BattleMode::CustomMatch2X2;
  }
  static constexpr bool IsContestMode(BattleMode mode) {
    return mode == BattleMode::RankedMatches || mode == BattleMode::WhatIf;
  }
  static constexpr std::uint8_t GetMaxPlayerPerTeam(BattleMode mode) { return Is2X2(mode) ? 2 : 1; }
  static constexpr std::uint8_t GetMaxPlayers(BattleMode mode) { return Is2X2(mode) ? 4 : 2; }

  // A mode that is no contest is logged as an error and counts as ranked.
  static protomodel::events::ContestMode ToContestMode(BattleMode mode);
  // The protocol's mode of the same number.
  static constexpr protomodel::requests::BattleMode ToProtocol(BattleMode mode) {
    return static_cast<protomodel::requests::BattleMode>(mode);
  }
};

}  // namespace game::battle
