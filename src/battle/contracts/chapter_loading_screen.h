// The screen before the battle of a tutorial chapter. The launch loads it through an IViewLoader.
#pragma once

#include <string>
#include <vector>

#include "platform/assets/asset_reference.h"
#include "platform/graphics/sprite.h"
#include "platform/tasks/task.h"

namespace game::battle {

class IChapterLoadingScreen : public virtual Object {
 public:
  struct LoadingScreenObjective {
    Ref<Sprite> Image;
    std::string Objective;  // a localisation term

    void Visit(Fields& fields) {
      fields("Image", Image);
      fields("Objective", Objective);
    }
  };
  struct LoadingScreenData {
    AssetReference<Sprite> LoadingImage;
    std::vector<LoadingScreenObjective> Objectives;

    void Visit(Fields& fields) {
      fields("LoadingImage", LoadingImage);
      fields("Objectives", Objectives);
    }
  };

  // The chapter's name is a localisation term.
  virtual Task<> Show(std::string chapterName, int scenarioIndex, LoadingScreenData loadingScreenData) = 0;
  // The step fills the bar from the previous step's limit to this one. All values run from 0 to 1.
  virtual void StartNextLoadingStep(float totalUpperLimit) = 0;
  virtual void SetStepProgress(float progress) = 0;
  virtual void StopFakeLoader() = 0;  // the bar no longer creeps on by itself
  virtual Task<> Hide() = 0;
};

}  // namespace game::battle
