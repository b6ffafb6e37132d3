// Units gain mastery level by level, which improves what their card levels don't: range, armour, rate of fire.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::mastery {

void RegisterMastery(ContainerBuilder& builder);

}  // namespace game::mastery
