/*
 * Loads the tutorial configuration on request, finds a scenario's place among its chapters, and
 * hands each record's fields to a visitor under fixed keys. GetConfig also leaves the number of
 * chapters in a file-wide variable, so that the static ChapterCount can answer without a provider
 * and without waiting.
 */
#include "services/guidance/tutorials_config.h"

#include <algorithm>

#include "platform/assets/assets.h"

namespace game {
namespace {

int s_chapterCount = 0;

}  // namespace

int TutorialsConfig::GetScenarioIndex(Ref<TutorialScenario> scenario) const {
  const auto found = std::ranges::find(Chapters, scenario);
  return found == Chapters.end() ? -1 : static_cast<int>(found - Chapters.begin());
}

Task<Ref<TutorialsConfig>> TutorialConfigProvider::GetConfig() {
  const auto load = _config.Load();
  const auto config = co_await load;
  // Written only once the load has finished, so a load that throws leaves the earlier count in
  // place.
  s_chapterCount = static_cast<int>(config->Chapters.size());
  co_return config;
}

int TutorialConfigProvider::ChapterCount() { return s_chapterCount; }

void TutorialScenario::Visit(Fields& fields) {
  fields("RewardId", RewardId);
  fields("ChapterName", ChapterName);
  fields("Description", Description);
  fields("Image", Image);
  fields("BattleId", BattleId);
  fields("OldTutorialStartData", OldTutorialStartData);
  // The key differs from the member's name here, so renaming a member need not touch its key.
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
