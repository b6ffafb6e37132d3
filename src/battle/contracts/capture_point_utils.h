// The letters of the three points that decide a battle, for the HUD, the flags and the game-over screen.
#pragma once

#include <cstdint>

#include "platform/core/enum_names.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "simulation/economy/capture_state.h"

namespace game::battle {

enum class StrategyPointLetter : std::uint8_t { A, B, C };

struct CapturePointUtils {
  static bool IsStrategyPoint(simulation::CapturePointId id) {
    return id >= simulation::CapturePointId::strategyA && id <= simulation::CapturePointId::strategyC;
  }

  // Raises an argument error for any other point.
  static StrategyPointLetter ToStrategyPointLetter(simulation::CapturePointId id) {
    if (!IsStrategyPoint(id))
      throw ArgumentException(Format("Can't convert {0} to StrategyPointLetter", id), "capturePointId");
    return static_cast<StrategyPointLetter>(static_cast<int>(id) -
                                            static_cast<int>(simulation::CapturePointId::strategyA));
  }
};

}  // namespace game::battle
