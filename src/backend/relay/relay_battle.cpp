/*
 * Puts the orders of all seats into one numbered sequence. Add queues them by seat, Decide moves
 * at most one from each queue into the log under a new tick, and Beat and History read that log
 * again. The log only grows and stays sorted by tick, on which Beat's search relies.
 */
#include "backend/relay/relay_battle.h"

#include <algorithm>
#include <utility>

namespace game::relay {
namespace {

using lockstep::InputKind;

constexpr std::size_t kMostWaiting = 100;
constexpr std::int32_t kRepeatedTicks = 3;
constexpr std::size_t kLargestBeat = 1000;  // It fits into one datagram.
constexpr std::size_t kBytesBesideContent = 16;

}  // namespace

RelayBattle::RelayBattle(std::vector<std::string> players, std::string setup)
    : _players(std::move(players)), _setup(std::move(setup)), _seats(_players.size()) {}

bool RelayBattle::LacksRecord(std::int32_t seat) const {
  return seat >= 0 && seat < std::ssize(_seats) && !_seats[seat].setupRecord;
}

std::size_t RelayBattle::SizeToSend(const Order& order) const {
  const auto& record = _seats.at(order.seat).setupRecord;
  // Must agree with what Add queues: if the first record had 900 bytes and a repeated one has 10,
  // 900 are counted.
  return order.isPlayerData && record ? record->size() : order.bytes.size();
}

bool RelayBattle::Add(std::int32_t actor, Order order) {
  auto& seat = _seats.at(order.seat);
  // A client sends its record again after a reconnect, but it mustn't change its army in the middle of a battle.
  if (order.isPlayerData && !seat.setupRecord) seat.setupRecord = order.bytes;
  if (order.isPlayerData)
    seat.waiting.push_back({0, order.seat, InputKind::PlayerData, actor, *seat.setupRecord});
  else
    seat.waiting.push_back({0, order.seat, InputKind::Command, 0, std::move(order.bytes)});
  // The order is queued even when the answer is false: the 101st stays, and the caller decides
  // what follows.
  return seat.waiting.size() <= kMostWaiting;
}

void RelayBattle::Add(std::int32_t seat, InputKind presence) {
  auto& waiting = _seats.at(seat).waiting;
  // Commands that still wait are dropped when a player goes, but his record and earlier presence
  // stay.
  if (presence == InputKind::Disconnected)
    std::erase_if(waiting, [](const auto& input) { return input.kind == InputKind::Command; });
  waiting.push_back({0, seat, presence, 0, {}});
}

// A tick takes one input of each seat, so that its inputs always fit into one message.
Inputs RelayBattle::Decide() {
  const auto first = _inputs.size();
  ++_lastTick;
  for (auto& [waiting, setupRecord] : _seats) {
    if (waiting.empty()) continue;
    // Three orders waiting at one seat are thus spread over three ticks, in the order in which
    // they came.
    _inputs.push_back(std::move(waiting.front()));
    _inputs.back().tick = _lastTick;
    waiting.pop_front();
  }
  return From(first, kLargestMessage);
}

Inputs RelayBattle::Beat() const {
  // At tick 10 this finds the first input after tick 7, so ticks 8, 9 and 10 are sent again.
  const auto first = std::ranges::upper_bound(_inputs, _lastTick - kRepeatedTicks, {}, &TickInput::tick);
  return From(first - _inputs.begin(), kLargestBeat);
}

std::vector<Inputs> RelayBattle::History() const {
  std::vector<Inputs> parts;
  // Moves on by what the last part held. Each part must therefore hold at least one input, which
  // has to fit into half a message with its 16 extra bytes.
  for (std::size_t first = 0; first < _inputs.size(); first += parts.back().inputs.size())
    parts.push_back(From(first, kLargestMessage / 2));
  return parts;
}

Inputs RelayBattle::From(std::size_t first, std::size_t mostBytes) const {
  Inputs message{_lastTick, static_cast<std::int32_t>(_inputs.size()), static_cast<std::int32_t>(first), {}};
  for (std::size_t bytes = 0; first < _inputs.size(); ++first) {
    // Inputs of 84 bytes count as 100 each, so a beat of 1000 bytes takes ten of them.
    bytes += kBytesBesideContent + _inputs[first].bytes.size();
    if (bytes > mostBytes) break;
    message.inputs.push_back(_inputs[first]);
  }
  return message;
}

}  // namespace game::relay
