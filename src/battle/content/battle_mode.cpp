/*
 * Maps a battle mode to the protocol's contest mode.
 */
#include "battle/content/battle_mode.h"

#include "framework/logging/log_manager.h"

namespace game::battle {

using protomodel::events::ContestMode;

ContestMode BattleModeExtension::ToContestMode(BattleMode mode) {
  // Logging doesn't end the call: None is logged, then becomes Ranked.
  if (!IsContestMode(mode))
    LoggerOf<ContestMode>().Error("Error on converting BattleMode to ContestMode. Mode={0}", mode);
  return mode == BattleMode::WhatIf ? ContestMode::WhatIf : ContestMode::Ranked;
}

}  // namespace game::battle
