// Waits for hooks, which are the windows' own code and may take for ever.
#pragma once

#include <functional>
#include <string>

#include "platform/tasks/task.h"

namespace game {

// Ends with the step; one that takes too long is left to itself, with an error in the log.
Task<> WaitPatiently(Task<> step);

// Waits for a step of the named window that may fail without keeping the rest from happening; a failure is logged.
Task<bool> Succeeds(Task<> step, std::string window);

// Waits patiently for code that may ask for windows itself. Such a request must not wait for the hook.
Task<> RunHook(std::function<Task<>()> hook);
bool IsInHook();  // from its beginning to its end, also while it waits

}  // namespace game
