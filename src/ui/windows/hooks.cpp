/*
 * Runs window code without letting it hold up its caller for ever. RunHook counts the hook as
 * running and waits for it through WaitPatiently, which gives up after ten seconds. Succeeds waits
 * without a limit and turns a failure into false.
 */
#include "ui/windows/hooks.h"

#include <chrono>

#include "framework/logging/log_manager.h"
#include "platform/tasks/combine.h"

namespace game {
namespace {

constexpr auto kLongestWait = std::chrono::seconds(10);

const LoggerOf<class UIWindow> s_log;

// A count, not a flag, as hooks can overlap: when one ends, IsInHook stays true for the other.
int s_running = 0;

struct RunningHook {
  RunningHook() { ++s_running; }
  ~RunningHook() { --s_running; }
  RunningHook(const RunningHook&) = delete;
};

}  // namespace

Task<> WaitPatiently(Task<> step) {
  if (!step.IsDone()) {
    const auto limited = WithTimeout(step, kLongestWait);
    co_await limited.Ended();
    if (!step.IsDone()) {
      if (limited.Status() == TaskStatus::Cancelled) co_await limited;  // the program ends
      s_log.Error(limited.Error(), "A window keeps the interface waiting: it goes on without it");
      co_return;
    }
  }
  // The step is done here, so this only passes on its exception, if there is one.
  co_await step;
}

Task<bool> Succeeds(Task<> step, std::string window) {
  co_await step.Ended();
  const auto error = step.Error();
  if (error && !IsCausedByCancellation(error)) s_log.Error(error, "[{0}] failed", window);
  co_return !error;
}

Task<> RunHook(std::function<Task<>()> hook) {
  const RunningHook running;
  co_await WaitPatiently(hook());
}

bool IsInHook() { return s_running > 0; }

}  // namespace game
