// The parts that a battle's rules consist of.
//
// A system does its work in Update, once a tick. One that only reacts leaves Update out and implements the interfaces
// of the signals it wants (see Frame::Signal) and of the components whose coming and going it follows:
//
//   class CoverSystem : public System, public IOnRemoved<Cover>, public ISignalOnSquadDead { ... };
//
// Signals and reactions run inside the call that causes them, in the order of the list of systems. A system that is
// switched off gets neither them nor updates. What a system keeps for itself must be worth nothing in the next tick, or
// be constant for the battle: all that lasts belongs into the frame.
#pragma once

#include <cstdint>
#include <string>

#include "platform/lockstep/values.h"

namespace game::lockstep {

class Frame;

class System {
 public:
  System() = default;
  System(const System&) = delete;
  System& operator=(const System&) = delete;
  virtual ~System() = default;

  // Once, before the first tick, also for a system that is switched off. A battle that goes on from a snapshot starts
  // nothing again.
  virtual void OnInit(Frame&) {}
  virtual void Update(Frame&) {}

  virtual void OnEnabled(Frame&) {}
  virtual void OnDisabled(Frame&) {}
  virtual bool StartsEnabled() const { return true; }

  const System* Group() const { return _group; }  // null at the top of the list

 private:
  friend class Simulation;
  friend class Frame;

  const System* _group = nullptr;
  std::int32_t _index = 0;  // in the list, groups before their members
};

// Base of what systems can react to.
class ISignal {
 public:
  virtual ~ISignal() = default;
};

template <class T>
class IOnAdded : public ISignal {
 public:
  virtual void OnAdded(Frame& frame, EntityRef entity, T& component) = 0;
};

// The component and its siblings can still be read and written.
template <class T>
class IOnRemoved : public ISignal {
 public:
  virtual void OnRemoved(Frame& frame, EntityRef entity, T& component) = 0;
};

class ISignalOnPlayerDataSet : public ISignal {
 public:
  virtual void OnPlayerDataSet(Frame& frame, PlayerRef player) = 0;
};

class ISignalOnPlayerConnected : public ISignal {
 public:
  virtual void OnPlayerConnected(Frame& frame, PlayerRef player) = 0;
};

class ISignalOnPlayerDisconnected : public ISignal {
 public:
  virtual void OnPlayerDisconnected(Frame& frame, PlayerRef player) = 0;
};

// Tells the systems whose connection has changed.
class PlayerConnectionSystem : public System {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::lockstep
