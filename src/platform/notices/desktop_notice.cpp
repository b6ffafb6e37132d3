#include "platform/notices/desktop_notice.h"

#include <libnotify/notify.h>

#include <mutex>
#include <thread>

namespace game {

// A service that is frozen holds the call for half a minute, so it gets a detached thread.
void ShowDesktopNotice(std::string applicationName, std::string title, std::string text) {
  std::thread([applicationName, title, text] {
    static auto& oneAtATime = *new std::mutex();
    const std::lock_guard lock(oneAtATime);
    if (!notify_is_initted() && !notify_init(applicationName.c_str())) return;
    char* const markup = g_markup_escape_text(text.c_str(), -1);
    auto* const notification = notify_notification_new(title.c_str(), markup, nullptr);
    notify_notification_show(notification, nullptr);
    g_object_unref(notification);
    g_free(markup);
  }).detach();
}

}  // namespace game
