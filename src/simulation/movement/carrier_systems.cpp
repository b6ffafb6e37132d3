/*
 * Corrects squads and carriers at intervals rather than on every tick. The first system repeats
 * the move order of squads whose command is to be in cover. The second goes from each unit with a
 * cover to the squads inside and on to their units.
 */
#include "simulation/movement/carrier_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/covers/cover.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kEnterRate = 30;  // ticks
constexpr std::int32_t kRideRate = 10;

}  // namespace

void UnitEnterPositionCorrectionForCarriersSystem::Update(Frame& frame) {
  if (frame.Number() % kEnterRate != 0) return;
  // Each squad is ordered on its own, as a group of one.
  for (const auto [entity, squad, transform] : frame.Filter<Squad, Transform3D>())
    if (squad.activeCommand == UnitCommand::InCover)
      MoveSquadsGroup(frame, {&entity, 1}, {.target = transform.position, .inCover = true});
}

void UnitPositionCorrectionForCarriersSystem::Update(Frame& frame) {
  if (frame.Number() % kRideRate != 0) return;
  for (const auto [entity, unit, cover, transform] : frame.Filter<Unit, Cover, Transform3D>()) {
    const auto doors = frame.Resolve(cover.entryPoints);
    if (doors.Count() == 0) continue;
    for (const auto passenger : frame.Resolve(cover.squad)) {
      // The lists may still name entities that are gone, so each is checked before its component
      // is read.
      auto* const squad = frame.IsValid(passenger) ? frame.Get<Squad>(passenger) : nullptr;
      if (!squad) continue;
      // The door is given relative to the carrier and so moves and turns with it; the riders
      // themselves are put at the carrier's own position.
      squad->activeCommandPosition = transform.ToWorld(doors[0]);
      for (const auto rider : frame.Resolve(squad->units))
        if (auto* const place = frame.IsValid(rider) ? frame.Get<Transform3D>(rider) : nullptr)
          place->position = transform.position;
    }
  }
}

}  // namespace game::simulation
