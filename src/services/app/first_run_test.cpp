/*
 * Checks the first-run rule around its one-minute limit, and that the game's content carries build
 * notes.
 */
#include <gtest/gtest.h>

#include "framework/testing/fake_clock.h"
#include "platform/core/format.h"
#include "platform/device/application.h"
#include "platform/storage/player_prefs.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/runtime/json.h"
#include "services/app/app_version_text_provider.h"
#include "services/app/build_info.h"
#include "services/app/first_run.h"

namespace game {
namespace {

TEST(LaunchTest, TheFirstRunIsThatOfANewAccountOnANewDevice) {
  const TemporaryFolder folder;
  const FakeClock clock(1'000'000'000);
  // Ages are in milliseconds. 59,999 and 60,000 sit on either side of the limit, which itself no
  // longer counts as new.
  for (const auto& [age, isFirst] : {std::pair{30'000, true}, {59'999, true}, {60'000, false}, {3'600'000, false}}) {
    // Each age gets a store of its own; otherwise the mark left by the first case would make the
    // later ones false.
    PlayerPrefs::Open(folder.Path() / std::to_string(age));
    const auto profile =
        std::make_shared<protomodel::player::Profile>(protomodel::FromJson<protomodel::player::Profile>(
            Format(R"({{"info": {{"created": {0}}}}})", clock.device - age)));
    FirstRunChecker checker([&] { return profile; }, GlobalServices::Get<ITimeService>());
    EXPECT_EQ(checker.IsFirstRun(), isFirst) << age;
    // The second call finds the mark, so it is false even for a new account.
    EXPECT_FALSE(checker.IsFirstRun()) << age;
  }
}

TEST(LaunchTest, TheBuildIsKnown) {
  Assets::UseFolder(Application::ContentFolder());
  EXPECT_FALSE(DevSettingsProvider().GetBuildInfo().BuildPresetName.empty());
  EXPECT_EQ(AppVersionTextProvider::Version(), "v1.0.0 ()");  // no build number lies beside the content
}

}  // namespace
}  // namespace game
