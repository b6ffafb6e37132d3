/*
 * Gives a Fields visitor the grids of the two influence records, one entry for each grid, under a
 * name that is spelled the same as the member.
 */
#include "simulation/bot/influence_map.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void InfluenceMap::Visit(Fields& fields) {
  fields("defensiveMap", defensiveMap);
  fields("globalOffensiveMap", globalOffensiveMap);
  fields("offensiveMap", offensiveMap);
  fields("strategicValueMap", strategicValueMap);
  fields("tempMap", tempMap);
}

void ScheduledDefensiveMap::Visit(Fields& fields) {
  fields("scheduledDefensiveMap", scheduledDefensiveMap);
  fields("squadDefensiveMap", squadDefensiveMap);
  fields("squadOffensiveMap", squadOffensiveMap);
}

}  // namespace game::simulation
