// For screens that must not hold the picture up: how much work they give to the thread that draws.
#pragma once

#include <chrono>
#include <functional>
#include <string>

namespace game {

using Milliseconds = std::chrono::duration<double, std::milli>;

// The processor's time that the work takes of this thread. Waiting on a busy machine doesn't count.
Milliseconds OwnWork(const std::function<void()>& work);

// Writes down what was measured, and in the optimised build expects it to be of the usual size. A slow or busy machine
// takes several times as long, and still passes; work that grows with a long list takes far more than that.
void ExpectQuick(const std::string& what, Milliseconds measured, Milliseconds usual);

}  // namespace game
