// The thread that drives the frame loop, and how others reach it.
#pragma once

#include <functional>

namespace game {

bool IsMainThread();

// In debug builds: ends the program when called on another thread.
#ifdef _GLIBCXX_ASSERTIONS
void AssertMainThread();
#else
inline void AssertMainThread() {}
#endif

// Runs the function on the main thread at the beginning of the next frame. From any thread.
void PostToMainThread(std::function<void()> function);

// Runs the function on the main thread and waits until it has run; a failure comes back to the caller, and so does the
// end of the program. On the main thread it runs at once.
void SendToMainThread(std::function<void()> function);

}  // namespace game
