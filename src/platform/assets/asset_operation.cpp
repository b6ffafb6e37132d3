/*
 * Works out a download's progress, ends the work that handles share, and keeps null handles from
 * being used.
 */
#include "platform/assets/asset_operation.h"

namespace game {

float DownloadStatus::Fraction() const {
  if (TotalBytes == 0) return IsDone ? 1 : 0;
  return static_cast<float>(DownloadedBytes) / static_cast<float>(TotalBytes);
}

AnyRef detail::AssetWork::Asset() const {
  End().Result();
  return _asset;
}

void detail::AssetWork::Succeed(AnyRef asset) {
  // Stored before the end is set, so that whoever that wakes finds the asset.
  _asset = asset;
  _end.TrySetResult();
}

detail::AssetWork& AssetOperation::Work() const {
  if (!_work) throw MissingReferenceException("There is no operation: it was never begun or is released.");
  return *_work;
}

}  // namespace game
