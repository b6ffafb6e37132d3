/*
 * Names the build fields as the asset spells them, and waits for that asset so that GetBuildInfo
 * can read it at once.
 */
#include "services/app/build_info.h"

namespace game {

void BuildInfo::Visit(Fields& fields) {
  fields("_buildPresetName", BuildPresetName);
  fields("_branchName", BranchName);
  fields("_buildNumber", BuildNumber);
}

DevSettingsProvider::DevSettingsProvider() : _asset(Assets::Load<DevSettingsScriptable>("DevSettingsAsset")) {
  _asset.Wait();
}

}  // namespace game
