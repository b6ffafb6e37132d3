#include "startup/scene_loading_screen.h"

#include "framework/state_machine/legacy_controller_runner.h"
#include "services/scenes/scene_loader.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/something_went_wrong.h"

namespace game {
namespace {

Ref<LoadingScreenMainUIWindowCritical> LoadingScreen() {
  return UIServiceCritical::Get<LoadingScreenMainUIWindowCritical>();
}
Ref<UILoadingScreenMainWidget> Widget() { return LoadingScreen()->Logic(); }

class SceneLoadingScreen final : public Implements<ISceneLoadingScreen> {
 public:
  explicit SceneLoadingScreen(std::shared_ptr<ILegacyControllerRunner> runner) : _runner(std::move(runner)) {}

  void SetLoading(std::function<float()> progress, float from, float to) override {
    Widget()->SetLoading(std::move(progress), from, to);
  }
  std::shared_ptr<IDownloadProgress> ShowDownload(float from, float to) override {
    const auto sizes = New<RemoteAssetsLoadingScreenProgres>();
    Widget()->SetLoading(sizes, from, to);
    Widget()->SetEnableAssetLoadingUI(true);
    return sizes;
  }
  void HideDownload() override { Widget()->SetEnableAssetLoadingUI(false); }
  Task<> ShowDownloadFailure() override {
    SomethingWentWrongPayload payload(SomethingWentWrongSeverity::RemoteAssetsLoadingFail);
    payload.SortingOrderOverride = LoadingScreen()->SortingOrder() + 1;  // under it nobody could answer
    return RunSomethingWentWrong(_runner, std::move(payload));
  }

 private:
  const std::shared_ptr<ILegacyControllerRunner> _runner;
};

}  // namespace

void RegisterSceneLoadingScreen(ContainerBuilder& builder) {
  builder.Register<SceneLoadingScreen>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
