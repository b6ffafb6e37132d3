#include "simulation/squads/squad_orders.h"

#include "platform/lockstep/frame.h"
#include "simulation/squads/squad.h"

namespace game::simulation {

void AttackTargetCommand(Frame& frame, EntityRef squad, EntityRef target) {
  auto* const order = frame.Get<Squad>(squad);
  if (!order) return;
  order->activeCommand = UnitCommand::Attack;
  order->activeCommandTarget = target;
}

void Disband(Frame& frame, EntityRef squad) { frame.Destroy(squad); }

}  // namespace game::simulation
