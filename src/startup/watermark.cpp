/*
 * Shows a panel of build, player, server and connection labels when the environment asks for it.
 * ShowWatermark creates the panel and hands it the services; Initialize then fills the labels and
 * subscribes to server events, which keep the profile texts and the connection label up to date.
 * The panel holds the services only weakly and stops refreshing its texts once they are gone.
 */
#include "startup/watermark.h"

#include <cstdlib>

#include "meta/server/meta_server.h"
#include "net/auth/authenticator.h"
#include "net/settings/server_settings.h"
#include "platform/assets/assets.h"
#include "platform/core/container.h"
#include "platform/core/format.h"
#include "platform/scene/scenes.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "services/app/build_info.h"
#include "telemetry/analytics/user_properties_handler.h"

namespace game {

void UIWatermark::Initialize(Resolver& services) {
  _services = SharedOf(&services);
  Scenes::Keep(this);
  UpdateInfo();
  // Shows the state as it is now, without waiting for an event.
  ChangeConnectingState(MetaServer::IsAuthenticated());
  MetaServer::Subscribe<ProfileChangedEvent>(this, [this](const auto&) { UpdateInfo(); });
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const auto&) { ChangeConnectingState(true); });
  MetaServer::Subscribe<DisconnectedEvent>(this, [this](const auto&) { ChangeConnectingState(false); });
}

void UIWatermark::UpdateInfo() {
  const auto services = _services.lock();
  if (!services) return;
  const DevSettingsProvider settings;
  const auto& build = settings.GetBuildInfo();
  _device->SetText(UserPropertiesHandler::GetDevice());
  _playerId->SetText(services->Resolve<Authenticator>()->PlayerId());
  _branchName->SetText(Format("({0}) {1}\n{2}", build.BuildNumber, build.BranchName, build.BuildPresetName));
  // Without a config the label keeps the text it had.
  if (const auto config = MetaServer::ConfigThatAvailableAfterInitialize())
    _serverTagVersion->SetText(
        Format("{0}|{1}|{2}", services->Resolve<ServerSettings>()->Server(), config->tag, config->version));
}

void UIWatermark::ChangeConnectingState(bool isConnected) {
  _connectionState->SetText(isConnected ? "Connected" : "Disconnected");
  _connectionState->SetColor(isConnected ? Color{0.2f, 0.8f, 0.2f, 0.5f} : Color{0.8f, 0.2f, 0.2f, 0.5f});
}

void UIWatermark::Visit(Fields& fields) {
  fields("_device", _device);
  fields("_playerId", _playerId);
  fields("_serverTagVersion", _serverTagVersion);
  fields("_connectionState", _connectionState);
  fields("_branchName", _branchName);
}

Task<> ShowWatermark(Resolver& services) {
  // Only its presence counts: GAME_WATERMARK=0 shows the panel too.
  if (!std::getenv("GAME_WATERMARK")) co_return;
  // Holds the services across the wait, since the coroutine has just a reference to them.
  const auto alive = SharedOf(&services);
  (co_await Assets::Instantiate<UIWatermark>("Windows/Watermark"))->Initialize(*alive);
}

}  // namespace game
