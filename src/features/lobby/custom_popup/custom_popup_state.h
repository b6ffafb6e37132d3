// Popups of several pages that the backend's configuration defines entirely: news, announcements and the like.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::lobby {

// Their state, their views, and the feature that brings one of them up in each run of the client.
void RegisterCustomPopups(ContainerBuilder& builder);

}  // namespace game::lobby
