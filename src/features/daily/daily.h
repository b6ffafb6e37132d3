// What the player comes back for every day.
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
