#pragma once

#include <string>

namespace game {

class AppVersionTextProvider {
 public:
  // "v1.2.3 (456)". The build number is the text asset "bundleVersion", which a build may lack.
  static const std::string& Version();
};

}  // namespace game
