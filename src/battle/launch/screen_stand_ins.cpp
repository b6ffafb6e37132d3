#include "battle/contracts/battle_loading_screen.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/chapter_loading_screen.h"
#include "battle/launch/registration.h"
#include "framework/assets/view_loader.h"
#include "platform/scene/component_classes.h"
#include "ui/popups/loading_screen.h"

namespace game::launch {
namespace {

using battle::BattleMode;

class PlainLoadingScreen final
    : public Implements<battle::IBattleLoadingScreen, battle::ISplitMatchmakingPoolNotification> {
 public:
  Task<> Show(bool isAnimated) override { return UIServiceCritical::Show(Window(), isAnimated); }
  Task<> Hide(bool isAnimated) override { return UIServiceCritical::Hide(Window(), isAnimated); }
  void Setup(bool, BattleMode, bool, int) override {}
  void Setup(int) override {}
  void EnableCancelButton(bool) override {}
  void SetOnClickCancel(std::function<Task<>()>) override {}
  Task<> ShowOpponents(std::string, battle::BattleProfiles, int, BattleMode) override { return CompletedTask(); }
  Task<> ShowMapTutorial(float, CancellationToken) override { return CompletedTask(); }
  bool PoolWasSplited() const override { return false; }

 private:
  static Type Window() { return Type::Of<LoadingScreenMainUIWindowCritical>(); }
};

}  // namespace

// Templates know it by its name, so it stands outside the unnamed namespace.
class EmptyChapterLoadingScreen final : public Component, public Implements<battle::IChapterLoadingScreen> {
 public:
  Task<> Show(std::string, int, LoadingScreenData) override { return CompletedTask(); }
  void StartNextLoadingStep(float) override {}
  void SetStepProgress(float) override {}
  void StopFakeLoader() override {}
  Task<> Hide() override { return CompletedTask(); }
};

void RegisterBattleScreenStandIns(ContainerBuilder& builder) {
  builder.Register<PlainLoadingScreen>(Lifetime::Singleton).AsImplementedInterfaces();
  ComponentClasses::Register<EmptyChapterLoadingScreen>();
  RegisterViewLoader<EmptyChapterLoadingScreen, battle::IChapterLoadingScreen>(builder, "EmptyChapterLoadingScreen");
}

}  // namespace game::launch
