#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "net/relay/relay_messages.h"

namespace game::relay {

// Decides which input belongs to which tick of one battle. It never waits, and doesn't know what the inputs mean.
class RelayBattle {
 public:
  static constexpr std::chrono::milliseconds kTick{50};
  static constexpr std::int32_t kMostPlayers = 4;

  RelayBattle(std::int32_t playerCount, std::string setup);

  // Returns no seats when too few are free.
  std::vector<std::int32_t> TakeSeats(std::int32_t count);
  Started StartFor(std::vector<std::int32_t> seats) const;

  // Returns false when too many orders of the seat wait already.
  bool Add(std::int32_t actor, Order order);
  void Add(std::int32_t seat, lockstep::InputKind presence);

  // Decides the next tick, and returns its inputs.
  Inputs Decide();
  Inputs Beat() const;
  std::vector<Inputs> History() const;  // In parts that fit into messages.

 private:
  struct Seat {
    std::deque<TickInput> waiting;
    std::optional<std::string> setupRecord;
  };

  Inputs From(std::size_t first, std::size_t mostBytes) const;

  const std::string _setup;
  std::vector<Seat> _seats;
  std::int32_t _takenSeats = 0;
  std::vector<TickInput> _inputs;
  std::int32_t _lastTick = 0;
};

}  // namespace game::relay
