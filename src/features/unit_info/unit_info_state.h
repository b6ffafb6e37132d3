#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::unit_info {

// The state behind a unit's screen: it sends the player's steps to the backend and leads to the other screens.
void RegisterUnitInfoState(ContainerBuilder& builder);

// Shows skins one after another on the models of their units.
void RegisterCustomizationPreview(ContainerBuilder& builder);

}  // namespace game::unit_info
