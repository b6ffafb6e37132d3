// The scene behind the main menu, and the stage on which screens show one model.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::hangar {

void RegisterHangar(ContainerBuilder& builder);

}  // namespace game::hangar
