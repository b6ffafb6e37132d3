// Skills that players use.
#pragma once

#include "simulation/flow/commands.h"
#include "simulation/skills/skill_input.h"

namespace game::simulation {

// Uses a skill of the player's general.
struct ActivateSkillCommand : IExecutableCommand {
  std::int32_t skillHashCode = 0;
  SkillInput skillInput;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct ActivateSquadSkillCommand : IExecutableCommand {
  EntityRef entityRef;
  SkillInput skillInput;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

}  // namespace game::simulation
