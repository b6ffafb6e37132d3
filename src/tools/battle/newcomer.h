// A player who is new to the game but sensible: an order every few seconds, for troops, points or their defence, and no
// skills. Bots are measured by how often he beats them.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/lockstep/command.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/math/random.h"

namespace game::simulation {

using namespace lockstep;

class Newcomer {
 public:
  Newcomer(PlayerRef player, std::int32_t seed) : _player(player), _random(seed) {}

  // What he sends for the next tick; mostly nothing.
  std::unique_ptr<Command> Next(const Frame& frame);

 private:
  std::unique_ptr<Command> Buy(const Frame& frame);
  std::unique_ptr<Command> SendTroops(const Frame& frame);

  const PlayerRef _player;
  Random _random;
  FP _nextOrder;
  bool _savesForTier = false;
};

}  // namespace game::simulation
