// The marks that allies put on the map for one another. They never enter the simulation. All services here belong to
// one battle; a local battle of one against one has none of them.
#pragma once

#include <cstdint>

#include "framework/locators/battle_services.h"
#include "platform/core/event.h"
#include "platform/lockstep/values.h"
#include "platform/scene/math.h"
#include "telemetry/analytics/signal_type.h"

namespace game::battle {

enum class OwnerType : std::int32_t;

struct SerializableVector2 {
  float _x = 0;
  float _y = 0;

  Vector2 ToEngineVector() const { return {_x, _y}; }
  void Visit(Fields& fields);
};

struct SerializableEntityRef {
  std::int32_t _index = 0;
  std::int32_t _version = 0;

  lockstep::EntityRef ToSimEntityRef() const { return {_index, _version}; }
  void Visit(Fields& fields);
};

// One signal, in the form in which it travels through the relay.
struct SignalEventData {
  SignalType signalType = SignalType::None;
  SerializableVector2 position;     // the world's x and z
  SerializableEntityRef entityRef;  // the squad or building that it points at, if any

  void Visit(Fields& fields);
};

class ITeamSignalizationService : public Implements<IBattleService> {
 public:
  // The player's own signals and those of allies. Their type is always a known one, and their position finite.
  Event<const SignalEventData&, OwnerType> OnSignalReceived;
  Event<SignalType> OnSignalSent;

  virtual void SendSignal(SignalType signalType, Vector2 position, lockstep::EntityRef entityRef) = 0;
};

// So many signals within so many seconds start the cooldown. A count of 0 switches the protection off.
struct AntispamSettings {
  int MessageCount = 0;
  float SecondsLimit = 0;
  float CooldownSeconds = 0;

  void Visit(Fields& fields);
};

class ITeamCommunicationsAntispamService : public Implements<IBattleService> {
 public:
  Event<float> ProtectionActivated;  // with the cooldown's length in seconds
  Event<float> CooldownUpdated;      // with the seconds that are left
  Event<> ProtectionDeactivated;
};

// A signal on its way from a button or a key to the map. Positions are screen points.
class ITeamSignalDragTargetingService : public Implements<IBattleService> {
 public:
  // False when the battle has no such service.
  static bool IsDragInProgress();

  Event<> OnDragStarted;
  Event<> OnDragEnded;

  virtual bool IsDragging() const = 0;
  virtual SignalType CurrentSignalType() const = 0;

  // A start may be refused; the others do nothing without a drag.
  virtual void StartDrag(SignalType signalType, Vector2 pointerPosition) = 0;
  virtual void ProcessDrag(Vector2 pointerPosition) = 0;
  virtual void OnViewMoved() = 0;  // below the pointer
  virtual void EndDrag() = 0;      // sends the signal, unless the pointer is over the cancel area
  virtual void CancelDrag() = 0;
};

}  // namespace game::battle
