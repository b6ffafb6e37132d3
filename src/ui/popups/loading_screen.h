// The main loading screen, which covers everything from start-up until the lobby is there, and again between battles.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/assets/asset_operation.h"
#include "platform/graphics/sprite.h"
#include "platform/ui/image.h"
#include "platform/ui/slider.h"
#include "ui/widgets/random_text_looper.h"
#include "ui/windows/critical_service.h"

namespace game {

// A download as the loading screen shows it.
class RemoteAssetsLoadingScreenProgress final : public Implements<IDownloadProgress> {
 public:
  void Report(const DownloadStatus& status) override { _cachedValue = status; }

  std::int64_t BytesToDownload() const { return _cachedValue.TotalBytes; }
  std::int64_t LoadedBytes() const { return _cachedValue.DownloadedBytes; }
  float ProgressPercent() const { return _cachedValue.Fraction(); }

 private:
  DownloadStatus _cachedValue;
};

// Tells whether the players are divided by their versions, which makes searches longer.
class ISplitMatchmakingPoolNotification : public virtual Object {
 public:
  virtual bool PoolWasSplit() const = 0;
};

// The bar, which follows one source at a time, and the hints below it.
class UILoadingScreenMainWidget final : public Component {
 public:
  // The source's progress moves the bar between the two; from 0 to 1 each.
  void SetLoading(std::function<float()> progressGetter, float from, float to);
  void SetLoading(std::shared_ptr<RemoteAssetsLoadingScreenProgress> remoteAssetsProgress, float from, float to);
  void SetLoading(AssetOperation operation, float from, float to);  // an empty one counts as complete

  void SetProgress(float progress);
  void ResetProgress() { SetProgress(0); }
  void SetProgressVisualsVisibility(bool isVisible);
  void SetEnableAssetLoadingUI(bool isActive);
  void SetActiveMatchmakingSplitNotification(bool isActive);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { SetProgressVisualsVisibility(false); }
  void OnEnable() override;
  void OnFrame() override;

 private:
  Ref<Slider> _loadingPercentSlider;
  Ref<Label> _loadingPercentText;
  Ref<GameObject> _assetLoadingObject;
  Ref<Label> _assetLoadingStatusText;
  Ref<Label> _assetLoadingPercentText;
  Ref<RandomTextLooper> _hintTextLooper;
  float _progress = 0;  // that the source has given last
  float _from = 0;
  float _to = 1;
  std::function<float()> _progressGetter;
  bool _assetDownloadingInProgress = false;
  std::shared_ptr<RemoteAssetsLoadingScreenProgress> _remoteAssetsProgress;
};

// The player's id and the version, which the support asks for.
class IdVersionView final : public Component {
 public:
  void SetValues(const std::string& playerId, int version, const std::string& tag);
  void Visit(Fields& fields) override { fields("_text", _text); }

 protected:
  void OnWake() override;

 private:
  Ref<Label> _text;
};

class LoadingScreenMainUIWindowCritical final : public UIWindowCritical {
 public:
  Ref<UILoadingScreenMainWidget> Logic() const { return _loadingScreenWidgetMain; }
  Ref<IdVersionView> IdVersion() const { return _idVersionView; }
  void SetArt(Ref<Sprite> picture);  // without one the plain ground shows

  void Visit(Fields& fields) override;

 protected:
  void OnDisable() override {
    _loadingScreenWidgetMain->ResetProgress();
    _loadingScreenWidgetMain->SetProgressVisualsVisibility(true);
  }

 private:
  Ref<UILoadingScreenMainWidget> _loadingScreenWidgetMain;
  Ref<IdVersionView> _idVersionView;
  Ref<Image> _art;
};

}  // namespace game
