// Daily rewards, the marathon and the rear's support, for which the player comes back every day.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::daily {

void RegisterDaily(ContainerBuilder& builder);

// The parts of it.
void RegisterNewbieMarathon(ContainerBuilder& builder);
void RegisterDailyReward(ContainerBuilder& builder);
void RegisterRearSupport(ContainerBuilder& builder);
void RegisterDeepLinkReward(ContainerBuilder& builder);

}  // namespace game::daily
