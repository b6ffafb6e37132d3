// The popups that the main menu brings up by itself. Each function registers one with its feature.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::lobby {

void RegisterRateUs(ContainerBuilder& builder);
void RegisterMailRewards(ContainerBuilder& builder);
void RegisterPolls(ContainerBuilder& builder);
void RegisterSocialNetworks(ContainerBuilder& builder);

}  // namespace game::lobby
