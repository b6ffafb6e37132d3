#pragma once

namespace game {

class ContainerBuilder;

// The events that screens share, for the interface's event bus, and what templates need to know.
void RegisterScreenParts(ContainerBuilder& builder);

}  // namespace game
