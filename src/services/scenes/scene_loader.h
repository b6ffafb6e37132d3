// The loader of scenes, through which all are loaded, unloaded and made active:
//
//   co_await SceneLoader::Instance().LoadScene("Coastlane", 0.2f, 0.8f).SetActiveScene("Coastlane").Execute();
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/assets/asset_operation.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/task.h"
#include "telemetry/metrics/loading_funnel_stage.h"

namespace game {

// The main loading screen; a global service.
class ISceneLoadingScreen : public virtual Object {
 public:
  // The bar follows the progress, which runs from 0 to 1, between the two values.
  virtual void SetLoading(std::function<float()> progress, float from, float to) = 0;
  // The bar follows a download as it is reported, with its sizes beside it until HideDownload.
  virtual std::shared_ptr<IDownloadProgress> ShowDownload(float from, float to) = 0;
  virtual void HideDownload() = 0;
  // Says that the download has failed, until the player has read it.
  virtual Task<> ShowDownloadFailure() = 0;
};

// Steps are queued and then run one after the other. A scene comes from the catalogue, where it stands behind its name
// and "_Scene", or from the application's own folder "Scenes". It is always added to those that are there.
class SceneLoader final : public Object {
 public:
  static SceneLoader& Instance();

  // Nothing is queued while steps run. A step with a range shows its progress there on the loading bar.
  SceneLoader& LoadScene(std::string sceneName);
  SceneLoader& LoadScene(std::string sceneName, float from, float to);
  SceneLoader& UnloadScene(std::string sceneName);
  SceneLoader& UnloadScene(std::string sceneName, float from, float to);
  SceneLoader& SetActiveScene(std::string sceneName);
  SceneLoader& SetAction(std::function<void()> action);

  // Returns at once when another run is under way. A failure ends the run and drops the steps that are left.
  Task<> Execute();
  bool IsBusy() const { return _isBusy; }

  // Brings the remote assets that the player needs from the beginning to the device, however often it takes.
  static Task<> TryShowRemoteAssetsDownloadingProgress();

 private:
  enum class ActionType : std::uint8_t { Load, Unload, SetActive, HideProgress, Action };
  struct Step {
    ActionType actionType{};
    std::string sceneName;
    std::function<void()> action;
    bool enableProgressBar = false;
    float from = 0;
    float to = 0;
  };

  SceneLoader& Add(const char* operation, Step step);
  Task<> Run(Step step);
  Task<> Load(Step step);
  Task<> Unload(Step step);
  void SetActive(const std::string& sceneName);
  void Report(LoadingFunnelStage stage) const;
  void LogError(ActionType actionType, const std::string& message, const std::string& sceneName) const;
  static void SetProgressBar(std::function<float()> progress, const Step& step);

  std::vector<Step> _steps;
  std::vector<Ref<GameObject>> _remoteScenes;
  std::shared_ptr<ILoadingFunnelStageSetter> _stages;
  std::string _sourceOfBusy;
  bool _isBusy = false;
};

}  // namespace game
