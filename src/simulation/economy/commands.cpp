#include "simulation/economy/commands.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/flow/globals.h"
#include "simulation/model/runtime_config.h"

namespace game::simulation {

bool FreezeVictoryPointsCommand::CanExecute(const Frame& frame) const {
  return frame.Setup<RuntimeConfig>().IsScripted();
}

void FreezeVictoryPointsCommand::Execute(Frame& frame, PlayerRef) {
  frame.Globals<Globals>().freezeVictoryPoints = freezeVictoryPoints;
}

void FreezeVictoryPointsCommand::Visit(Fields& fields) { fields("freezeVictoryPoints", freezeVictoryPoints); }

void ActivateCustomResourcePackageSpawnPoint::Visit(Fields& fields) {
  fields("Supply", Supply);
  fields("Tag", Tag);
  fields("UseCustomConquerParams", UseCustomConquerParams);
  fields("CaptureSpeed", CaptureSpeed);
  fields("RecoverSpeed", RecoverSpeed);
  fields("InvadeSpeed", InvadeSpeed);
}

}  // namespace game::simulation
