// Commands by which the missions of tutorials steer a battle. They find squads and places by their tags.
#pragma once

#include <string>
#include <vector>

#include "simulation/flow/commands.h"

namespace game::simulation {

// Brings in a squad at the first place with this tag, for whom the place says. The squad gets the tag.
struct ActivateUnitSpawnPointCommand : ScenarioCommand {
  std::string Tag;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

// Puts a prop that sees for the player at each place with this tag.
struct ActivateDetectionPropsSpawnPointCommand : ScenarioCommand {
  std::string Tag;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct DestroyDetectionPropsCommand : ScenarioCommand {
  std::string Tag;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct AddTagToSquadCommand : ScenarioCommand {
  std::string Tag;
  EntityRef SquadRef;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct AttackUnitWithTag : ScenarioCommand {
  std::string Tag;
  std::string EnemyTag;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct MoveSquadWithTagCommand : ScenarioCommand {
  std::string Tag;
  FPVector3 Target;
  bool AttackAllowed = false;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

// Squads with the target's tag take damage from squads with the damager's tag only.
struct SetDamagerTagRestrictionCommand : ScenarioCommand {
  std::string DamagerTag;
  std::string TargetTag;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

// Damage doesn't bring the entities' health below this share of its maximum.
struct SetInvulnerabilityThresholdCommand : ScenarioCommand {
  std::vector<EntityRef> Entities;
  FP HpRatio;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

// Sets a team's victory points.
struct SetScoresCommand : ScenarioCommand {
  std::uint8_t TeamIndex = 0;
  FP Scores;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct TutorialAddResourceCommand : ScenarioCommand {
  std::int32_t resourceType = 0;
  std::int32_t amount = 0;
  bool CanExecute(const Frame& frame) const override;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

}  // namespace game::simulation
