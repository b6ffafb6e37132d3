/*
 * Passes the recruiting configuration to a Fields visitor, each value under its own name. Prices,
 * squad entries and squad lists have a Visit of their own, so the two assets pass just their info.
 */
#include "simulation/squads/recruit_config.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void TimeResourcePrice::Visit(Fields& fields) {
  fields("supply", supply);
  fields("time", time);
}

void RecruitConfig::SquadInfo::Visit(Fields& fields) {
  fields("idHashcode", idHashcode);
  fields("tier", tier);
  fields("price", price);
  fields("squadAsset", squadAsset);
  fields("descriptionAsset", descriptionAsset);
}

void RecruitConfig::Visit(Fields& fields) { fields("info", info); }

void RecruiterConfig::SquadsInfo::Visit(Fields& fields) { fields("squads", squads); }

void RecruiterConfig::Visit(Fields& fields) { fields("info", info); }

}  // namespace game::simulation
