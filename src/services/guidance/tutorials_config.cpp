#include "services/guidance/tutorials_config.h"

#include <algorithm>

#include "platform/assets/assets.h"

namespace game {

int TutorialsConfig::GetScenarioIndex(Ref<TutorialScenario> scenario) const {
  const auto found = std::ranges::find(Chapters, scenario);
  return found == Chapters.end() ? -1 : static_cast<int>(found - Chapters.begin());
}

Task<Ref<TutorialsConfig>> TutorialConfigProvider::GetConfig() {
  const auto config = _config.Load();
  co_return co_await config;
}

void TutorialScenario::Visit(Fields& fields) {
  fields("RewardId", RewardId);
  fields("ChapterName", ChapterName);
  fields("Description", Description);
  fields("Image", Image);
  fields("BattleId", BattleId);
  fields("OldTutorialStartData", OldTutorialStartData);
  fields("_unlockedHintTemplatesForMobile", UnlockedHintTemplatesForMobile);
  fields("_unlockedHintTemplatesForPC", UnlockedHintTemplatesForPC);
  fields("Settings", Settings);
}

void MetaTutorialData::Visit(Fields& fields) {
  fields("_id", Id);
  fields("_tutorialGraphAsset", TutorialGraphAsset);
}

void AllMetaTutorialsData::Visit(Fields& fields) { fields("_data", Data); }

void TutorialsConfig::Visit(Fields& fields) {
  fields("_chapters", Chapters);
  fields("_softTutorials", SoftTutorials);
  fields("_missions", Missions);
  fields("_metaTutorial", MetaTutorial);
  fields("_tutorialIdToDetectOldUsers", TutorialIdToDetectOldUsers);
  fields("_chapterToStopOpenBootcamp", ChapterToStopOpenBootcamp);
}

}  // namespace game
