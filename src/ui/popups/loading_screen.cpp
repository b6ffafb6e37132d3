/*
 * Drives the bar of the loading screen from a progress source that is asked again in every frame.
 * A call of SetLoading stores a getter and the stretch of the bar that it may fill, and the
 * overloads for downloads and asset operations wrap theirs into such a getter. OnFrame then maps
 * the source's value into that stretch and writes the labels. The byte counts need two calls:
 * SetLoading with a download, and SetEnableAssetLoadingUI(true).
 */
#include "ui/popups/loading_screen.h"

#include <cmath>
#include <utility>

#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/device/application.h"

namespace game {
namespace {

constexpr float kLongerHint = 3;  // seconds

// Rounds to the nearest whole number, so 0.996 reads 100 before the source is complete.
long Percent(float part) { return std::lrint(part * 100); }
// Decimal megabytes with the rest cut off: 1,999,999 bytes give 1.
std::int64_t ByteToMegabyte(std::int64_t bytes) { return bytes / 1'000'000; }

}  // namespace

void UILoadingScreenMainWidget::Visit(Fields& fields) {
  fields("_loadingPercentSlider", _loadingPercentSlider);
  fields("_loadingPercentText", _loadingPercentText);
  fields("_assetLoadingObject", _assetLoadingObject);
  fields("_assetLoadingStatusText", _assetLoadingStatusText, "_assetLoadingObject/");
  fields("_assetLoadingPercentText", _assetLoadingPercentText);
  fields("_hintTextLooper", _hintTextLooper);
}

void UILoadingScreenMainWidget::SetLoading(std::function<float()> progressGetter, float from, float to) {
  _progressGetter = std::move(progressGetter);
  _from = from;
  _to = to;
  // Matches what is shown now, so OnFrame writes nothing until the source leaves 0.
  _progress = from;
  SetProgress(from);
}

void UILoadingScreenMainWidget::SetLoading(std::shared_ptr<RemoteAssetsLoadingScreenProgress> remoteAssetsProgress,
                                           float from, float to) {
  // Kept beside the getter, which gives a fraction but no byte counts. It must not be null, since
  // the getter uses it unchecked.
  _remoteAssetsProgress = remoteAssetsProgress;
  SetLoading([remoteAssetsProgress] { return remoteAssetsProgress->ProgressPercent(); }, from, to);
}

void UILoadingScreenMainWidget::SetLoading(AssetOperation operation, float from, float to) {
  SetLoading([operation] { return operation ? operation.Progress() : 1; }, from, to);
}

void UILoadingScreenMainWidget::SetProgress(float progress) {
  _loadingPercentSlider->SetValue(progress);
  _loadingPercentText->SetText(std::to_string(Percent(progress)));
}

void UILoadingScreenMainWidget::OnFrame() {
  if (!_progressGetter) return;
  // With a stretch from 0.1 to 1, a source at 0.5 gives 0.1 + 0.9 * 0.5 = 0.55.
  const auto progress = _from + (_to - _from) * _progressGetter();
  // Stores the new value and compares the old one, so the bar is touched just when something has
  // moved.
  if (std::exchange(_progress, progress) != progress) SetProgress(progress);
  if (!_assetDownloadingInProgress || !_remoteAssetsProgress) return;
  _assetLoadingStatusText->SetText(Format("{0}MB/{1} MB", ByteToMegabyte(_remoteAssetsProgress->LoadedBytes()),
                                          ByteToMegabyte(_remoteAssetsProgress->BytesToDownload())));
  // The bar's mapped value, not the download's own fraction: in the example above it reads 55%,
  // not 50%.
  _assetLoadingPercentText->SetText(Format("{0}%", Percent(progress)));
}

void UILoadingScreenMainWidget::SetProgressVisualsVisibility(bool isVisible) {
  SetVisible(_loadingPercentSlider, isVisible);
  SetVisible(_loadingPercentText, isVisible);
}

void UILoadingScreenMainWidget::SetEnableAssetLoadingUI(bool isActive) {
  _assetDownloadingInProgress = isActive;
  // The download's labels and the plain percent label take turns, so the percentage isn't shown
  // twice.
  _assetLoadingObject->SetActive(isActive);
  _loadingPercentText->GetGameObject()->SetActive(!isActive);
}

void UILoadingScreenMainWidget::SetActiveMatchmakingSplitNotification(bool isActive) {
  if (isActive) _hintTextLooper->AddHintAsNext("LoadingTips/LOADING_TIP0", kLongerHint);
}

void UILoadingScreenMainWidget::OnEnable() {
  const auto notice = FindService<ISplitMatchmakingPoolNotification>();
  SetActiveMatchmakingSplitNotification(notice && notice->PoolWasSplit());
}

void IdVersionView::OnWake() { _text->SetText(Application::Version()); }

void IdVersionView::SetValues(const std::string& playerId, int version, const std::string& tag) {
  _text->SetText(Format("ID: {0}({1}-{2}{3})", playerId, Application::Version(), version, tag));
}

void LoadingScreenMainUIWindowCritical::SetArt(Ref<Sprite> picture) {
  _art->SetSprite(picture);
  // An image without a sprite would still be drawn, so its object is switched off.
  _art->GetGameObject()->SetActive(static_cast<bool>(picture));
}

void LoadingScreenMainUIWindowCritical::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_loadingScreenWidgetMain", _loadingScreenWidgetMain);
  fields("_idVersionView", _idVersionView);
  fields("_art", _art);
}

}  // namespace game
