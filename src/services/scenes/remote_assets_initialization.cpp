/*
 * Adds the remote asset catalogue that fits this build's server, version and platform. Initialize
 * builds the address once per attempt and repeats TryLoadCatalog until it succeeds or the
 * process-wide count of attempts is used up. Errors of the load are logged and turned into false,
 * so they end in another attempt and not in a failed start.
 */
#include "services/scenes/remote_assets_initialization.h"

#include "framework/logging/log_manager.h"
#include "platform/assets/assets.h"
#include "platform/tasks/combine.h"

namespace game {
namespace {

const LoggerOf<RemoteAssetsInitialization> s_log;

}  // namespace

Task<> RemoteAssetsInitialization::Initialize() {
  if (_settings.baseAddress.empty()) co_return;
  // The body runs before the count is tested. Starting at 5, five failures bring it to 0 and end
  // the loop; a later call still tries once. Success on the third attempt leaves 3 for the next
  // call.
  do {
    if (co_await TryLoadCatalog(GetCatalogAddress())) co_return;
  } while (--MaxRetryCount > 0);
}

Task<bool> RemoteAssetsInitialization::TryLoadCatalog(std::string address) const {
  s_log.Information("Loading remote assets catalog by path: {0}", address);
  CancellationTokenSource giveUp;
  const auto load = WithTimeout(Assets::AddCatalogue(address, giveUp.Token()), CatalogLoadTimeout);
  // Waits for the end without rethrowing, so that the error can be sorted below.
  co_await load.Ended();
  const auto error = load.Error();
  if (!error) {
    s_log.Information("Remote assets catalog was successfully loaded");
  } else if (IsError<TimeoutException>(error)) {
    s_log.Warning("Timeout occurred while loading remote assets catalog by path: {0}. Timeout: {1} seconds", address,
                  CatalogLoadTimeout.count());
    // The timeout ends only the waiting; the token tells the load itself to stop.
    giveUp.Cancel();
  } else {
    s_log.Error(error, "Cannot load remote assets catalog by path: {0}", address);
  }
  co_return !error;
}

// The base address must bring its own slash. A Production build for Windows gets the folders
// "main", its version and "StandaloneWindows".
std::string RemoteAssetsInitialization::GetCatalogAddress() const {
  return Format("{0}vyx-client-remote-assets/{1}/{2}/{3}/catalog_1.json", _settings.baseAddress,
                GetBranch(_settings.server), Application::Version(), GetPlatformTarget(Application::Platform()));
}

std::string RemoteAssetsInitialization::GetBranch(ServerType server) {
  return server == ServerType::Production || server == ServerType::PreProduction ? "main" : "develop";
}

// The folders carry build target names, which differ from the runtime platform's name in the
// listed cases.
std::string RemoteAssetsInitialization::GetPlatformTarget(RuntimePlatform platform) {
  switch (platform) {
    case RuntimePlatform::MacOS: return "StandaloneOSX";
    case RuntimePlatform::Windows: return "StandaloneWindows";
    case RuntimePlatform::IPhone: return "iOS";
    default: return ToString(platform);
  }
}

}  // namespace game
