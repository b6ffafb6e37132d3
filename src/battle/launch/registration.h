#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::launch {

// All that a battle needs from its launch to its unload, apart from its screens.
void RegisterBattleLaunch(ContainerBuilder& builder);

}  // namespace game::launch
