// Reads the result of a decided battle from its last frame.
#pragma once

#include <cstdint>
#include <string_view>

#include "battle/statistics/match_data.h"
#include "battle/statistics/match_statistics.h"

namespace protomodel::config {
struct Config;
}
namespace game::battle {
class BattleModeProvider;
}

namespace game::statistics {

class BaseHashCodeToStringCacher;

struct MatchDataUtils {
  // The sources of the result beside the battle itself.
  struct Sources {
    const protomodel::config::Config& config;
    const battle::BattleModeProvider& battleModeProvider;
    BaseHashCodeToStringCacher& cardIds;
    BaseHashCodeToStringCacher& generalIds;
    BaseHashCodeToStringCacher& skinIds;
    const MatchStatisticsList& timeSeries;  // stopped
  };

  // `teamIdx` is the team that has lost. Where the statistics fail, the failure is reported and the result goes on
  // without them.
  static MatchData ExtractMatchData(const lockstep::Session& game, simulation::DefeatReason reason,
                                    std::uint8_t teamIdx, const Sources& sources);

  // The local player's counters, and the statistics of all teams and participants.
  static protomodel::requests::MatchStatistics CreatePlayerMatchStatistics(const lockstep::Frame& frame,
                                                                           lockstep::PlayerRef localPlayer,
                                                                           const MatchData& data,
                                                                           const Sources& sources);
  // 0 for no card, and with an error in the log for one that the player couldn't recruit.
  static std::int32_t GetMVPUnitTier(std::string_view cardId, const lockstep::Frame& frame,
                                     const simulation::PlayerStatistics& playerStatistics);
};

}  // namespace game::statistics
