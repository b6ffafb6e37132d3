/*
 * Feeds MemoryWatch a file of its own with changing amounts and counts the warnings.
 */
#include "platform/device/memory_watch.h"

#include <gtest/gtest.h>

#include <fstream>

#include "platform/device/application.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

TEST(MemoryWatchTest, TellsOnceOfEachShortage) {
  const TemporaryFolder folder;
  const auto file = folder.Path() / "meminfo";
  int warnings = 0;
  const auto listening = Application::LowMemory().Subscribe([&] { ++warnings; });
  MemoryWatch watch(file);
  // The file doesn't exist yet, which must not count as a shortage.
  watch.Check();
  // Of 1000 kB, less than 50 is low and more than 100 is enough. So 90 doesn't arm the warning
  // again, but 101 does, and the last 40 is counted.
  for (const auto& [available, expected] : {std::pair(60, 0), {49, 1}, {20, 1}, {90, 1}, {40, 1}, {101, 1}, {40, 2}}) {
    std::ofstream(file) << "MemTotal:       1000 kB\nMemFree:          10 kB\nMemAvailable:    " << available
                        << " kB\n";
    watch.Check();
    EXPECT_EQ(warnings, expected) << available;
  }
}

}  // namespace
}  // namespace game
