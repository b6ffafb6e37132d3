/*
 * Holds the notification settings, which are loaded from an asset on first use and searched by
 * type, and turns a single notification into its translated text and its sound.
 */
#include "battle/notifications/notification.h"

#include <algorithm>

#include "platform/assets/assets.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"

namespace game::notifications {

void NotificationData::Visit(Fields& fields) {
  fields("id", id);
  fields("localizationKey", localizationKey);
  fields("priority", priority);
  fields("minimapColor", minimapColor);
  fields("soundEvent", soundEvent);
  fields("minimapAnimationTimeScale", minimapAnimationTimeScale);
}

// An argument of 0 means that there is none: 5 is passed on to the translation, but 0 selects the
// plain text, so a zero can't be displayed this way.
std::string Notification::Text() const {
  return argument == 0 ? Translate(data.localizationKey) : TranslateWith(data.localizationKey, argument);
}

void Notification::PlaySound() const {
  if (playSound && !data.soundEvent.empty()) Sound::PlayOneShot(data.soundEvent);
}

void Notifications::Visit(Fields& fields) {
  fields("DefaultLifeTime", DefaultLifeTime);
  fields("ReducedLifeTime", ReducedLifeTime);
  fields("SilenceLifeTime", SilenceLifeTime);
  fields("_clientNotifications", _clientNotifications);
}

// The first call blocks until the asset is loaded; later calls return the stored instance. The
// handle is kept along with it.
const Notifications& Notifications::Instance() {
  static auto& s_handle = *new AssetHandle<Notifications>;  // never destroyed: it outlasts the asset system
  static Ref<Notifications> s_instance;
  if (!s_instance) {
    s_handle = Assets::Load<Notifications>("NotificationsSettings");
    s_handle.Wait();
    s_instance = s_handle.Result();
  }
  return *s_instance;
}

// The search is linear and the first entry of a type wins. The pointer leads into
// _clientNotifications, so it holds only while that list is unchanged.
const NotificationData* Notifications::TryGetNotification(NotificationType type) const {
  const auto found = std::ranges::find(_clientNotifications, type, &NotificationData::id);
  return found == _clientNotifications.end() ? nullptr : &*found;
}

}  // namespace game::notifications
