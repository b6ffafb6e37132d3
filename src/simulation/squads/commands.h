// Orders to squads, and the recruitment of new ones. Entities that aren't the sender's, or have gone, are passed over.
#pragma once

#include <vector>

#include "simulation/flow/commands.h"

namespace game::simulation {

struct AbstractUnitsCommand : IExecutableCommand {
  std::vector<EntityRef> selected;  // squads, and whatever else a device may send
  void Visit(Fields& fields) override;
};

struct AttackOnArea : AbstractUnitsCommand {
  FPVector3 area;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct AttackUnit : AbstractUnitsCommand {
  EntityRef unitRef;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct MoveCommand : AbstractUnitsCommand {
  FPVector3 target;
  FPVector3 lookDirection;  // at the target; zero for any
  bool attackAllowed = false;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct StopCommand : AbstractUnitsCommand {
  void Execute(Frame& frame, PlayerRef player) override;
};

struct RetreatCommand : AbstractUnitsCommand {
  void Execute(Frame& frame, PlayerRef player) override;
};

struct DisbandCommand : AbstractUnitsCommand {
  void Execute(Frame& frame, PlayerRef player) override;
};

// Calls the squads around a carrier into it.
struct GatherIntoCarrierCommand : AbstractUnitsCommand {
  EntityRef squadWithCover;
  FP radius;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

// Squads are named by the hash of their card, recruiters by their entity.
struct RecruitSquadCommand : IExecutableCommand {
  EntityRef creatorRef;
  std::int32_t squadHash = 0;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct RecruitAndMoveSquadCommand : IExecutableCommand {
  EntityRef creatorRef;
  std::int32_t squadHash = 0;
  FPVector3 target;
  FPVector3 lookDirection;
  bool attackAllowed = false;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

// Recruits a squad to a place that the player chooses.
struct TargetedRecruitSquadCommand : IExecutableCommand {
  EntityRef creatorRef;
  std::int32_t squadHash = 0;
  FPVector3 target;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct SetRallyPointCommand : IExecutableCommand {
  FPVector3 point;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

}  // namespace game::simulation
