#include "features/skills/skills.h"

#include "features/skills/available_skills.h"
#include "features/skills/lucky_spin.h"
#include "features/skills/management.h"
#include "features/skills/rarity_upgrade.h"
#include "features/skills/rules_popup.h"
#include "features/skills/skill_events.h"

namespace game::skills {

void RegisterSkills(ContainerBuilder& builder) {
  ComponentClasses::Register<UnitSkillView, UnitSkillsWidget>();
  builder.Register<UnitSkillUpgrader>(Lifetime::Singleton);
  builder.Register<UnitSkillViewModelKeeper>(Lifetime::Transient);
  RegisterSkillTutorial(builder);
  RegisterSkillManagement(builder);
  RegisterSkillRarityUpgrade(builder);
  RegisterAvailableSkills(builder);
  RegisterLuckySpin(builder);
  RegisterSkillRules(builder);
}

}  // namespace game::skills
