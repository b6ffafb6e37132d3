// For tests: the events of a battle, over many ticks.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/lockstep/simulation.h"

namespace game::simulation::test {

class EventLog {
 public:
  // Grows by the events of this class from now on, and lives as long as the log.
  template <class E>
  const std::vector<E>& Of() {
    const auto heard = std::make_shared<std::vector<E>>();
    _listeners.push_back([heard](Type type, const lockstep::FrameEvent& event) {
      if (type == Type::Of<E>()) heard->push_back(static_cast<const E&>(event));
    });
    return *heard;
  }

  // After each tick.
  void Read(lockstep::Simulation& simulation) const {
    simulation.ForEachEvent([&](const lockstep::FrameEvent& event) {
      for (const auto& listener : _listeners) listener(simulation.GameRules().events.TypeOf(event.id), event);
    });
  }

 private:
  std::vector<std::function<void(Type, const lockstep::FrameEvent&)>> _listeners;
};

}  // namespace game::simulation::test
