#pragma once

namespace game {

class ContainerBuilder;

// Lets the main loading screen show what the scene loader does.
void RegisterSceneLoadingScreen(ContainerBuilder& builder);

}  // namespace game
