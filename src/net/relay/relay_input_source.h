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
  // Takes over the player's orders that the relay hasn't heard of, because the line broke on their way.
  void GoOnFrom(RelayInputSource& earlier);
  void SendLostOrders();
  void NoteHeardOrder();

  std::function<void(const Message&, Delivery)> _send;  // Null once the connection has ended.
  lockstep::Recording _recording;
  std::vector<lockstep::PlayerRef> _localPlayers;
  std::vector<std::string> _players;
  std::deque<SentOrder> _recentOrders;
  std::int32_t _orderCount = 0;
  std::chrono::nanoseconds _now{};

  // The player's own orders that haven't come back as inputs: those of the line before, and those of this one.
  std::deque<Order> _lostOrders, _unheardOrders;
  std::int32_t _heardCount = 0;   // his orders that have
  std::int32_t _heardBefore = 0;  // on the line before
  std::chrono::nanoseconds _lostTime{};
};

}  // namespace game::relay
