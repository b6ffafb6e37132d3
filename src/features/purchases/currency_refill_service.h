#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::purchases {

// ICurrencyRefillService, with its windows.
void RegisterCurrencyRefill(ContainerBuilder& builder);

}  // namespace game::purchases
