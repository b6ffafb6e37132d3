/*
 * Waits for a key by listening to Keyboard::Presses, while a count of running captures lets
 * IsCapturingKey answer.
 */
#include "platform/input/key_capture.h"

#include <algorithm>

#include "platform/input/input_control.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

int s_captures = 0;

}  // namespace

Task<std::optional<std::string>> CaptureKey(KeyCaptureOptions options, CancellationToken token) {
  ++s_captures;
  // Lowers the count however the coroutine ends, even if it is destroyed while it waits.
  const Subscription counted([] { --s_captures; });

  std::optional<std::string> path;
  bool isRefused = false;
  auto end = GameTime::SinceStart() + options.timeout;
  const auto listening = Keyboard::Presses().Subscribe([&](Key key) {
    if (key == options.cancelKey) {
      isRefused = true;
    } else if (std::ranges::count(options.excluded, key) == 0 && !PathOf(key).empty()) {
      path = PathOf(key);
      // The new end replaces the timeout: with a wait of 100 ms, a key at 0.2 s ends the capture
      // at 0.3 s.
      end = GameTime::SinceStart() + options.waitForAnother;
    }
  });
  co_await WaitUntil([&] { return isRefused || token.IsCancelled() || GameTime::SinceStart() >= end; });
  co_return isRefused || token.IsCancelled() ? std::nullopt : path;
}

bool IsCapturingKey() { return s_captures > 0; }

}  // namespace game
