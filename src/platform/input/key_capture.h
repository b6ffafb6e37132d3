// Lets the player choose a key for a binding:
//
//   if (const auto path = co_await CaptureKey({.excluded = {Key::F10}, .timeout = 5s}, token))
//     action.ApplyBindingOverride(index, *path);
#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"
#include "platform/ui/keyboard.h"

namespace game {

struct KeyCaptureOptions {
  std::vector<Key> excluded;
  Key cancelKey = Key::Escape;
  std::chrono::nanoseconds timeout = std::chrono::seconds(5);
  // The capture goes on for so long after a key; a further key in that time takes its place.
  std::chrono::nanoseconds waitForAnother = std::chrono::milliseconds(100);
};

// The path of the key that the player presses. Nullopt after the cancel key, the timeout or a cancellation of the
// token. Meanwhile keys start no actions.
Task<std::optional<std::string>> CaptureKey(KeyCaptureOptions options, CancellationToken token = {});
bool IsCapturingKey();

}  // namespace game
