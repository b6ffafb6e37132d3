/*
 * Climbs from level 0 while the next level is configured and the experience covers its total cost,
 * then measures what is left from the start of the level reached. A gap in the configured levels
 * ends the climb.
 */
#include "meta/rules/nation_progress.h"

#include <algorithm>

#include "protomodel/config/config.h"
#include "protomodel/progress/progress.proto.h"

namespace game {

NationProgress NationProgress::Of(std::int64_t experience, const Config& config) {
  NationProgress progress;
  while (config.progressLevels.Find(progress.level + 1) &&
         experience >= config.GetLevelExperienceCost(progress.level + 1))
    ++progress.level;
  const auto from = std::max<std::int64_t>(config.GetLevelExperienceCost(progress.level), 0);
  progress.current = experience - from;
  if (config.progressLevels.Find(progress.level + 1))
    progress.target = config.GetLevelExperienceCost(progress.level + 1) - from;
  return progress;
}

}  // namespace game
