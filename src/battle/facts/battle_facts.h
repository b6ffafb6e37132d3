#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::facts {

// Registers IBattleFacts, by which cards and tooltips learn of the battles' data and of the battle that runs, and the
// price tag that follows the player's resources.
void RegisterBattleFacts(ContainerBuilder& builder);

}  // namespace game::facts
