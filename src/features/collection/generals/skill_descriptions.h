// The values in the descriptions of generals' skills, and what the next level adds to them.
#pragma once

#include "platform/core/object.h"
#include "ui/items/higher_services.h"

namespace game::collection {

class SkillDescriptions final : public Implements<ISkillDescriptions> {
 public:
  std::vector<std::string> GetSkillDescriptionParams(const simulation::SkillData& data, int level) override;
  std::vector<std::string> GetSkillDescriptionParams(const simulation::SkillPassiveData& data, int level) override;
  std::string GetNextLevelBonusArgs(const simulation::SkillData& data, int level) override;
  std::string GetNextLevelBonusArgs(const simulation::SkillPassiveData& data, int generalLevel, int nextLevel) override;
};

// What grows with the general's level, for those skills whose rows show it; 0 for all others. Shares are percents.
double GrowingValue(const simulation::SkillData& data, int level);

}  // namespace game::collection
