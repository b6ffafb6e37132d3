/*
 * Passes a message to the device's share sheet if the feature flag is set and the sheet is ready,
 * and logs failures instead of throwing them.
 */
#include "services/integrations/share_service.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"

namespace game {
namespace {

const LoggerOf<ShareService> s_log;

}  // namespace

bool ShareService::IsEnabled() const { return _featureFlags->IsActive(FeatureNames::nativeShare) && _sheet->IsReady(); }

void ShareService::Share(ShareMessage message, const CancellationToken& token) {
  if (!IsEnabled()) return s_log.Warning("Share service feature flag {0} inactive", FeatureNames::nativeShare);
  // A cancelled request ends quietly, without showing the sheet or calling the callback.
  if (token.IsCancelled()) return;
  s_log.Information("Share called. Text set: {0}. Url set: {1}", message.text, message.url);
  try {
    _sheet->Show(std::move(message));
  } catch (...) {
    s_log.Error(std::current_exception(), "Error on sharing");
  }
}

}  // namespace game
