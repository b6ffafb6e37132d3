/*
 * Takes the difference between two readings of the calling thread's processor clock around a piece
 * of work, prints a measured time, and compares it with the usual one in judged builds.
 */
#include "client/testing/own_work.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <ctime>

namespace game {
namespace {

// Tests themselves are never optimised. This file is compiled as the client is.
#if defined(__OPTIMIZE__) && !__has_feature(address_sanitizer)
constexpr bool kIsJudged = true;
#else
constexpr bool kIsJudged = false;
#endif
constexpr int kRoom = 10;

Milliseconds ThreadTime() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

}  // namespace

Milliseconds OwnWork(const std::function<void()>& work) {
  const auto start = ThreadTime();
  work();
  return ThreadTime() - start;
}

void ExpectQuick(const std::string& what, Milliseconds measured, Milliseconds usual) {
  std::printf("%s took %.1f ms\n", what.c_str(), measured.count());
  // A usual 2 ms allows anything below 20 ms; 20 itself fails.
  if (kIsJudged) EXPECT_LT(measured.count(), kRoom * usual.count()) << what;
}

}  // namespace game
