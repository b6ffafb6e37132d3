// The lobby: its root, the main menu, and the popups that come up there by themselves.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::lobby {

void RegisterLobby(ContainerBuilder& builder);

}  // namespace game::lobby
