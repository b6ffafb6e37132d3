// How the interface waits for the windows' own code, which may take for ever.
#pragma once

#include <functional>

#include "platform/tasks/task.h"

namespace game {

// Ends with the step; one that takes too long is left to itself, with an error in the log.
Task<> WaitPatiently(Task<> step);

// The same for code that may ask for windows itself: what that waits for must not wait for it.
Task<> RunHook(std::function<Task<>()> hook);
bool IsInHook();

}  // namespace game
