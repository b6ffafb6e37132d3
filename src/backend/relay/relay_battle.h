#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "net/relay/relay_messages.h"

namespace game::relay {

// Decides which input belongs to which tick of one battle. It never waits, and doesn't know what the inputs mean.
class RelayBattle {
 public:
  static constexpr std::chrono::milliseconds kTick{50};
  // When a tick's beats are sent. The next one follows soon, so that clients needn't keep a tick in reserve for lost
  // ones.
  static constexpr std::chrono::milliseconds kBeats[] = {
      {}, std::chrono::milliseconds(10), std::chrono::milliseconds(30)};
  static constexpr std::int32_t kMostPlayers = 4;

  // By seat, with empty names for bots.
  RelayBattle(std::vector<std::string> players, std::string setup);

  Started StartFor(std::vector<std::int32_t> seats) const { return {_players, _setup, std::move(seats)}; }

  // Whether the seat's record hasn't come yet, without which the battle doesn't begin for anybody. False for a seat
  // that there isn't.
  bool LacksRecord(std::int32_t seat) const;
  // What the players get of it: a record that comes again is the seat's first one, whatever it says.
  std::size_t SizeToSend(const Order& order) const;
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

  const std::vector<std::string> _players;
  const std::string _setup;
  std::vector<Seat> _seats;
  std::vector<TickInput> _inputs;
  std::int32_t _lastTick = 0;
};

}  // namespace game::relay
