// The technical metric that tells how long a change of scenes has taken.
#pragma once

#include <string>
#include <vector>

#include "platform/core/fields.h"

namespace game::session {

// Visit hands the fields over under fixed keys, which don't match the member names in case, so
// renaming a member leaves the key as it is. The scene names are taken as they come, even when
// empty.
struct ClientSceneLoadingTimeMetricEvent {
  ClientSceneLoadingTimeMetricEvent(float timeInSec, std::string mainTargetScene, std::string previousScene,
                                    const std::vector<std::string>& secondaryTargetScenes = {})
      : TimeInSec(timeInSec), MainTargetScene(std::move(mainTargetScene)), PreviousScene(std::move(previousScene)) {
    // The separator is chosen before the name is appended, so the first name gets none: "A", ""
    // and "B" give "A;B".
    for (const auto& scene : secondaryTargetScenes)
      if (!scene.empty()) SecondaryTargetScene += (SecondaryTargetScene.empty() ? "" : ";") + scene;
  }

  std::string Name = "clientSceneLoadingTime";
  float TimeInSec;
  std::string MainTargetScene;
  std::string PreviousScene;
  std::string SecondaryTargetScene;

  void Visit(Fields& fields) {
    fields("name", Name);
    fields("timeInSec", TimeInSec);
    fields("mainTargetScene", MainTargetScene);
    fields("previousScene", PreviousScene);
    fields("secondaryTargetScene", SecondaryTargetScene);
  }
};

}  // namespace game::session
