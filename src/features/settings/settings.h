#pragma once

namespace game {
class ContainerBuilder;
class Resolver;
}  // namespace game

namespace game::settings {

void RegisterSettings(ContainerBuilder& builder);
void LoadKeys(Resolver& services);  // a step of start-up

}  // namespace game::settings
