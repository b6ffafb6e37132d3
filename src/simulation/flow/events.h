// Events of the battle's course, for views and the HUD.
#pragma once

#include "platform/lockstep/event.h"
#include "simulation/flow/game_state.h"
#include "simulation/model/values.h"

namespace game::simulation {

// Raised when Globals already holds the new state and the systems have been switched. Asking for
// the present state raises nothing.
struct EventOnGameStateChanged : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<GameState> gameState;
};

// Teams

struct EventOnPlayerDefeated : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  std::int32_t teamIdx = 0;  // that lost
  // Together with teamIdx this fills eight bytes, so neither needs the Padded that wraps a single
  // value elsewhere.
  DefeatReason reason = DefeatReason::None;
};

// The one event here that doesn't set kVerifiedOnly.
struct EventOnPlayerVictoryPointChange : FrameEvent {
  Padded<std::int32_t> teamIdx;
  FP points;
};

// Players

struct EventOnPlayerDataSet : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<PlayerRef> player;
};

struct EventOnPlayerAvailableUnitsSet : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<PlayerRef> player;
  // The player's economy entity, which carries the Recruiter.
  EntityRef recruiterRef;
};

struct EventOnPlayerConnected : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<PlayerRef> player;
};

struct EventOnPlayerDisconnected : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<PlayerRef> player;
};

struct EventOnPlayerSurrendered : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  Padded<PlayerRef> player;
};

// The checksum that another device has computed for a tick.
struct EventOnChecksumReceived : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  // The sender, not the player of this device.
  PlayerRef Player;
  std::int32_t FrameNumber = 0;
  std::uint64_t Checksum = 0;
};

}  // namespace game::simulation
