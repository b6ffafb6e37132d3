// The data folder of a client that a test ends by force, in a process of its own:
//
//   EXPECT_EXIT(PlayUntilKilled(), ::testing::KilledBySignal(SIGKILL), "");
//
// That process begins the test anew, and gets the folder that the first one has made.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <optional>

#include "platform/testing/temporary_folder.h"

namespace game {

class FolderOfKilledClient {
 public:
  FolderOfKilledClient() {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    if (!std::getenv(kVariable)) setenv(kVariable, _own.emplace().Path().c_str(), /*replace=*/1);
  }
  ~FolderOfKilledClient() {
    if (_own) unsetenv(kVariable);
  }

  std::filesystem::path Path() const { return std::getenv(kVariable); }

 private:
  static constexpr auto kVariable = "GAME_FOLDER_OF_KILLED_CLIENT";
  std::optional<TemporaryFolder> _own;
};

}  // namespace game
