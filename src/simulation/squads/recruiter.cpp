/*
 * Passes a recruiter's state to a Fields visitor and allocates its containers.
 */
#include "simulation/squads/recruiter.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void Recruiter::Visit(Fields& fields) {
  fields("config", config);
  fields("rallyPoint", rallyPoint);
  fields("spawnPoint", spawnPoint);
  fields("spawnRotation", spawnRotation);
  fields("recruits", recruits);
  fields("recruitCooldowns", recruitCooldowns);
  fields("recruitTeampointsPriceCache", recruitTeampointsPriceCache);
  fields("recruitHashIndexes", recruitHashIndexes);
  fields("globalSpawn", globalSpawn);
}

// RecruitmentInitSystem::OnAdded adds to all four containers without allocating them, so they must
// exist before it runs. A container added to the struct needs its line here too.
void Recruiter::Prepare(Frame& frame) {
  frame.Allocate(recruits);
  frame.Allocate(recruitCooldowns);
  frame.Allocate(recruitTeampointsPriceCache);
  frame.Allocate(recruitHashIndexes);
}

}  // namespace game::simulation
