/*
 * Declares the screen that covers the loading of a chapter's battle, and the row that shows one
 * objective on it. Show comes first, since enabling the object resets the limits; then each
 * StartNextLoadingStep names the share of the whole bar at which its step ends.
 */
#pragma once

#include "battle/contracts/chapter_loading_screen.h"
#include "platform/assets/asset_reference.h"
#include "platform/scene/component.h"
#include "platform/ui/canvas.h"

namespace game {
class Image;
class Label;
}  // namespace game

namespace game::tutorial {

class ChapterLoadingScreenObjective final : public Component {
 public:
  void SetObjective(const battle::IChapterLoadingScreen::LoadingScreenObjective& objective);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  Ref<Label> _text;
};

// Is seen while a chapter's battle loads. Between the launch's reports the bar creeps towards the end of the step.
class ChapterLoadingScreen final : public Component, public Implements<battle::IChapterLoadingScreen> {
 public:
  Task<> Show(std::string chapterName, int scenarioIndex, LoadingScreenData loadingScreenData) override;
  void StartNextLoadingStep(float totalUpperLimit) override;
  // Takes a share of the current step, not of the whole bar. While _creeps is set the next OnFrame
  // replaces the value, so reported progress stays on the bar only after StopFakeLoader.
  void SetStepProgress(float progress) override;
  void StopFakeLoader() override { _creeps = false; }
  Task<> Hide() override;

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;

 private:
  void SetProgress(float total) const;

  Ref<Canvas> _canvas;
  AssetReference<Sprite> _defaultBackground;
  Ref<Image> _background;
  Ref<Label> _chapterId;
  Ref<Label> _chapterName;
  Ref<Transform> _objectivesContainer;
  Ref<ChapterLoadingScreenObjective> _objective;  // a template
  Ref<Image> _loadingProgress;
  Ref<Label> _loadingProgressText;
  // The bar is halfway through a step after 1 / coefficient units of time: 2 for 0.5. A larger
  // value makes it creep faster.
  float _fakeLoaderSpeedCoef = 0.5f;

  AssetReference<Sprite> _picture;
  float _stepLowerLimit = 0;
  float _stepUpperLimit = 0;
  double _stepStart = 0;
  bool _creeps = true;
};

}  // namespace game::tutorial
