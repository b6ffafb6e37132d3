#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::collection {

// The screen of one general, with his skills and his next level.
void RegisterGenerals(ContainerBuilder& builder);

}  // namespace game::collection
