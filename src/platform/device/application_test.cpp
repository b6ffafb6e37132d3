/*
 * Checks that a player's data folder, once it has been set, exists with full rights for its owner
 * and none for others. The earlier folder is put back, since the setting is static.
 */
#include "platform/device/application.h"

#include <gtest/gtest.h>

#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

TEST(ApplicationTest, OtherUsersStayOutOfAPlayersFolder) {
  const TemporaryFolder folder;
  const auto earlier = Application::PersistentDataFolder();
  Application::SetPersistentDataFolder(folder.Path() / "data");
  EXPECT_EQ(status(Application::PersistentDataFolder()).permissions(), std::filesystem::perms::owner_all);
  Application::SetPersistentDataFolder(earlier);
}

}  // namespace
}  // namespace game
