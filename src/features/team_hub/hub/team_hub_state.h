// The state of the hub, and the decorator that takes the player there when a team forms.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::team_hub {

void RegisterTeamHubState(ContainerBuilder& builder);

}  // namespace game::team_hub
