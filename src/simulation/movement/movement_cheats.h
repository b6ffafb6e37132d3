// Switches of how squads move. They are set when a battle starts, the same for every device.
#pragma once

namespace game {
class Fields;
}

namespace game::simulation {

struct MovementCheats {
  bool IsStuckRegistrationOn = true;   // a leader who is pushed off his way stops and waits
  bool IsNavmeshCorrectionOn = false;  // ways around others stay on the mesh
  bool UseStoppingDistanceInsteadOfAvoidanceRadius = true;
  bool UseCustomFormationCreation = true;  // squads keep their places to each other
  bool DisableMovementForCustomFormation = false;
  bool EnableSpawnPointCorrection = true;  // new squads appear where there is room
  void Visit(Fields& fields);
};

}  // namespace game::simulation
