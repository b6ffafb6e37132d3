// What analytics and the backend call the platform and its store.
#pragma once

#include <string>

namespace game {

class StoreInfo {
 public:
  static std::string GetCurrentStore();
};

class AnalyticsUtils {
 public:
  static std::string GetPlatformName();  // "linux"
};

}  // namespace game
