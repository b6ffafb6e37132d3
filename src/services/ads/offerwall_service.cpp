/*
 * Connects the player to the offerwall, then requests and shows its content for the shop placement
 * of the current server. Initialize has to succeed first; until it does, the other two calls only
 * write to the log. Each show requests content again, which prepares the next one.
 */
#include "services/ads/offerwall_service.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "net/settings/server_settings.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "services/ads/ad_ports.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game {
namespace {

using namespace std::chrono_literals;

const LoggerOf<OfferwallService> s_log;

std::string GetPlacementName(ServerType server) {
  switch (server) {
    case ServerType::Development: return "ShopDevPlacement";
    case ServerType::PreProduction: return "ShopPreProdPlacement";
    case ServerType::Production: return "ShopProdPlacement";
    default: throw ArgumentOutOfRangeException("server");  // the others have no placement
  }
}

}  // namespace

Task<> OfferwallService::Initialize(CancellationToken token) {
  if (IsReady()) co_return s_log.Error("Offer wall have already initialized");
  // Here an active flag turns the feature on, unlike the flags for video ads.
  if (!_featureFlags->IsActive("feature_offerwall_placement"))
    co_return s_log.Information("Offer wall feature flag disabled");
  s_log.Information("Start offer wall initialization. SDK Version : {0}", _offerwall->Version());
  _notices = _offerwall->Notices.Subscribe([](const std::string& text) { s_log.Information("Offer wall: {0}", text); });

  const std::string userId = MetaServer::Profile()->Id();
  _offerwall->Connect(userId);
  // Cancellation ends the wait as well, so the two checks below tell a cancelled start from a
  // timeout.
  co_await WaitUntil([&] { return _offerwall->IsConnected() || token.IsCancelled(); }, 30s);
  if (token.IsCancelled()) co_return;
  if (!_offerwall->IsConnected()) co_return s_log.Information("Offer wall connection timeout");
  _offerwall->SetUser(userId, _consent->HasAgreed());
  // Comes last because a filled placement is what IsReady looks at. For a server without a
  // placement this throws, and the service stays not ready.
  _placement = GetPlacementName(_settings->Server());
  s_log.Information("Offer wall is ready. Placement {0}", _placement);
}

void OfferwallService::RequestOfferwall() {
  if (!IsReady()) return s_log.Information("Offer wall isn't initialized");
  s_log.Information("Offer wall request content");
  // Sent again with each request, so that a consent changed since the start takes effect.
  _offerwall->SetUser(MetaServer::Profile()->Id(), _consent->HasAgreed());
  _offerwall->RequestContent(_placement);
}

Task<> OfferwallService::ShowOfferwall(CancellationToken token) {
  if (!IsReady()) co_return s_log.Information("Offer wall isn't initialized");
  if (!_offerwall->IsContentReady(_placement)) co_return s_log.Information("Offer wall placement isn't ready yet");
  s_log.Information("Show offer wall");
  _offerwall->ShowContent(_placement);
  co_await Delay(100ms);
  if (token.IsCancelled()) co_return;
  _offerwall->RequestContent(_placement);
  // The exchange lets only the first successful show through to the analytics.
  if (!std::exchange(_isAnalyticsSent, true)) ZellAnalytics::ShowWindow("tapJoy", "", "uiWindow");
}

}  // namespace game
