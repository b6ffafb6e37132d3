#include "platform/storage/files.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <nlohmann/json.hpp>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/storage/files_below.h"
#include "platform/storage/json_file.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

using ::testing::AllOf;
using ::testing::HasSubstr;

TEST(FilesTest, WhatAKilledProgramWasWritingGoesWithTheNextWrite) {
  const TemporaryFolder folder;
  const auto killed = fork();
  if (killed == 0) _exit(0);
  ASSERT_EQ(waitpid(killed, nullptr, 0), killed);
  const auto leftover = folder.Path() / Format("settings.json.{0}-7.tmp", killed);
  const auto beingWritten = folder.Path() / Format("other.json.{0}-7.tmp", getppid());
  const auto foreign = folder.Path() / Format("report.{0}.tmp", killed);
  for (const auto& file : {leftover, beingWritten, foreign}) std::ofstream(file) << "half";
  ReplaceFile(folder.Path() / "settings.json", "new");
  EXPECT_FALSE(exists(leftover));
  EXPECT_TRUE(exists(beingWritten));
  EXPECT_TRUE(exists(foreign));
  EXPECT_EQ(ReadFile(folder.Path() / "settings.json"), "new");
}

TEST(FilesTest, AMistakeIsToldWithItsFile) {
  const TemporaryFolder folder;
  ReplaceFile(folder.Path() / "tank.json", R"({"speed": 3 "armour": 5})");
  try {
    ReadJsonFile(folder.Path() / "tank.json");
    FAIL();
  } catch (const FormatException& error) {
    EXPECT_THAT(error.Message(), AllOf(HasSubstr("tank.json"), HasSubstr("line 1, column 20")));
  }
}

TEST(FilesTest, LinksToFoldersAreFollowedButNeverInCircles) {
  const TemporaryFolder folder, elsewhere;
  create_directories(elsewhere.Path() / "Maps/Small");
  std::ofstream(elsewhere.Path() / "Maps/Small/Map.json") << "{}";
  create_directory_symlink(elsewhere.Path() / "Maps", folder.Path() / "Maps");
  create_directory_symlink(folder.Path(), elsewhere.Path() / "Maps/Small/Back");
  create_directory_symlink(folder.Path() / "nowhere", folder.Path() / "Broken");
  EXPECT_EQ(FilesBelow(folder.Path()), std::vector{folder.Path() / "Maps/Small/Map.json"});
}

}  // namespace
}  // namespace game
