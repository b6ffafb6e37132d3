/*
 * Shares a few slots among the notifications by priority. ShowNotification picks a slot, and Show
 * puts the message on a pooled plate and on the minimap. When the plate has gone, OnFrame keeps
 * the slot silent for a while, then shows the more urgent message waiting in it or frees it.
 * Mission hints have plates of their own and take no slot.
 */
#include "battle/notifications/ui_gameplay_notifications_controller.h"

#include <algorithm>
#include <utility>

#include "battle/camera/home_camera_controller.h"
#include "battle/notifications/ui_minimap_notifications.h"
#include "battle/views/game_appearance.h"
#include "framework/logging/log_manager.h"
#include "platform/localisation/localisation.h"
#include "platform/logging/logger.h"
#include "platform/tasks/frame_loop.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_step_data.h"
#include "telemetry/analytics/battle_analytics.h"

namespace game::notifications {
namespace {

const LoggerOf<UIGameplayNotificationsController> s_log;

// In the soft tutorial a priority of 10 is lowered to 7, while 5 stays 5.
constexpr int kHighestPriorityInTutorial = 7;

bool IsInSoftTutorial() {
  const auto tutorials = TutorialController::Instance();
  return tutorials && tutorials->CurrentTutorial && tutorials->CurrentTutorial->id == simulation::TutorialId::FTUE2;
}

// A click is counted even when there is no place or camera to move to.
void LookAtPlace(const Notification& notification) {
  const auto camera = camera::HomeCameraController::Instance();
  if (camera && notification.position) camera->LookAt(*notification.position, false, false);
  ++BattleAnalytics::BattleStats().buttonClicked.message;
}

void HideAtOnce(UINotificationBase& plate) {
  plate.Reset();
  plate.HidePlate();
}

}  // namespace

void GameplayNotificationSlot::Visit(Fields& fields) { fields("PriorityFilter", PriorityFilter); }

void UIGameplayNotificationsController::Visit(Fields& fields) {
  fields("_notificationSlots", _notificationSlots);
  fields("_minimapNotification", _minimapNotification, "");
  fields("_content", _content);
  fields("ShowLog", _showLog);
  fields("_notificationPlateLocalPool", _notificationPlateLocalPool);
  fields("_notificationPlateBigLocalPool", _notificationPlateBigLocalPool);
  fields("_missionHint", _missionHint);
  fields("_missionHintBig", _missionHintBig);
  fields("_notificationFinalCountdown", _notificationFinalCountdown);
  fields("_notificationRecourcesDrop", _notificationRecourcesDrop);
}

// Slots

void UIGameplayNotificationsController::ShowNotification(Notification notification) {
  if (IsMuted()) return Log("notifications are muted! ");
  auto& priority = notification.data.priority;
  if (IsInSoftTutorial()) priority = std::min(priority, kHighestPriorityInTutorial);

  Slot* lowest = nullptr;
  for (auto& slot : _notificationSlots) {
    // The filter is the lowest priority that a slot takes: with 5, a message of 5 gets in and one
    // of 4 doesn't.
    if (slot.PriorityFilter > priority) continue;
    if (slot.IsFree) {
      Log("free candidate founded! ");
      return Show(slot, std::move(notification));
    }
    // On a tie the earlier slot is kept.
    if (!lowest || slot.CurrentNotificationPriority < lowest->CurrentNotificationPriority) lowest = &slot;
  }
  if (!lowest) return;
  // An equal priority isn't enough: against a 5, another 5 is dropped and a 6 gets the slot.
  if (lowest->CurrentNotificationPriority >= priority)
    return Log(Format("free candidate not founded, notification {0} been ignored!", notification.data.id));

  Log(Format("free candidate not founded, but used current slot for {0}", notification.data.id));
  if (lowest->Plate) lowest->Plate->ReduceLifeTime();
  // The new message skips the silence and comes up once the plate has gone. The slot takes its
  // priority now, so a later message has to beat the waiting one, which it then replaces.
  lowest->SilentTime = 0;
  lowest->CurrentNotificationPriority = priority;
  lowest->MorePriorityMessage = std::move(notification);
}

void UIGameplayNotificationsController::Show(Slot& slot, Notification notification) {
  // One big plate at a time: while one is out of its pool, further urgent messages get a normal
  // plate.
  const bool isBig = _notificationPlateBigLocalPool->ActiveObjectsCount() == 0 &&
                     notification.data.priority >= views::GameAppearance::PriorityForBigNotificationPlateValue();
  notification.playSound = notification.playSound || isBig;
  slot.Pool = isBig ? _notificationPlateBigLocalPool : _notificationPlateLocalPool;
  slot.Plate = slot.Pool->GetOrCreate(_content, isBig ? 0 : -1);
  slot.IsFree = false;
  slot.CurrentNotificationPriority = notification.data.priority;
  slot.SilentTime = Notifications::Instance().SilenceLifeTime;
  // The notification is passed by value because it may be a copy of this very message.
  slot.MorePriorityMessage.reset();
  slot.OnPlateClick = slot.Plate->OnClickEvent.Subscribe(&LookAtPlace);
  // Holds a reference to the slot, so the slots mustn't move in memory while a plate is up.
  slot.OnPlateHidden = slot.Plate->OnHideEvent.Subscribe([&slot] { ReleasePlate(slot); });
  slot.Plate->Show(notification);
  if (_minimapNotification) _minimapNotification->ShowNotification(notification);
}

void UIGameplayNotificationsController::ReleasePlate(Slot& slot) {
  // Ended first, so that the plate can't call back into this slot from its next use.
  slot.OnPlateClick.End();
  slot.OnPlateHidden.End();
  if (const auto plate = std::exchange(slot.Plate, nullptr)) slot.Pool->Release(plate);
}

void UIGameplayNotificationsController::OnFrame() {
  for (auto& slot : _notificationSlots) {
    // A slot whose plate is still up waits for OnPlateHidden; its silence hasn't begun.
    if (slot.IsFree || slot.Plate) continue;
    if (slot.SilentTime > 0)
      slot.SilentTime -= GameTime::Delta();
    else if (slot.MorePriorityMessage)
      Show(slot, *slot.MorePriorityMessage);
    else
      slot.IsFree = true;
  }
}

// Plates go back without "Out", and silences end with them.
void UIGameplayNotificationsController::ClearSlots() {
  for (auto& slot : _notificationSlots) {
    ReleasePlate(slot);
    slot.MorePriorityMessage.reset();
    slot.IsFree = true;
  }
}

void UIGameplayNotificationsController::Log(std::string_view message) const {
  if (_showLog) s_log.Information("<color=green>Notification: {0}</color>", message);
}

// Muting

void UIGameplayNotificationsController::MuteNotifications() {
  ClearSlots();
  _isMuted = true;
}

// A timed mute isn't lifted by this and runs to its end.
void UIGameplayNotificationsController::UnmuteNotifications() {
  ClearSlots();
  _isMuted = false;
}

void UIGameplayNotificationsController::MuteNotifications(float seconds) {
  ClearSlots();
  MuteForSeconds(seconds);
}

// The latest call counts, even if it ends sooner than the one before.
void UIGameplayNotificationsController::MuteForSeconds(float seconds) { _mutedUntil = GameTime::Now() + seconds; }

bool UIGameplayNotificationsController::IsMuted() const { return _isMuted || GameTime::Now() < _mutedUntil; }

// Hints and counters

void UIGameplayNotificationsController::ShowMissionHint(std::string_view term, bool big) const {
  // Marked free so that ShowText replaces a big hint at once instead of letting the old text leave
  // first.
  if (big) _missionHintBig->ToggleFree(true);
  (big ? _missionHintBig : _missionHint)->ShowText(HasTranslation(term) ? Translate(term) : Format("<{0}>", term));
}

void UIGameplayNotificationsController::HideMissionHint() const {
  _missionHint->Hide();
  _missionHintBig->Hide();
}

void UIGameplayNotificationsController::HideMissionHintInstantly() const {
  _missionHint->HideInstantly();
  _missionHintBig->HideInstantly();
}

void UIGameplayNotificationsController::HideFinalCountdown() const { HideAtOnce(*_notificationFinalCountdown); }

void UIGameplayNotificationsController::HideResourcesDropInfo() const { HideAtOnce(*_notificationRecourcesDrop); }

void UIGameplayNotificationsController::OnMainWindowHiding() const {
  // A plate still waiting for its object to become active won't play "In" later.
  _missionHint->RequestCancellation();
  _missionHintBig->RequestCancellation();
  _notificationFinalCountdown->RequestCancellation();
  for (const auto& slot : _notificationSlots)
    if (slot.Plate) slot.Plate->RequestCancellation();
}

}  // namespace game::notifications
