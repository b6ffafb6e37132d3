/*
 * Runs a queue of scene operations one after another. Callers chain LoadScene, UnloadScene,
 * SetActiveScene and SetAction, which only store steps, and then await Execute, which works
 * through them in that order. While it runs, the loader is busy: new steps are refused, and the
 * queue is cleared at the end. Steps report funnel stages if a stage service exists and can drive
 * the loading screen's bar. A load with a progress bar first makes sure that the required remote
 * assets are on the device.
 */
#include "services/scenes/scene_loader.h"

#include <algorithm>
#include <utility>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "platform/assets/assets.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "services/scenes/remote_assets_shadow_loader.h"

namespace game {
namespace {

const LoggerOf<SceneLoader> s_log;

// The rest of the bar is left to the scene that is loaded afterwards.
constexpr float kDownloadShare = 0.8f;

}  // namespace

SceneLoader& SceneLoader::Instance() {
  static const auto instance = New<SceneLoader>();
  return *instance;
}

SceneLoader& SceneLoader::LoadScene(std::string sceneName) {
  return Add("LoadScene", {ActionType::Load, std::move(sceneName)});
}
SceneLoader& SceneLoader::LoadScene(std::string sceneName, float from, float to) {
  return Add("LoadScene", {ActionType::Load, std::move(sceneName), {}, true, from, to});
}
SceneLoader& SceneLoader::UnloadScene(std::string sceneName) {
  return Add("UnloadScene", {ActionType::Unload, std::move(sceneName)});
}
SceneLoader& SceneLoader::UnloadScene(std::string sceneName, float from, float to) {
  return Add("UnloadScene", {ActionType::Unload, std::move(sceneName), {}, true, from, to});
}
SceneLoader& SceneLoader::SetActiveScene(std::string sceneName) {
  return Add("SetActiveScene", {ActionType::SetActive, std::move(sceneName)});
}
SceneLoader& SceneLoader::SetAction(std::function<void()> action) {
  return Add("SetAction", {ActionType::Action, {}, std::move(action)});
}

// A step that arrives while the loader is busy is dropped with a warning, not kept for later. This
// also keeps _steps unchanged while Execute iterates over it. An action must therefore not queue
// steps on the loader that is running it.
SceneLoader& SceneLoader::Add(const char* operation, Step step) {
  if (_isBusy) {
    std::string left;
    for (const auto& one : _steps)
      left += Format("{0}scene:{1} action{2}", left.empty() ? "" : ", ", one.sceneName, one.actionType);
    s_log.Warning("Busy for {0} by {1}. Steps remains {2} {3}", operation, _sourceOfBusy, _steps.size(), left);
  } else {
    _steps.push_back(std::move(step));
  }
  return *this;
}

Task<> SceneLoader::Execute() {
  if (_isBusy) {
    s_log.Error("[SceneLoader] is busy during execute. Source={0}", _sourceOfBusy);
    co_return;
  }
  _isBusy = true;
  // Resets the loader on every way out, including an exception from a step. The steps after a
  // failed one are dropped with the rest, so the next chain starts empty.
  Subscription busy([this] {
    _steps.clear();
    _isBusy = false;
    _sourceOfBusy.clear();
  });
  // The stage service is optional; Report does nothing without it.
  GlobalServices::TryGet(_stages);
  s_log.Information("Start execute");
  for (const auto& step : _steps) co_await Run(step);
  // Ends the busy state before the last log line instead of at the end of the scope.
  busy.End();
  s_log.Information("Finish execute");
}

// Takes the step by value, so each coroutine owns its names and its action while it is suspended.
Task<> SceneLoader::Run(Step step) {
  switch (step.actionType) {
    case ActionType::Load: co_await Load(std::move(step)); break;
    case ActionType::Unload: co_await Unload(std::move(step)); break;
    case ActionType::SetActive: SetActive(step.sceneName); break;
    case ActionType::HideProgress: break;
    case ActionType::Action: step.action(); break;
  }
}

Task<> SceneLoader::Load(Step step) {
  const auto& name = step.sceneName;
  _sourceOfBusy = "Load " + name;
  s_log.Information("Execute: start loading scene: {0}", name);
  // The catalogue decides where a scene comes from. "Hangar" becomes "Hangar_Scene" if that
  // address is known, and otherwise "Scenes/Hangar".
  auto address = name + "_Scene";
  const bool isRemote = !Assets::Find(address).empty();
  if (!isRemote) address = "Scenes/" + name;

  const auto isLoaded = [&name](const Ref<GameObject>& scene) { return scene && scene->Name() == name; };
  // A scene that is already there ends the step quietly, without any stage reported. Remote scenes
  // are looked up in _remoteScenes, the others among the loaded scenes. Entries whose scene has
  // gone are null and don't count, so such a scene can be loaded again.
  if (isRemote ? std::ranges::any_of(_remoteScenes, isLoaded) : !!Scenes::Find(name)) co_return;
  if (step.enableProgressBar) {
    Report(LoadingFunnelStage::SceneDownloadingAssetStarted);
    co_await TryShowRemoteAssetsDownloadingProgress();
    Report(LoadingFunnelStage::SceneDownloadingAssetFinished);
  }

  Report(LoadingFunnelStage::SceneValidation);
  s_log.Information("Start loading scene {0} from {1}", name, address);
  // An unknown address is logged and the step ends normally, so the queue goes on with the next
  // one.
  if (Assets::Find(address).empty()) {
    Report(LoadingFunnelStage::SceneInvalid);
    co_return LogError(ActionType::Load, "Operation is null!", name);
  }
  const auto operation = Assets::LoadScene(address, name);
  // The screen gets a function that reads the progress, so it has to be set before the operation
  // is awaited.
  SetProgressBar([operation] { return operation.Progress(); }, step);
  Report(LoadingFunnelStage::SceneLoadingStarted);
  const auto scene = co_await operation;
  // Unload looks here first, so a remote scene has to be remembered once it is loaded.
  if (isRemote) _remoteScenes.push_back(scene);
  Report(LoadingFunnelStage::SceneLoadingFinished);
  s_log.Information("Finish loading scene {0} from {1}", name, address);
  if (isRemote) s_log.Information("{{DAZUDA_EVENT}}: {0} finish loading", name);
}

Task<> SceneLoader::Unload(Step step) {
  const auto& name = step.sceneName;
  _sourceOfBusy = "Unload " + name;
  // Entries of scenes that have gone turn null. They are removed first because the search below
  // calls Name() on each entry.
  std::erase(_remoteScenes, nullptr);
  // When several entries match, the last one counts.
  const auto remote = std::find_if(_remoteScenes.rbegin(), _remoteScenes.rend(),
                                   [&name](const Ref<GameObject>& scene) { return scene->Name() == name; });
  const auto scene = remote == _remoteScenes.rend() ? Scenes::Find(name) : *remote;
  if (!scene) co_return s_log.Information("Attempt to unload scene {0}, but was unloaded 0.", name);

  s_log.Information("Start unloading scene {0}", name);
  Report(LoadingFunnelStage::SceneValidation);
  Scenes::Unload(scene);
  // Unloading has no progress of its own, so the bar jumps from 0 to 1 when the scene object is
  // gone.
  SetProgressBar([scene] { return scene ? 0.0f : 1.0f; }, step);
  Report(LoadingFunnelStage::SceneUnloadingStarted);
  // The next step starts only after the scene has really gone. The entry in _remoteScenes then
  // reads as null and is erased by the next Unload.
  co_await WaitUntil([scene] { return !scene; });
  Report(LoadingFunnelStage::SceneUnloadingFinished);
  s_log.Information("Finish unloading scene {0}", name);
}

void SceneLoader::SetActive(const std::string& sceneName) {
  _sourceOfBusy = "SetActive " + sceneName;
  Report(LoadingFunnelStage::SceneActivationStarted);
  s_log.Information("Set active scene {0}", sceneName);
  // Finds only scenes that are already loaded, so the load has to stand earlier in the chain. A
  // missing scene is logged and doesn't stop the queue.
  if (const auto scene = Scenes::Find(sceneName)) {
    Scenes::SetActive(scene);
    Report(LoadingFunnelStage::SceneActivationFinished);
  } else {
    Report(LoadingFunnelStage::SceneInvalid);
    s_log.Error("[SceneLoader] SetActive scene not found name={0}", sceneName);
  }
}

void SceneLoader::Report(LoadingFunnelStage stage) const {
  if (_stages) _stages->SetCurrentStage(stage);
}

void SceneLoader::LogError(ActionType actionType, const std::string& message, const std::string& sceneName) const {
  s_log.Error("actionType: {0}, message: {1}, targetScene: {2}", actionType, message, sceneName);
}

void SceneLoader::SetProgressBar(std::function<float()> progress, const Step& step) {
  if (step.enableProgressBar)
    GlobalServices::Get<ISceneLoadingScreen>()->SetLoading(std::move(progress), step.from, step.to);
}

// Returns only once everything required is loaded, or with an exception from one of the services.
// A failed download is offered again as often as it fails.
Task<> SceneLoader::TryShowRemoteAssetsDownloadingProgress() {
  const auto loader = GlobalServices::Get<IRemoteAssetsShadowLoader>();
  if (co_await loader->AreAllResourcesLoaded()) co_return;
  GlobalServices::Get<IRemoteAssetsShadowLoaderAnalytics>()->RemoteAssetsDownloadingProgressTracking("LoadHangar");
  const auto screen = GlobalServices::Get<ISceneLoadingScreen>();
  const auto display = screen->ShowDownload(0, kDownloadShare);
  // Locals are destroyed in reverse order: the progress subscription ends first, and then the
  // download display is hidden. Both happen on an exception too.
  const auto hide = Subscription([screen] { screen->HideDownload(); });
  const auto reports = loader->SubscribeOnLoadProgress(display);

  for (bool isRetry = false;; isRetry = true) {
    const auto load = loader->LoadAllRemoteAssets({});
    // Waits without rethrowing, so a failed download leads to the question below and not out of
    // the step.
    co_await load.Ended();
    const auto error = load.Error();
    if (!error) {
      if (isRetry) s_log.Information("LoadAllRemoteAssets successfully downloaded after retries");
      co_return;
    }
    s_log.Error(isRetry ? "Failed to LoadAllRemoteAssets during retry\n{0}"
                        : "Failed to LoadAllRemoteAssets. Will show notification and ask about retry\n{0}",
                error);
    // Holds the loop until the failure display has finished; the next turn then asks for a fresh
    // load, as the failed task is done.
    co_await screen->ShowDownloadFailure();
  }
}

}  // namespace game
