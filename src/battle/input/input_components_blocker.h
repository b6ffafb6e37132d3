// The conditions with which the tutorial and the HUD switch single ways of input off:
//
//   _noEnemies = blocker.allowSquadSelectionEnemyPredicate.Add([] { return false; });
#pragma once

#include <cstdint>
#include <functional>

#include "platform/core/event.h"
#include "platform/scene/math.h"
#include "ui/widgets/inputs_blocker.h"

namespace game::input {

// Flags, where a mask of allowed modes is meant.
enum class MoveMode : std::uint8_t { Move = 1, Attack = 2 };

struct MoveModeExtension {
  static constexpr bool IsAllowed(MoveMode mode, int mask) {
    return (mode == MoveMode::Move || mode == MoveMode::Attack) && (mask & static_cast<int>(mode)) != 0;
  }
};

class InputComponentsBlocker final : public InputsBlocker {
 public:
  MultiPredicate allowBuildingSelectionEnemyPredicate{MultiPredicate::Operation::And};
  MultiPredicate allowBuildingSelectionPredicate{MultiPredicate::Operation::And};
  MultiPredicate allowGroundClickingPredicate{MultiPredicate::Operation::And};
  MultiPredicate allowHideTooltipSquad{MultiPredicate::Operation::And};
  MultiPredicate allowMisclicksClosingPredicate{MultiPredicate::Operation::And};
  MultiPredicate allowRectangleSelection{MultiPredicate::Operation::And};
  MultiPredicate allowSquadSelectionEnemyPredicate{MultiPredicate::Operation::And};
  MultiPredicate allowSquadSelectionPredicate{MultiPredicate::Operation::And};
  // The handler that subscribed last decides.
  EventWithResult<bool, const Vector3&, MoveMode> allowMoveTo;

  bool AllowsMoveTo(const Vector3& point, MoveMode mode) const {
    return !allowMoveTo.HasHandlers() || allowMoveTo.Raise(point, mode);
  }
};

}  // namespace game::input
