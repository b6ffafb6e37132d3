#pragma once

namespace game {

class ContainerBuilder;

// The tooltip system with all its families, and the classes that their templates name.
void RegisterTooltips(ContainerBuilder& builder);

}  // namespace game
