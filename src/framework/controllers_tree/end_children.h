// A controller that has its result while others still run on top of it can't be stopped before they are:
//
//   co_return co_await EndChildrenAfter(WithCancellation(_result.Task(), token), children, &_running);
//
// It isn't for a controller with sub-controllers: they are its children too, and run until its result is there.
#pragma once

#include "framework/controllers_tree/controllers_tree.h"
#include "platform/tasks/frame_loop.h"

namespace game {

// Cancels what the children run with, and waits until they have ended. One that takes no notice is left behind.
Task<> EndChildren(ChildrenPtr children, CancellationTokenSource* running);

template <class T>
Task<T> EndChildrenAfter(Task<T> result, ChildrenPtr children, CancellationTokenSource* running) {
  co_await result.Ended();
  co_await EndChildren(std::move(children), running);
  co_return co_await result;
}

}  // namespace game
