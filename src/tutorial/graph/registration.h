#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::tutorial {

// Chapters, soft tutorials, missions and the lobby's tutorials, with the overlay that they share.
void RegisterTutorial(ContainerBuilder& builder);

}  // namespace game::tutorial
