#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "net/relay/relay_messages.h"
#include "platform/lockstep/input.h"

namespace game::relay {

// The inputs of an online battle, as the relay has decided them. It outlives its connection: it then gives what it has,
// and what is sent to it is dropped.
class RelayInputSource final : public lockstep::IInputSource {
 public:
  // A session can be made once the relay has started the battle.
  bool HasStarted() const { return !_localPlayers.empty(); }
  const std::vector<lockstep::PlayerRef>& LocalPlayers() const { return _localPlayers; }
  // Who sits where, by user id. A bot's seat has none.
  const std::vector<std::string>& Players() const { return _players; }
  // The setup comes from another player. The caller checks and cleans it, and puts it back before he makes the session.
  void ReplaceSetup(std::vector<std::uint8_t> setup) { _recording.start.setup = std::move(setup); }
  const lockstep::Recording& Record() const { return _recording; }

  lockstep::BattleStart Start() const override { return _recording.start; }
  std::optional<std::span<const lockstep::Input>> InputsOf(std::int32_t tick) override;
  std::int32_t LastTick() const override { return _recording.lastTick; }
  void Send(lockstep::Input input) override;

 private:
  friend class RelayClient;

  struct SentOrder {
    Order order;
    std::chrono::nanoseconds time;
  };

  // These two raise a FormatException for what no relay would send.
  void Take(const Started& started);
  void Take(const Inputs& inputs);
  void RepeatOrders(std::chrono::nanoseconds now);

  std::function<void(const Message&, Delivery)> _send;  // Null once the connection has ended.
  lockstep::Recording _recording;
  std::vector<lockstep::PlayerRef> _localPlayers;
  std::vector<std::string> _players;
  std::deque<SentOrder> _recentOrders;
  std::int32_t _orderCount = 0;
  std::chrono::nanoseconds _now{};
};

}  // namespace game::relay
