#pragma once

#include <string>

#include "platform/assets/assets.h"

namespace game {

struct BuildInfo {
  std::string BuildPresetName;
  std::string BranchName;
  int BuildNumber = 0;
  void Visit(Fields& fields);
};

// Notes of a build's makers, in the asset "DevSettingsAsset".
struct DevSettingsScriptable {
  BuildInfo buildInfo;
  void Visit(Fields& fields) { fields("buildInfo", buildInfo); }
};

class DevSettingsProvider {
 public:
  DevSettingsProvider();  // reads the asset within this call
  const BuildInfo& GetBuildInfo() const { return _asset.Result()->buildInfo; }

 private:
  AssetHandle<DevSettingsScriptable> _asset;
};

}  // namespace game
