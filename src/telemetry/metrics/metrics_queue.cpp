#include "telemetry/metrics/metrics_queue.h"

#include <cstdlib>

#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "framework/storage/string_cipher.h"

namespace game {

MetricsQueueSettings MetricsQueueSettings::FromEnvironment() {
  MetricsQueueSettings settings;
  if (const char* const key = std::getenv("GAME_METRICS_KEY")) settings.credentialsKey = key;
  if (const char* const url = std::getenv("GAME_METRICS_URL")) settings.url = url;
  if (const char* const scope = std::getenv("GAME_METRICS_SCOPE")) settings.scope = scope;
  return settings;
}

Task<std::vector<std::uint8_t>> LoadMetricsCredentials(std::string credentialsKey) {
  const auto assets = GlobalServices::Get<IAssetProvider>();
  const auto asset = co_await assets->LoadAsync<TextAsset>("Assets/Configs/pubsub.bytes");
  const auto& content = asset->Content();
  co_return AesTool::Decrypt({credentialsKey.begin(), credentialsKey.end()}, {content.begin(), content.end()});
}

}  // namespace game
