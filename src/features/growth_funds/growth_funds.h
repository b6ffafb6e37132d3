/*
 * Declares the one call that registers the growth fund feature.
 */
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::growth_funds {

void RegisterGrowthFunds(ContainerBuilder& builder);

}  // namespace game::growth_funds
