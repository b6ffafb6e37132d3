#include "startup/stand_ins.h"

#include "framework/assets/asset_provider.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/logging/log_manager.h"
#include "platform/core/json.h"
#include "platform/device/application.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/label.h"
#include "services/audio/music_player.h"
#include "ui/popups/loading_screen.h"

namespace game {
namespace {

Task<InstructionPtr> ShowEmptyScreen(ResourcesPtr resources, CancellationToken token) {
  const auto screen = co_await Assets::Instantiate("Screens/EmptyScreen");
  resources->Attach([screen] { Destroy(screen); });
  UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true).Forget();
  co_await WaitUntil([] { return false; }, token);
  co_return StateMachineInstruction::Exit;
}

class LoggedMetrics final : public Implements<IAnalyticTechStream> {
 public:
  Task<> Initialize() override { return CompletedTask(); }

 private:
  void SendEvent(MetricEvent metric) override {
    LoggerOf<IAnalyticTechStream>().Information("{0}", ToJson(metric.record.get(), *metric.type));
  }
};

class NoDownloadMetrics final : public Implements<IAssetProviderAnalyticsCallbacks> {
 public:
  void OnRemoteAssetsPreloadStarted(std::int64_t, const std::string&) override {}
  void OnRemoteAssetsPreloadFailed(const std::exception_ptr&, const std::string&) override {}
  void OnRemoteAssetsPreloadFinished(std::int64_t, const std::string&, TimeSpan) override {}
};

class Silence final : public Implements<IAudioBankLoader, IMusicPlayer, IMusicProtoConfigCache> {
 public:
  Task<> LoadBanks(Ref<AudioBankRefContainer>, CancellationToken) override { return CompletedTask(); }
  Task<> Play(std::string, CancellationToken) override { return CompletedTask(); }
  std::string PreloaderBankContainerAddress() override { return "PreloaderAudioBankRefContainer"; }
  std::string PreloaderEventReference() override { return "event:/MUSIC/Preloader"; }
};

}  // namespace

Task<InstructionPtr> RootLobbyState::Execute(ResourcesPtr resources, ChildrenPtr, CancellationToken token) {
  return ShowEmptyScreen(std::move(resources), std::move(token));
}

Task<InstructionPtr> RootBattleState::Execute(ResourcesPtr resources, ChildrenPtr, CancellationToken token) {
  return ShowEmptyScreen(std::move(resources), std::move(token));
}

void EmptyScreen::OnWake() { _version->SetText("Version " + Application::Version()); }

void RegisterStandIns(ContainerBuilder& builder) {
  RegisterController<RootLobbyState>(builder);
  RegisterController<RootBattleState>(builder);
  builder.Register<LoggedMetrics>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<NoDownloadMetrics>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<Silence>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
