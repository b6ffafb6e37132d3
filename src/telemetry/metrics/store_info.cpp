/*
 * Maps the platform that the program runs on to the names of its store and of itself.
 */
#include "telemetry/metrics/store_info.h"

#include "platform/core/format.h"
#include "platform/device/application.h"

namespace game {

std::string StoreInfo::GetCurrentStore() {
  switch (Application::Platform()) {
    case RuntimePlatform::Android: return "GooglePlay";
    case RuntimePlatform::IPhone: return "AppStore";
    case RuntimePlatform::Windows:
    case RuntimePlatform::MacOS: return "Steam";
    case RuntimePlatform::Linux: return {};  // has none
  }
  // Any value outside the listed platforms counts as having no store, just as Linux does.
  return {};
}

std::string DesktopStoreData::OpenLink() { return Format("store://app/{0}", AppId); }

std::string AnalyticsUtils::GetPlatformName() {
  switch (Application::Platform()) {
    case RuntimePlatform::Linux: return "linux";
    case RuntimePlatform::Windows: return "win";
    case RuntimePlatform::MacOS: return "macos";
    case RuntimePlatform::Android: return "android";
    case RuntimePlatform::IPhone: return "ios";
  }
  // An unknown platform is an error here, whereas GetCurrentStore answers it with an empty name.
  throw ArgumentOutOfRangeException("platform");
}

}  // namespace game
