// Names of the platform and its store, for analytics and the backend.
#pragma once

#include <cstdint>
#include <string>

namespace game {

class StoreInfo {
 public:
  static std::string GetCurrentStore();
};

// The game's page in the desktop's store.
struct DesktopStoreData {
  static constexpr std::uint32_t AppId = 0;  // until a store has given it one
  static std::string OpenLink();             // for the store's own client
};

class AnalyticsUtils {
 public:
  static std::string GetPlatformName();  // "linux"
};

}  // namespace game
