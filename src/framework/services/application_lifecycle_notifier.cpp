/*
 * Passes the application's pause, focus and quit events on to subscribers of its own. Each handler
 * logs first and then raises its event inside CallSafely, so that a failing subscriber doesn't
 * disturb whoever raised the application's event.
 */
#include "framework/services/application_lifecycle_notifier.h"

#include "framework/logging/log_manager.h"
#include "platform/core/call_safely.h"
#include "platform/core/container.h"
#include "platform/device/application.h"

namespace game {
namespace {

const LoggerOf<ApplicationLifecycleNotifier> s_log;

}  // namespace

ApplicationLifecycleNotifier::ApplicationLifecycleNotifier() {
  Application::Pauses().Subscribe(this, &ApplicationLifecycleNotifier::OnPause);
  Application::Focuses().Subscribe(this, &ApplicationLifecycleNotifier::OnFocus);
  Application::Quits().Subscribe(this, &ApplicationLifecycleNotifier::OnQuit);
}

void ApplicationLifecycleNotifier::OnPause(bool isPaused) {
  s_log.Information("Application pauses: {0}", isPaused);
  CallSafely([&] { _pauses.Raise(isPaused); });
}

void ApplicationLifecycleNotifier::OnFocus(bool hasFocus) {
  s_log.Information("Application focuses: {0}", hasFocus);
  // Stored before the event is raised, so that a handler that calls HasFocus sees the new value.
  _hasFocus = hasFocus;
  CallSafely([&] { _focuses.Raise(hasFocus); });
}

void ApplicationLifecycleNotifier::OnQuit() {
  s_log.Information("Application quits");
  CallSafely([&] { _quit.Raise(); });
}

void RegisterApplicationLifecycleNotifier(ContainerBuilder& builder) {
  // Eager, since the notifier hears nothing from the application until its constructor has
  // subscribed.
  builder.Register<ApplicationLifecycleNotifier>(Lifetime::Singleton).As<IApplicationLifecycleNotifier>().Eager();
}

}  // namespace game
