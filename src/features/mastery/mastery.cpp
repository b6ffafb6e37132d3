/*
 * Registers what the mastery feature is made of: its scene components, the event of a raised
 * level, the upgrader, and the popups and progression screen through their own registration
 * functions.
 */
#include "features/mastery/mastery.h"

#include "features/mastery/mastery_popups.h"
#include "features/mastery/mastery_progression.h"
#include "features/mastery/mastery_tab.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"

namespace game::mastery {

void RegisterMastery(ContainerBuilder& builder) {
  ComponentClasses::Register<UIUnitMastery, UIMasteryPointsCounter, MasteryUpgradeButtonsView, UIUnitInfoBasicParameter,
                             UIUnitInfoMasteryParameter, UIUnitInfoMasteryParameterPool>();
  builder.Register<MasteryLevelChangedEvent>(Lifetime::Singleton).As<IUIControllerEvent>();
  // Built anew on request, unlike the event above, which is one shared object.
  builder.Register<MasteryLevelUpgrader>(Lifetime::Transient);
  RegisterMasteryPopups(builder);
  RegisterMasteryProgression(builder);
}

}  // namespace game::mastery
