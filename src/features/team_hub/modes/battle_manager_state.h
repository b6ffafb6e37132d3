// The state in which the player chooses a battle mode or a chapter of the bootcamp.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::team_hub {

void RegisterBattleManager(ContainerBuilder& builder);

}  // namespace game::team_hub
