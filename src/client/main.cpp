// The client. Runs until the game ends, the window is closed or the process is asked to end. With --headless there is
// no window.
#include <csignal>
#include <string_view>
#include <thread>

#include "framework/logging/file_log_manager.h"
#include "platform/device/application.h"
#include "platform/picture/window.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "startup/init.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr Clock::duration kFrameDuration = Clock::duration(1s) / 60;
constexpr auto kLongestGoodbye = 3s;

volatile std::sig_atomic_t s_isAskedToEnd = 0;

const LoggerOf<class Client> s_log;

// Runs frames until the client has ended, and not for much longer once it is asked to.
void RunFrames(const Task<>& client, CancellationTokenSource& end, Window* window) {
  auto last = Clock::now();
  auto latestEnd = Clock::time_point::max();
  while (!client.IsDone() && last < latestEnd) {
    if (window && !window->HandleEvents()) s_isAskedToEnd = 1;
    if ((s_isAskedToEnd || Application::IsQuitRequested()) && !end.IsCancelled()) {
      latestEnd = last + kLongestGoodbye;
      end.Cancel();
    }
    const auto now = Clock::now();
    FrameLoop::RunFrame(now - std::exchange(last, now));
    if (window)
      window->Draw();
    else
      std::this_thread::sleep_until(now + kFrameDuration);
  }
}

int Main(bool isHeadless) {
  for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { s_isAskedToEnd = 1; });
  LogManager::SetImplementation(New<FileLogManager>());
  const auto window = isHeadless ? nullptr : Window::Open(Application::ProductName(), 1280, 720);
  CancellationTokenSource end;
  const auto client = RunClient(end.Token());
  RunFrames(client, end, window.get());
  FrameLoop::Shutdown();

  const auto error = client.Error();
  const bool hasFailed = error && !IsCausedByCancellation(error);
  if (hasFailed)
    s_log.Error(error, "The client has failed");
  else
    s_log.Information("The client has ended");
  Scenes::TellQuit();
  Application::Quit();
  Scenes::Clear();
  FrameLoop::Shutdown();  // what the services began when they ended
  return hasFailed ? 1 : 0;
}

}  // namespace
}  // namespace game

int main(int count, char** arguments) {
  return game::Main(count > 1 && std::string_view(arguments[1]) == "--headless");
}
