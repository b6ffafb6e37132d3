// The way from the main menu to a battle: the choice of mode and map, the team's hub, and the loading screen.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::team_hub {

void RegisterTeamHub(ContainerBuilder& builder);

}  // namespace game::team_hub
