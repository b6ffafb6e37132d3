#include "net/relay/relay_input_source.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <utility>

namespace game::relay {
namespace {

using lockstep::Input;
using lockstep::InputKind;
using lockstep::PlayerRef;

constexpr std::chrono::milliseconds kRepeatTime{60};
constexpr std::size_t kMostPlayers = 4;
// After a longer absence a bot has led the player's troops, and his last orders are out of date.
constexpr std::chrono::seconds kLongestAbsence{10};

void Require(bool isSo) {
  if (!isSo) throw FormatException("The relay's inputs don't fit the battle.");
}

}  // namespace

std::optional<std::span<const Input>> RelayInputSource::InputsOf(std::int32_t tick) {
  if (tick > _recording.lastTick) return std::nullopt;
  return std::span<const Input>(std::ranges::equal_range(_recording.inputs, tick, {}, &Input::tick));
}

void RelayInputSource::Send(Input input) {
  if (!_send) return;
  const Order order{
      input.player.Index(), input.kind == InputKind::PlayerData, {input.bytes.begin(), input.bytes.end()}};
  _send(Orders{_orderCount++, {order}}, Delivery::Reliable);
  // A setup record is large, and its delay isn't felt. Orders before it can't be repeated without it.
  if (order.isPlayerData) return _recentOrders.clear();
  _recentOrders.push_back({order, _now});
  _unheardOrders.push_back(order);
}

// A lost order would otherwise wait for the reliable channel's timeout.
void RelayInputSource::RepeatOrders(std::chrono::nanoseconds now) {
  _now = now;
  if (LastTick() > 0) SendLostOrders();  // All that the relay has heard on the line before is known now.
  while (!_recentOrders.empty() && now - _recentOrders.front().time > kRepeatTime) _recentOrders.pop_front();
  if (_recentOrders.empty()) return;
  Orders repeats{_orderCount - static_cast<std::int32_t>(_recentOrders.size()), {}};
  for (const auto& sent : _recentOrders) repeats.orders.push_back(sent.order);
  _send(repeats, Delivery::Unreliable);
}

void RelayInputSource::GoOnFrom(RelayInputSource& earlier) {
  // Where the line has broken again on the way back, the player has been away since the first time.
  _lostTime = earlier._lostOrders.empty() ? earlier._now : earlier._lostTime;
  _lostOrders = std::exchange(earlier._lostOrders, {});
  std::ranges::move(std::exchange(earlier._unheardOrders, {}), std::back_inserter(_lostOrders));
  _heardBefore = std::max(earlier._heardCount, earlier._heardBefore);
}

void RelayInputSource::SendLostOrders() {
  for (const auto& order : std::exchange(_lostOrders, {}))
    if (_now - _lostTime <= kLongestAbsence)
      Send({0, PlayerRef(order.seat), InputKind::Command, 0, {order.bytes.begin(), order.bytes.end()}});
}

void RelayInputSource::Take(const Started& started) {
  const auto isSeat = [&](std::int32_t seat) { return seat >= 0 && seat < std::ssize(started.players); };
  Require(!HasStarted() && started.players.size() <= kMostPlayers && std::ranges::all_of(started.seats, isSeat));
  _recording.start = {static_cast<std::int32_t>(started.players.size()), {started.setup.begin(), started.setup.end()}};
  _players = started.players;
  for (const auto seat : started.seats) _localPlayers.push_back(PlayerRef(seat));
}

// Messages overtake and repeat each other. Only what follows the inputs held so far is new.
void RelayInputSource::Take(const Inputs& inputs) {
  auto& held = _recording.inputs;
  if (!HasStarted() || inputs.first < 0 || inputs.first > std::ssize(held)) return;
  for (const auto& input : inputs.inputs | std::views::drop(std::ssize(held) - inputs.first)) {
    Require(input.tick > _recording.lastTick && (held.empty() || input.tick >= held.back().tick));
    Require(input.seat >= 0 && input.seat < _recording.start.playerCount && input.kind <= InputKind::Disconnected);
    held.push_back(
        {input.tick, PlayerRef(input.seat), input.kind, input.actor, {input.bytes.begin(), input.bytes.end()}});
    if (held.back().kind == InputKind::Command && held.back().player == _localPlayers.front()) NoteHeardOrder();
  }
  if (inputs.count <= std::ssize(held)) _recording.lastTick = std::max(_recording.lastTick, inputs.lastTick);
}

// They come back in the order in which they were given. After a return the whole battle comes again.
void RelayInputSource::NoteHeardOrder() {
  if (++_heardCount <= _heardBefore) return;
  auto& oldest = _lostOrders.empty() ? _unheardOrders : _lostOrders;
  if (!oldest.empty()) oldest.pop_front();
}

}  // namespace game::relay
