// The data with which the player enters a battle's room. Saved, they are the record that he is in that battle.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "battle/content/battle_mode.h"
#include "platform/core/fields.h"

namespace game::online {

struct RoomProfileConfig {
  static constexpr int RoomLifetimeSec = 60;

  // Players meet only with the same battle version, backend environment and mode.
  static RoomProfileConfig For(std::string playerId, std::string country, battle::BattleMode mode);
  static std::optional<RoomProfileConfig> TryLoad();  // A stale record is cleared.
  static void Reset();

  const std::string& Region() const { return MatchmakingRegion.empty() ? ServerFixedRegion : MatchmakingRegion; }
  void Save();
  bool IsValid() const;
  void Visit(Fields& fields);

  std::string Room;
  std::string MatchmakingRegion;
  std::string ServerFixedRegion;
  std::string AppVersion;
  std::string PlayerId;
  std::string Country;
  std::int64_t Saved = 0;  // Unix milliseconds
};

}  // namespace game::online
