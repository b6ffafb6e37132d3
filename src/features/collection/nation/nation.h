#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::collection {

// The screen of a nation, with its buildings, and the button that leads to it.
void RegisterNation(ContainerBuilder& builder);

}  // namespace game::collection
