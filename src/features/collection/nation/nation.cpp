/*
 * Registers the component class of the button that leads to a nation's screen.
 */
#include "features/collection/nation/nation.h"

#include "features/collection/nation/nation_info_button.h"
#include "platform/scene/component_classes.h"

namespace game::collection {

void RegisterNation(ContainerBuilder&) { ComponentClasses::Register<NationInfoButtonView>(); }

}  // namespace game::collection
