// Decides which notification is shown where and when.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "battle/notifications/notification_plates.h"
#include "framework/scene/component_singleton.h"

namespace game::notifications {

class UIMinimapNotifications;

// A free slot takes a notification and shows its plate; afterwards it stays silent for a while. A more urgent
// notification cuts both short.
struct GameplayNotificationSlot {
  int PriorityFilter = 0;  // the lowest priority that it accepts

  bool IsFree = true;
  int CurrentNotificationPriority = 0;  // of what it shows, has shown last, or will show next
  Ref<UINotificationPlate> Plate;       // null during the silence
  Ref<NotificationPlateLocalPool> Pool;
  float SilentTime = 0;
  std::optional<Notification> MorePriorityMessage;
  Subscription OnPlateClick, OnPlateHidden;

  void Visit(Fields& fields);
};

class UIGameplayNotificationsController final : public ComponentSingleton<UIGameplayNotificationsController> {
 public:
  // It takes the first free slot that accepts it, or else cuts short the least important one, or is dropped.
  void ShowNotification(Notification notification);
  void ClearSlots();
  Ref<UIMinimapNotifications> MinimapNotification() const { return _minimapNotification; }

  // The first three clear the slots. Unmuting doesn't end a mute that has a time.
  void MuteNotifications();
  void UnmuteNotifications();
  void MuteNotifications(float seconds);
  void MuteForSeconds(float seconds);
  bool IsMuted() const;

  void ShowMissionHint(std::string_view term, bool big) const;
  void HideMissionHint() const;
  void HideMissionHintInstantly() const;

  void ShowFinalCountdown(int finalPoints) const { _notificationFinalCountdown->ShowInstantly(finalPoints); }
  void ChangeFinalCountdown(int finalPoints) const { _notificationFinalCountdown->ChangePoints(finalPoints); }
  void HideFinalCountdown() const;

  void ShowResourcesDropInfo(int current, int max) const { _notificationRecourcesDrop->Show(current, max); }
  void ChangeResourcesDropInfo(int current) const { _notificationRecourcesDrop->SetCurrentCount(current); }
  void HideResourcesDropInfo() const;

  void OnMainWindowHiding() const;

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  using Slot = GameplayNotificationSlot;

  void Show(Slot& slot, Notification notification);
  static void ReleasePlate(Slot& slot);
  void Log(std::string_view message) const;

  std::vector<Slot> _notificationSlots;
  Ref<UIMinimapNotifications> _minimapNotification;
  Ref<Transform> _content;
  bool _showLog = false;
  Ref<NotificationPlateLocalPool> _notificationPlateLocalPool;
  Ref<NotificationPlateLocalPool> _notificationPlateBigLocalPool;
  Ref<UIMissionHint> _missionHint;
  Ref<UIMissionHint> _missionHintBig;
  Ref<UINotificationFinalCountdown> _notificationFinalCountdown;
  Ref<UINotificationRecourcesDrop> _notificationRecourcesDrop;

  double _mutedUntil = 0;
  bool _isMuted = false;
};

}  // namespace game::notifications
