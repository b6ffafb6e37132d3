// The screens of one unit: its card with training and level-ups, its skins, its mastery and its skills.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::unit_info {

void RegisterUnitInfo(ContainerBuilder& builder);

}  // namespace game::unit_info
