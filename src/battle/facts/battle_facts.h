#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::facts {

// Registers IBattleFacts, by which cards and tooltips learn of the battles' data and of the battle that runs.
void RegisterBattleFacts(ContainerBuilder& builder);

}  // namespace game::facts
