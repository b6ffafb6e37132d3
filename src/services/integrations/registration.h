#pragma once

namespace game {

class ContainerBuilder;

// The web shop's hub, the support forms, sharing, achievements and session recording.
void RegisterIntegrations(ContainerBuilder& builder);

}  // namespace game
