// A battle in which only the program gives orders, to try out units and skills on the game's own content.
#pragma once

#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "platform/lockstep/transform.h"
#include "simulation/squads/squad.h"
#include "tools/battle/arena.h"

namespace game::simulation {

class Trial {
 public:
  // The players join the teams in turn. Nobody's squads are there yet.
  Trial(const Arena& arena, const std::vector<RuntimePlayer>& players, Simulation::Log log,
        std::string_view map = "Coastlane");

  template <class Condition>
  bool RunUntil(FP seconds, const Condition& condition) {
    for (const auto end = frame.GameTime() + seconds; frame.GameTime() < end; _battle.Advance())
      if (condition()) return true;
    return condition();
  }
  void Run(FP seconds) {
    RunUntil(seconds, [] { return false; });
  }

  EntityRef Spawn(const std::string& card, FPVector3 place, std::int32_t player = 0);
  template <class C, class Field>
  void Order(EntityRef squad, Field C::* field, std::type_identity_t<Field> value) {
    C command;
    command.*field = value;
    Order(squad, command);
  }
  template <class C>
  void Order(EntityRef squad, C command) {
    command.selected = {squad};
    command.Execute(frame, OwnerOf(squad));
  }
  // Empty once the squad has fallen.
  EntityRef LeaderOf(EntityRef squad) const;
  FPVector3 PositionOf(EntityRef entity) const { return frame.Get<Transform3D>(entity)->position; }

 private:
  PlayerRef OwnerOf(EntityRef entity) const;

  LocalBattle _battle;

 public:
  Frame& frame = _battle.Stage();
};

}  // namespace game::simulation
