/*
 * Schedules the game's local notifications and keeps the player's setting in step with the
 * device's permission. Notifications go out only if both allow it. The last known permission is
 * stored on the device, and a difference from the current one is what changes the setting.
 * Metadata travels with a notification as JSON and is read back when that notification has opened
 * the game.
 */
#include "services/notifications/notification_controller.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/json.h"
#include "platform/device/application.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "services/notifications/device_notifications.h"

namespace game {
namespace {

const LoggerOf<NotificationController> s_log;

std::string HadPermissionKey() { return KeyOfPlayer("HadNotificationPermission"); }

bool IsSettingOn() { return MetaServer::Profile()->clientInfo.OrEmpty().settings.OrEmpty().notificationsEnabled; }

void ChangeSetting(bool isOn) {
  MetaServer::ModifyClientInfo([isOn](auto& clientInfo) { clientInfo.settings.Set().notificationsEnabled = isOn; });
}

}  // namespace

void NotificationMetaData::Visit(Fields& fields) {
  fields("NotificationId", NotificationId);
  fields("NotificationBatchId", NotificationBatchId);
  fields("NotificationConfigId", NotificationConfigId);
}

void NotificationController::Initialize() {
  // Checked at the start, after each login, because it depends on the profile, and whenever the
  // game regains the focus, since the player may have changed the permission outside it.
  UpdatePermissionStatus();
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const AuthenticatedEvent&) { UpdatePermissionStatus(); });
  _focuses = Application::Focuses().Subscribe([this](bool hasFocus) {
    if (hasFocus) UpdatePermissionStatus();
  });
}

void NotificationController::ScheduleNotification(const GameNotification& notification) {
  // While notifications are off, nothing is posted and the event isn't raised either.
  if (!IsNotificationEnabled()) return;
  // The JSON is what GetLastNotificationMetaData parses later.
  _device->Post({notification.MetaData.NotificationId, notification.Title, notification.Body, notification.DeliveryTime,
                 ToJson(notification.MetaData)});
  OnNotificationSchedule.Raise(notification);
}

void NotificationController::CancelLocalNotifications(const std::vector<int>& ids) {
  for (const int id : ids) _device->Cancel(id);
  s_log.Information("Cancelled all scheduled and delivered local notifications");
}

void NotificationController::CancelAllLocalNotifications() { _device->CancelAll(); }

bool NotificationController::IsNotificationEnabled() const { return IsSettingOn() && HasPermission(); }

// True only if the setting is off and the system has blocked notifications for good. A plain
// Denied doesn't count.
bool NotificationController::IsNotificationDenied() const {
  const auto status = _permission->Status();
  return !IsSettingOn() &&
         (status == PermissionStatus::DeniedDontAskAgain || status == PermissionStatus::NotificationsBlockedForApp);
}

Task<> NotificationController::RequestChangeNotificationStatus(bool enabled, CancellationToken token) {
  s_log.Information("Request change notification status: {0}", enabled);
  // Only switching on needs the permission. If the player refuses, the method ends before the
  // setting is touched.
  if (enabled && !HasPermission()) {
    _permission->Request();
    co_await WaitUntil([this] { return _permission->Status() != PermissionStatus::RequestPending; }, token);
    // The wait can also end through the token, with the request still pending.
    if (token.IsCancelled()) co_return;
    s_log.Information("Authorization request finished. Granted: {0}", HasPermission());
    if (!HasPermission()) co_return;
  }
  // Stored now so that UpdatePermissionStatus doesn't take the grant for news. Otherwise a player
  // who switches on and then off again could find the setting back on at the next focus.
  PlayerPrefs::SetInt(HadPermissionKey(), HasPermission());
  ChangeSetting(enabled);
  // What was scheduled earlier would still be shown, as the setting is tested only when
  // scheduling.
  if (!enabled) CancelAllLocalNotifications();
}

std::optional<NotificationMetaData> NotificationController::GetLastNotificationMetaData() const {
  const auto opener = _device->Opener();
  s_log.Information("GetLastNotificationMetaDataInternal {0}", opener ? ToJson(opener->data) : "null");
  if (!opener || opener->data.empty()) return std::nullopt;
  try {
    return FromJson<NotificationMetaData>(opener->data);
  } catch (const FormatException&) {
    // Data that isn't valid JSON is kept as plain text in both text fields, with the number 0.
    return NotificationMetaData{0, opener->data, opener->data};
  }
}

std::optional<std::string> NotificationController::TitleOfOpenedNotification() const {
  const auto opener = _device->Opener();
  s_log.Information("TitleOfOpenedNotification {0}", opener ? opener->title : "");
  return opener ? std::optional(opener->title) : std::nullopt;
}

bool NotificationController::HasPermission() const { return _permission->Status() == PermissionStatus::Allowed; }

// The setting follows what happens to this device's permission, and nothing else: it is the player's on all his
// devices. Backends leave it off in new accounts, so that their first device switches it on if it may.
void NotificationController::UpdatePermissionStatus() {
  const bool hasPermission = HasPermission();
  const bool isNewAccount = MetaServer::Profile()->gameInfo.OrEmpty().battlesStarted == 0;
  // Without a stored value, a new account counts as having had no permission, so an existing one
  // looks like a gain and switches the setting on. An older account counts as unchanged, so its
  // setting stays as the player left it.
  const bool hadPermission = PlayerPrefs::GetInt(HadPermissionKey(), !isNewAccount && hasPermission) != 0;
  // Must follow the read above, or no change would ever be seen.
  PlayerPrefs::SetInt(HadPermissionKey(), hasPermission);
  // If a permission is withdrawn, the stored 1 meets a current 0 and a setting that is on goes
  // off. A setting that already agrees isn't written again.
  if (hasPermission != hadPermission && hasPermission != IsSettingOn()) ChangeSetting(hasPermission);
}

}  // namespace game
