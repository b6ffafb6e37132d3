// Names of capture points, and who holds them.
#pragma once

#include <cstdint>

namespace game::simulation {

// Each side has its own name for a point.
enum class CapturePointId : std::int32_t {
  none = -1,
  myA,
  myB,
  myC,
  strategyA,
  strategyB,
  strategyC,
  enemyA,
  enemyB,
  enemyC,
};

enum class CaptureState : std::int32_t { Neutral, Capturing, Captured };

enum class ConquerState : std::int32_t { NoConquer, Conquering, Fight };

// Seen from one side.
enum class CaptureExtendedState : std::int32_t {
  Neutral,
  Capturing,
  Captured,
  EnemyCaptured,
  EnemyCapturing,
  Fighting,
  EnemyFighting,
};

}  // namespace game::simulation
