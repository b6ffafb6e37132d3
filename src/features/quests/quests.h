#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::quests {

// The pages of quests and what shows quests elsewhere.
void RegisterQuests(ContainerBuilder& builder);

}  // namespace game::quests
