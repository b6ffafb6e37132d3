#pragma once

namespace game {

class ContainerBuilder;

// Has MetaServer start offers, in-game events, custom popups and polls on their triggers.
void RegisterTriggeredRules(ContainerBuilder& builder);

}  // namespace game
