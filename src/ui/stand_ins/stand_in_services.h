#pragma once

namespace game {

class ContainerBuilder;
class ServerSettings;

// With the stand-in backend, puts sheets and the stand-in ad behind the ports of the outside services: the share sheet
// and the store everywhere, and on a phone also ads, their consent form, the offer wall, the permission for
// notifications and the sign-ins of social networks.
void RegisterStandInServices(ContainerBuilder& builder, const ServerSettings& backend);

}  // namespace game
