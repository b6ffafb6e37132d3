/*
 * Supplies a chapter loading screen that shows nothing and registers it as a view for the screen's
 * interface, so that callers can go through their usual loading calls.
 */
#include "battle/contracts/chapter_loading_screen.h"
#include "battle/launch/registration.h"
#include "framework/assets/view_loader.h"
#include "platform/scene/component_classes.h"

namespace game::launch {

// Templates know it by its name, so it stands outside the unnamed namespace.
class EmptyChapterLoadingScreen final : public Component, public Implements<battle::IChapterLoadingScreen> {
 public:
  // The task is already complete on return, so a caller that awaits it goes on without a pause.
  Task<> Show(std::string, int, LoadingScreenData) override { return CompletedTask(); }
  void StartNextLoadingStep(float) override {}
  void SetStepProgress(float) override {}
  void StopFakeLoader() override {}
  Task<> Hide() override { return CompletedTask(); }
};

void RegisterBattleScreenStandIns(ContainerBuilder& builder) {
  ComponentClasses::Register<EmptyChapterLoadingScreen>();
  RegisterViewLoader<EmptyChapterLoadingScreen, battle::IChapterLoadingScreen>(builder, "EmptyChapterLoadingScreen");
}

}  // namespace game::launch
