// The battle modes as analytics names them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "protomodel/requests/requests.proto.h"

namespace protomodel::requests {

struct BattleModeExtensions {
  static constexpr std::string_view kTutorialLabel = "tutorial";  // reads back as AiMode1X1

  // Both log an error for what they don't know, and answer as for PvpMode1X1.
  static std::string GetLabel(BattleMode mode);
  static BattleMode GetBattleModeFromLabel(std::string_view label);

  static std::uint8_t GetMaxPlayers(BattleMode mode);
};

}  // namespace protomodel::requests
