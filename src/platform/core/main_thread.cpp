#include "platform/core/main_thread.h"

#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <future>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "platform/core/call_safely.h"
#include "platform/core/posts.h"

namespace game {
namespace {

const std::thread::id s_mainThread = std::this_thread::get_id();  // the one that loads the program

std::mutex s_mutex;
std::condition_variable s_posted;
std::vector<std::function<void()>> s_posts;
bool s_isClosed = false;

}  // namespace

bool IsMainThread() { return std::this_thread::get_id() == s_mainThread; }

#ifdef _GLIBCXX_ASSERTIONS
void AssertMainThread() {
  if (IsMainThread()) return;
  std::fputs("Tasks run on the main thread only: post to it.\n", stderr);
  std::abort();
}
#endif

void PostToMainThread(std::function<void()> function) {
  const std::lock_guard lock(s_mutex);
  if (s_isClosed) return;
  s_posts.push_back(std::move(function));
  s_posted.notify_one();
}

void SendToMainThread(std::function<void()> function) {
  if (IsMainThread()) return function();
  auto task = std::make_shared<std::packaged_task<void()>>(std::move(function));
  auto done = task->get_future();
  PostToMainThread([task = std::move(task)] { (*task)(); });  // the post alone owns it: dropped, it ends the wait
  done.get();
}

namespace detail {

void ClosePosts() {
  std::vector<std::function<void()>> dropped;
  const std::lock_guard lock(s_mutex);
  dropped.swap(s_posts);
  s_isClosed = true;
}

void RunPosts() {
  std::vector<std::function<void()>> posts;
  {
    const std::lock_guard lock(s_mutex);
    posts.swap(s_posts);
  }
  for (const auto& post : posts) CallSafely(post);
}

void WaitForPost(std::chrono::nanoseconds longest) {
  std::unique_lock lock(s_mutex);
  s_posted.wait_for(lock, longest, [] { return !s_posts.empty(); });
}

}  // namespace detail
}  // namespace game
