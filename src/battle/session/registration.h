#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::session {

// The battle's states, its global services and the components of its scenes.
void RegisterBattleSession(ContainerBuilder& builder);

}  // namespace game::session
