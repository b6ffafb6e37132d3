// The client. Runs a tree of controllers until its state machine ends, the window is closed or the process is asked to
// end. With --headless there is no window.
#include <csignal>
#include <string_view>
#include <thread>

#include "client/demo_interface.h"
#include "client/demo_states.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/logging/file_log_manager.h"
#include "framework/runners/controller_runner_decorators.h"
#include "platform/device/application.h"
#include "platform/picture/window.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// The division is done in whole clock ticks: with nanoseconds it gives 16,666,666.
constexpr Clock::duration kFrameDuration = Clock::duration(1s) / 60;
constexpr auto kLongestGoodbye = 3s;

// This type is one that a signal handler may write; the handler does nothing more, and RunFrames
// polls the flag.
volatile std::sig_atomic_t s_isAskedToEnd = 0;

const LoggerOf<class Client> s_log;

// Runs the machine, and releases its tree however it ended.
Task<> RunClient(std::shared_ptr<Resolver> resolver, CancellationToken token) {
  const auto root = ControllersTreeBootstrap::Create<StateMachinePayload, InstructionPtr>(
      resolver->Resolve<StateMachineController>(), New<CustomControllerSettings>(resolver));
  const auto run = RunToDispose(root, StateMachinePayload(FirstDemoState(resolver)), token);
  co_await run.Ended();
  // Gets an empty token, because the client's own may already be cancelled and the release has to
  // run all the same.
  co_await TryRunThroughLifecycleToDispose(root, {});
  // The error waits until the tree is released. Cancellation counts as a normal end, so it doesn't
  // reach the exit code.
  if (const auto error = run.Error(); error && !IsCausedByCancellation(error)) std::rethrow_exception(error);
}

// Runs frames until the client has ended, and not for much longer once it is asked to.
void RunFrames(const Task<>& client, CancellationTokenSource& end, Window* window) {
  auto last = Clock::now();
  auto latestEnd = Clock::time_point::max();
  while (!client.IsDone() && last < latestEnd) {
    if (window && !window->HandleEvents()) s_isAskedToEnd = 1;
    // The check of IsCancelled lets this happen once. Otherwise every further frame would move the
    // deadline: asked at second 10, the loop ends by about second 13 even if the client hasn't.
    if ((s_isAskedToEnd || Application::IsQuitRequested()) && !end.IsCancelled()) {
      latestEnd = last + kLongestGoodbye;
      end.Cancel();
    }
    const auto now = Clock::now();
    // The exchange yields the previous frame's start and stores the new one, so the frame gets the
    // time between the two.
    FrameLoop::RunFrame(now - std::exchange(last, now));
    // Without a window the loop paces itself. Counting from the frame's start, 5 ms of work leave
    // about 11.7 ms of sleep, and a frame that took too long gets none.
    if (window)
      window->Draw();
    else
      std::this_thread::sleep_until(now + kFrameDuration);
  }
}

int Main(bool isHeadless) {
  for (const int signal : {SIGINT, SIGTERM}) std::signal(signal, [](int) { s_isAskedToEnd = 1; });
  LogManager::SetImplementation(New<FileLogManager>());
  // Set before any task starts, so that failures nobody awaits reach the log; cancellations are
  // left out.
  UnobservedErrors::SetHandler([](const std::exception_ptr& error) {
    if (!IsCausedByCancellation(error)) s_log.Error(error, "A task has failed that nobody awaits");
  });

  ContainerBuilder builder;
  RegisterControllersTreePackage(builder);
  RegisterDemoStates(builder);
  const auto container = builder.Build();
  const auto window = isHeadless ? nullptr : Window::Open(Application::ProductName(), 1280, 720);
  ShowDemoInterface();
  CancellationTokenSource end;
  const auto client = RunClient(container, end.Token());
  RunFrames(client, end, window.get());
  FrameLoop::Shutdown();

  const auto error = client.Error();
  if (error)
    s_log.Error(error, "The client has failed");
  else
    s_log.Information("The client has ended");
  Application::Quit();
  container->Dispose();
  Scenes::Clear();
  return error ? 1 : 0;
}

}  // namespace
}  // namespace game

int main(int count, char** arguments) {
  // The count is checked first, since arguments[1] is null without arguments. Only the first
  // argument is looked at.
  return game::Main(count > 1 && std::string_view(arguments[1]) == "--headless");
}
