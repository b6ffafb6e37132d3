#include "framework/services/application_lifecycle_notifier.h"

#include "framework/logging/log_manager.h"
#include "platform/core/container.h"
#include "platform/core/unobserved_errors.h"
#include "platform/device/application.h"

namespace game {
namespace {

const LoggerOf<ApplicationLifecycleNotifier> s_log;

// A handler that fails ends this notification, not the application's loop.
template <class... Arguments>
void Notify(const Event<Arguments...>& event, Arguments... arguments) {
  try {
    event.Raise(arguments...);
  } catch (...) {
    UnobservedErrors::Report(std::current_exception());
  }
}

}  // namespace

ApplicationLifecycleNotifier::ApplicationLifecycleNotifier() {
  Application::Pauses().Subscribe(this, &ApplicationLifecycleNotifier::OnPause);
  Application::Focuses().Subscribe(this, &ApplicationLifecycleNotifier::OnFocus);
  Application::Quits().Subscribe(this, &ApplicationLifecycleNotifier::OnQuit);
}

void ApplicationLifecycleNotifier::OnPause(bool isPaused) {
  s_log.Information("Application pauses: {0}", isPaused);
  Notify(_pauses, isPaused);
}

void ApplicationLifecycleNotifier::OnFocus(bool hasFocus) {
  s_log.Information("Application focuses: {0}", hasFocus);
  Notify(_focuses, hasFocus);
}

void ApplicationLifecycleNotifier::OnQuit() {
  s_log.Information("Application quits");
  Notify(_quit);
}

void RegisterApplicationLifecycleNotifier(ContainerBuilder& builder) {
  builder.Register<ApplicationLifecycleNotifier>(Lifetime::Singleton).As<IApplicationLifecycleNotifier>().Eager();
}

}  // namespace game
