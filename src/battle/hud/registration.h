#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::hud {

// The HUD's window, its components and its events.
void RegisterBattleHud(ContainerBuilder& builder);

}  // namespace game::hud
