/*
 * Tries the file functions on real folders: what a replacement clears away, what a broken JSON
 * file reports, and which links a walk follows.
 */
#include "platform/storage/files.h"

#include <gmock/gmock.h>

#include <chrono>
#include <fstream>
#include <nlohmann/json.hpp>

#include "platform/core/errors.h"
#include "platform/storage/files_below.h"
#include "platform/storage/json_file.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

using ::testing::AllOf;
using ::testing::HasSubstr;

TEST(FilesTest, WhatAKilledProgramWasWritingGoesWithAWriteOfTheNextDay) {
  const TemporaryFolder folder;
  const auto leftover = folder.Path() / "settings.json.12345-7.tmp";
  const auto foreign = folder.Path() / "report.12345.tmp";
  const auto beingWritten = folder.Path() / "other.json.12345-7.tmp";  // on another computer, for example
  for (const auto& file : {leftover, foreign, beingWritten}) std::ofstream(file) << "half";
  // 25 hours is past the 24 after which a leftover may go. The foreign file is as old, but its
  // name lacks the count.
  for (const auto& file : {leftover, foreign}) last_write_time(file, last_write_time(file) - std::chrono::hours(25));
  // The first replacement in this folder, which sets off the clearing. The ages have to be set
  // before it.
  ReplaceFile(folder.Path() / "settings.json", "new");
  EXPECT_FALSE(exists(leftover));
  EXPECT_TRUE(exists(foreign));
  EXPECT_TRUE(exists(beingWritten));
  EXPECT_EQ(ReadFile(folder.Path() / "settings.json"), "new");
}

TEST(FilesTest, AMistakeIsToldWithItsFile) {
  const TemporaryFolder folder;
  ReplaceFile(folder.Path() / "tank.json", R"({"speed": 3 "armour": 5})");
  try {
    ReadJsonFile(folder.Path() / "tank.json");
    FAIL();
  } catch (const FormatException& error) {
    // The comma after 3 is missing. The string "armour" fills columns 13 to 20, and the mistake is
    // told at its end.
    EXPECT_THAT(error.Message(), AllOf(HasSubstr("tank.json"), HasSubstr("line 1, column 20")));
  }
}

TEST(FilesTest, LinksToFoldersAreFollowedButNeverInCircles) {
  const TemporaryFolder folder, elsewhere;
  create_directories(elsewhere.Path() / "Maps/Small");
  std::ofstream(elsewhere.Path() / "Maps/Small/Map.json") << "{}";
  create_directory_symlink(elsewhere.Path() / "Maps", folder.Path() / "Maps");
  // Closes the circle: Maps/Small/Back leads to the folder where the walk began.
  create_directory_symlink(folder.Path(), elsewhere.Path() / "Maps/Small/Back");
  // Its target is missing, so it counts neither as a file nor as a folder.
  create_directory_symlink(folder.Path() / "nowhere", folder.Path() / "Broken");
  EXPECT_EQ(FilesBelow(folder.Path()), std::vector{folder.Path() / "Maps/Small/Map.json"});
}

}  // namespace
}  // namespace game
