// A player without a plan who tries out everything that players can do: for battles without bots, and to see all rules
// at work.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/lockstep/command.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/math/random.h"

namespace game::simulation {

using namespace lockstep;

class Drill {
 public:
  Drill(PlayerRef player, std::int32_t seed) : _player(player), _random(seed) {}

  // What he sends for the next tick; mostly nothing.
  std::unique_ptr<Command> Next(const Frame& frame);

 private:
  struct Choice;

  EntityRef Pick(const std::vector<EntityRef>& entities);
  // Own squads that match, and others' entities with a component.
  template <class Predicate>
  std::vector<EntityRef> Squads(const Frame& frame, Predicate matches) const;
  std::vector<EntityRef> Squads(const Frame& frame) const;
  template <class T>
  std::vector<EntityRef> Enemies(const Frame& frame) const;

  template <class T>
  std::unique_ptr<T> RecruitBy(const Frame& frame);
  std::unique_ptr<Command> Recruit(const Frame& frame);
  std::unique_ptr<Command> RecruitForPoint(const Frame& frame);
  std::unique_ptr<Command> Capture(const Frame& frame);
  std::unique_ptr<Command> Attack(const Frame& frame);
  std::unique_ptr<Command> Shell(const Frame& frame);
  std::unique_ptr<Command> Retreat(const Frame& frame);
  std::unique_ptr<Command> Stop(const Frame& frame);
  std::unique_ptr<Command> TakeCover(const Frame& frame);
  std::unique_ptr<Command> LeaveCover(const Frame& frame);
  std::unique_ptr<Command> Deploy(const Frame& frame);
  std::unique_ptr<Command> Repair(const Frame& frame);
  std::unique_ptr<Command> Load(const Frame& frame);
  std::unique_ptr<Command> Build(const Frame& frame);
  std::unique_ptr<Command> CancelBuilding(const Frame& frame);
  std::unique_ptr<Command> UpgradeTier(const Frame& frame);
  std::unique_ptr<Command> CancelTier(const Frame& frame);
  std::unique_ptr<Command> UseSkill(const Frame& frame);
  std::unique_ptr<Command> UseSquadSkill(const Frame& frame);
  std::unique_ptr<Command> MoveRallyPoint(const Frame& frame);
  std::unique_ptr<Command> Disband(const Frame& frame);
  std::unique_ptr<Command> RecruitToPlace(const Frame& frame);
  std::unique_ptr<Command> Surrender(const Frame& frame);
  std::unique_ptr<Command> SteerScenario(const Frame& frame);

  const PlayerRef _player;
  Random _random;
};

}  // namespace game::simulation
