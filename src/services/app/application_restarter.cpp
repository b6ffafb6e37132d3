/*
 * Shuts down the running battle and then requests a restart, in that order, so that the session
 * has ended before the program does. The pending request itself blocks repeated calls.
 */
#include "services/app/application_restarter.h"

#include "framework/logging/log_manager.h"
#include "platform/device/application.h"
#include "platform/lockstep_view/session_runner.h"

namespace game {

void ApplicationRestarter::Restart() {
  if (Application::IsRestartRequested()) return;
  StopGame();
  LoggerOf<ApplicationRestarter>().Information("Restarting the app");
  Application::RequestRestart();
}

void ApplicationRestarter::StopGame() {
  if (const auto runner = lockstep::SessionRunner::Default()) runner->Shutdown();
}

}  // namespace game
