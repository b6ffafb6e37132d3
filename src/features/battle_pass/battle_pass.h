#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::battle_pass {

// The season's pass: its window, its purchase, and its button in the main menu.
void RegisterBattlePass(ContainerBuilder& builder);

// RegisterBattlePass calls these.
void RegisterBattlePassWindow(ContainerBuilder& builder);
void RegisterBattlePassPurchase(ContainerBuilder& builder);

}  // namespace game::battle_pass
