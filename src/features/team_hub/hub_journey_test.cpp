// From the main menu to the battle.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "battle/contracts/battle_loading_screen.h"
#include "battle/contracts/battle_mode_provider.h"
#include "client/testing/battle_journey.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"

namespace game::team_hub {
namespace {

using namespace std::chrono_literals;
using battle::BattleMode;

class HubJourney : public BattleJourney, public ::testing::WithParamInterface<bool> {
 protected:
  void StartAtModes(Options options) {
    options.isPhone = GetParam();
    Start(std::move(options));
    Click("BattleButton");
  }

  void ExpectBattle(BattleMode mode) {
    Expect("Opponents/UpFirst");
    ExpectGone("LoadingScreenUIWindow");
    EXPECT_EQ(Battle()->BattleMode, mode);
  }

  static std::shared_ptr<battle::IBattleModeProvider> Battle() {
    return BattleServices::Get<battle::IBattleModeProvider>();
  }
};

INSTANTIATE_TEST_SUITE_P(, HubJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(HubJourney, ARecruitChoosesAMapAndFightsOnIt) {
  StartAtModes({});
  Expect("TwoAgainstTwo/Unavailable", "50/200");
  EXPECT_FALSE(Find("Ranked"));
  Click("OneAgainstOne/Available");
  Expect("PreferredMapName", "Random map");
  Click("MapSelectionButton");
  Expect("NeededRatingForReward", "50/150");
  Click("MapElement/Deselected");
  Picture("MapSelection");
  Close();
  Expect("PreferredMapName", "Coastlane");

  Restart();
  Click("BattleButton");
  Expect("OneAgainstOne", "Coastlane");
  Click("OneAgainstOne/Available");
  Hover("StartBattleButton");
  Picture("Hub");
  Click("StartBattleButton", 2);
  Expect("Search/ModeText", "One against one");
  Wait(500ms);
  Picture("Search");
  Expect("Found");
  Wait(1200ms);
  Picture("Found");
  Expect("Opponents/UpFirst");
  Wait(1500ms);
  Picture("Versus");
  ExpectGone("LoadingScreenUIWindow");
  EXPECT_EQ(Battle()->CurrentMapName, "Coastlane");
}

}  // namespace
}  // namespace game::team_hub
