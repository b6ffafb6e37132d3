/*
 * Reads the queue's settings from the build settings, leaving topic and interval at their
 * defaults, and decrypts the credentials asset with the key's characters taken as raw bytes.
 */
#include "telemetry/metrics/metrics_queue.h"

#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "framework/storage/build_settings.h"
#include "framework/storage/string_cipher.h"

namespace game {

MetricsQueueSettings MetricsQueueSettings::Load() {
  return {.url = BuildSettings::Get("GAME_METRICS_URL"),
          .scope = BuildSettings::Get("GAME_METRICS_SCOPE"),
          .credentialsKey = BuildSettings::Get("GAME_METRICS_KEY")};
}

Task<std::vector<std::uint8_t>> LoadMetricsCredentials(std::string credentialsKey) {
  const auto assets = GlobalServices::Get<IAssetProvider>();
  const auto asset = co_await assets->LoadAsync<TextAsset>("Assets/Configs/pubsub.bytes");
  // Refers into the asset, which therefore has to stay alive until its bytes are copied for
  // Decrypt.
  const auto& content = asset->Content();
  co_return AesTool::Decrypt({credentialsKey.begin(), credentialsKey.end()}, {content.begin(), content.end()});
}

}  // namespace game
