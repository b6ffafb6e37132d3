// The battle menu, which the desktop's menu key opens: a panel with the few settings that matter there, the way to the
// keys, and the way out.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::settings {

void RegisterBattleMenu(ContainerBuilder& builder);

}  // namespace game::settings
