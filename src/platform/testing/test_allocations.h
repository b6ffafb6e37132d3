// Counts the calls of the system's allocator, for tests. Replaces operator new: one file of a program includes it.
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <new>

#ifdef __clang__
#define GAME_HAS_SANITIZER (__has_feature(address_sanitizer) || __has_feature(thread_sanitizer))
#else
#define GAME_HAS_SANITIZER 0
#endif

namespace game {

inline thread_local int s_allocations = 0;
inline std::atomic<std::int64_t> s_liveAllocations = 0;  // of all threads

class AllocationTest : public ::testing::Test {
 protected:
  void SetUp() override {
    if (GAME_HAS_SANITIZER) GTEST_SKIP() << "The sanitizer has its own allocator, and keeps no frames.";
  }

  // How often the work asks for memory in a hundred rounds, after it has had three to get warm.
  template <class Work>
  static int AllocationsOnceWarm(Work work) {
    for (int i = 0; i < 3; ++i) work();
    const auto before = s_allocations;
    for (int i = 0; i < 100; ++i) work();
    return s_allocations - before;
  }
};

}  // namespace game

#if !GAME_HAS_SANITIZER

// NOLINTBEGIN(misc-definitions-in-headers): these can't be inline
void* operator new(std::size_t size) {
  ++game::s_allocations;
  game::s_liveAllocations.fetch_add(1, std::memory_order_relaxed);
  if (void* const memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept {
  if (memory) game::s_liveAllocations.fetch_sub(1, std::memory_order_relaxed);
  std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept { operator delete(memory); }
// NOLINTEND(misc-definitions-in-headers)

#endif
