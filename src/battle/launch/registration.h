#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::launch {

// All that a battle needs from its launch to its unload, apart from its screens.
void RegisterBattleLaunch(ContainerBuilder& builder);

// What stands in for those screens until they are registered, later, in its place: they show nothing.
void RegisterBattleScreenStandIns(ContainerBuilder& builder);

}  // namespace game::launch
