// Commands about points, packages and tiers.
#pragma once

#include <string>

#include "simulation/flow/commands.h"

namespace game::simulation {

// While it is set, no team loses victory points.
struct FreezeVictoryPointsCommand : ScenarioCommand {
  bool freezeVictoryPoints = false;
  bool CanExecute(const Frame& frame) const override;  // in any state
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

// Puts a package where the map has a place with this tag.
struct ActivateCustomResourcePackageSpawnPoint : ScenarioCommand {
  std::int32_t Supply = 0;
  std::string Tag;
  bool UseCustomConquerParams = false;
  FP CaptureSpeed;
  FP RecoverSpeed;
  FP InvadeSpeed;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

struct TierUpgradeCommand : IExecutableCommand {
  void Execute(Frame& frame, PlayerRef player) override;

  // Says whether the upgrade has begun. With `cheat` it costs nothing; an instant one ends in the same tick.
  static bool Process(Frame& frame, PlayerRef player, bool cheat, bool instant);
};

struct TierUpgradeCancelCommand : IExecutableCommand {
  void Execute(Frame& frame, PlayerRef player) override;
};

}  // namespace game::simulation
