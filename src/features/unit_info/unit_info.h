// The screens of one unit: its card with training and level-ups, its skins, its mastery and its skills.
//
// A tap on training goes from the UIUnitInfoWidget through the state to the UnitCardUpgrader. The card shows its effect
// at once; the backend hears of it when no more taps come, or before the player goes on elsewhere.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::unit_info {

void RegisterUnitInfo(ContainerBuilder& builder);

}  // namespace game::unit_info
