#pragma once

namespace game {
class ContainerBuilder;
class Resolver;
}  // namespace game

namespace game::friends {

void RegisterFriends(ContainerBuilder& builder);

// Steps of start-up: when the meta server is there, and when the player is logged in.
void StartFriends(Resolver& services);
void StartRecommendations(Resolver& services);

}  // namespace game::friends
