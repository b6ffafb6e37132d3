/*
 * Shows the scene loader's progress, downloads and download failures on the main loading screen.
 * One singleton passes each call on to that window's widget, with `from` and `to` naming the part
 * of the bar to use.
 */
#include "startup/scene_loading_screen.h"

#include "services/scenes/scene_loader.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/something_went_wrong.h"

namespace game {
namespace {

Ref<UILoadingScreenMainWidget> Widget() { return UIServiceCritical::Get<LoadingScreenMainUIWindowCritical>()->Logic(); }

class SceneLoadingScreen final : public Implements<ISceneLoadingScreen> {
 public:
  void SetLoading(std::function<float()> progress, float from, float to) override {
    Widget()->SetLoading(std::move(progress), from, to);
  }
  std::shared_ptr<IDownloadProgress> ShowDownload(float from, float to) override {
    // The same object goes to both sides: the widget reads the bar's progress from it, and the
    // caller gets it back to report the download.
    const auto sizes = New<RemoteAssetsLoadingScreenProgress>();
    Widget()->SetLoading(sizes, from, to);
    Widget()->SetEnableAssetLoadingUI(true);
    return sizes;
  }
  void HideDownload() override { Widget()->SetEnableAssetLoadingUI(false); }
  Task<> ShowDownloadFailure() override {
    const SomethingWentWrongPayload payload(SomethingWentWrongSeverity::RemoteAssetsLoadingFail);
    return RunSomethingWentWrong(payload.AboveLoadingScreen());
  }
};

}  // namespace

void RegisterSceneLoadingScreen(ContainerBuilder& builder) {
  builder.Register<SceneLoadingScreen>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
