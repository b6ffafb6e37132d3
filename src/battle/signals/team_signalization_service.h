// The service that takes signals to the allies: through the room of an online battle, or straight back to the sender in
// a local one.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>

#include "battle/contracts/team_signals.h"

namespace game::signals {

// The room that the battle's players share, as signals need it.
class ISignalRoom : public virtual Object {
 public:
  static constexpr std::uint8_t kEventCode = 0;  // of the room's events that carry signals
  static constexpr std::uint8_t kTypeCode = 1;   // of SignalEventData among the relay's custom types

  // To every actor of the room, the sender included. It is neither reliable nor cached.
  virtual void Broadcast(const battle::SignalEventData& signal) = 0;
  // With the sender's actor number, on the main thread. The content is as the peer sent it.
  Event<std::int32_t, const battle::SignalEventData&> Arrivals;
};

// The player's own signal is shown when it comes back from the room. Those of enemies are dropped, and so is what an
// ally sends more often than his client would let him.
class TeamSignalizationService final : public Implements<battle::ITeamSignalizationService> {
 public:
  explicit TeamSignalizationService(std::shared_ptr<ISignalRoom> room);
  void SendSignal(SignalType signalType, Vector2 position, lockstep::EntityRef entityRef) override;

 private:
  void OnArrival(std::int32_t actor, const battle::SignalEventData& signal);

  bool IsFlood(std::int32_t actor);

  const std::shared_ptr<ISignalRoom> _room;
  std::map<std::int32_t, std::deque<double>> _latest;  // when they were shown, by their senders
};

class LocalTeamSignalizationService final : public Implements<battle::ITeamSignalizationService> {
 public:
  void SendSignal(SignalType signalType, Vector2 position, lockstep::EntityRef entityRef) override;
};

}  // namespace game::signals
