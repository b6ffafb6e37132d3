#pragma once

#include <optional>

#include "battle/contracts/notification_config.h"

namespace game::views {
class GameplayObjectView;
}

namespace game::signals {

struct SignalTarget {
  Ref<views::GameplayObjectView> view;
  Vector2 position;  // the world's x and z
};

// The visible squad or building that a signal at the pointer sticks to, if its type allows any. Squads go before
// buildings; of each, the nearest plate goes before the nearest place on the ground.
std::optional<SignalTarget> FindSignalTarget(const battle::TeamSignalizationConfig& config, SignalType signalType,
                                             Vector2 pointerPosition, Vector2 groundPoint);

}  // namespace game::signals
