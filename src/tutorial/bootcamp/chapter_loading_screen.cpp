/*
 * Shows a chapter's picture, number, name and objectives while its battle loads, and turns the
 * launch's reports into one progress bar. The bar is kept as a step between two limits, both
 * shares of the whole: a new step begins at the upper limit of the one before, and progress within
 * it is spread evenly between the two. Until StopFakeLoader is called, OnFrame sets the bar anew
 * from the time that the step has lasted.
 */
#include "tutorial/bootcamp/chapter_loading_screen.h"

#include <cmath>

#include "platform/core/format.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "tutorial/ui/tutorial_ui_steps.h"

namespace game::tutorial {

void ChapterLoadingScreenObjective::SetObjective(
    const battle::IChapterLoadingScreen::LoadingScreenObjective& objective) {
  _icon->SetSprite(objective.Image);
  _text->SetText(GetValueSafe(objective.Objective));
}

void ChapterLoadingScreenObjective::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_text", _text);
}

// The screen comes back from its pool as it was left.
void ChapterLoadingScreen::OnEnable() {
  _stepLowerLimit = _stepUpperLimit = 0;
  _stepStart = GameTime::Now();
  _creeps = true;
  SetProgress(0);
}

Task<> ChapterLoadingScreen::Show(std::string chapterName, int scenarioIndex, LoadingScreenData loadingScreenData) {
  GetGameObject()->SetActive(true);
  // The canvas stays off until the picture has loaded and the rows are rebuilt. Otherwise the
  // content of the previous chapter would be seen during the wait.
  _canvas->SetEnabled(false);
  Scenes::Keep(this);
  _picture = loadingScreenData.LoadingImage ? loadingScreenData.LoadingImage : _defaultBackground;
  const auto picture = _picture.Load();
  _background->SetSprite(co_await picture);
  _chapterId->SetText(TranslateWith("Tutorial/CHAPTER_NUMBER", scenarioIndex + 1));
  _chapterName->SetText(GetValueSafe(chapterName));
  for (const auto& old : _objectivesContainer->Children()) Destroy(old->GetGameObject());
  for (const auto& objective : loadingScreenData.Objectives) {
    const auto row = Instantiate(_objective, _objectivesContainer);
    row->GetGameObject()->SetActive(true);
    row->SetObjective(objective);
  }
  _canvas->SetEnabled(true);
}

void ChapterLoadingScreen::StartNextLoadingStep(float totalUpperLimit) {
  // The old upper limit becomes the lower one, even if the bar had not got there. After a step
  // that ends at 0.3, a call with 0.8 gives the limits 0.3 and 0.8, and the bar jumps to 30%.
  _stepLowerLimit = std::exchange(_stepUpperLimit, totalUpperLimit);
  _stepStart = GameTime::Now();
  SetProgress(_stepLowerLimit);
}

void ChapterLoadingScreen::SetStepProgress(float progress) {
  // With the limits 0.3 and 0.8, a progress of 0.5 gives 0.3 + 0.5 * 0.5 = 0.55 of the whole bar.
  SetProgress(_stepLowerLimit + (_stepUpperLimit - _stepLowerLimit) * progress);
}

void ChapterLoadingScreen::OnFrame() {
  const auto passed = static_cast<float>(GameTime::Now() - _stepStart);
  // Rises fast at first, then ever more slowly towards 1, so the bar does not overrun the step.
  // With a coefficient of 0.5 it is at 1 - 1/2 = 0.5 when 2 units of time have passed, and at 0.75
  // after 6.
  if (_creeps) SetStepProgress(1 - 1 / (passed * _fakeLoaderSpeedCoef + 1));
}

void ChapterLoadingScreen::SetProgress(float total) const {
  _loadingProgress->SetFillAmount(total);
  _loadingProgressText->SetText(Format("{0}%", static_cast<int>(std::nearbyint(total * 100))));
}

Task<> ChapterLoadingScreen::Hide() {
  GetGameObject()->SetActive(false);
  return CompletedTask();
}

void ChapterLoadingScreen::Visit(Fields& fields) {
  fields("_canvas", _canvas, ".");
  fields("_defaultBackground", _defaultBackground);
  fields("_background", _background);
  fields("_chapterId", _chapterId);
  fields("_chapterName", _chapterName);
  fields("_objectivesContainer", _objectivesContainer);
  fields("_objective", _objective);
  fields("_loadingProgress", _loadingProgress);
  fields("_loadingProgressText", _loadingProgressText);
  fields("_fakeLoaderSpeedCoef", _fakeLoaderSpeedCoef);
}

}  // namespace game::tutorial
