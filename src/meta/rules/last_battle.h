// What the player's last battle means for what he is shown.
#pragma once

#include "protomodel/player/profile.h"

namespace game {

// Until he wins again nothing that costs money, or can wait as well, opens by itself: it would read as "pay to win".
inline bool HasLostLastBattle(const protomodel::player::Profile& profile) {
  const auto& game = profile.gameInfo.OrEmpty();
  return game.lastBattle.OrEmpty().completed && !game.wonLastBattle;
}

}  // namespace game
