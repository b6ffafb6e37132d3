// The terminal shows warnings and errors alone, so an ordinary player's stays empty.
#include <gmock/gmock.h>

#include <sstream>

#include "client/terminal.h"
#include "client/testing/online_journey.h"
#include "client/testing/rewards.h"
#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "platform/core/cancellation.h"
#include "ui/visual/item_looks.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using ::testing::IsEmpty;
using namespace std::chrono_literals;

class QuietRun : public OnlineJourney {
 protected:
  // Picks the warnings and errors out of the whole log by how a line starts. The space belongs to
  // the prefix, so a line that begins with a longer word doesn't count. What IsUsualWarning
  // accepts is left out.
  std::vector<std::string> WhatTheTerminalShows() const {
    std::vector<std::string> lines;
    std::istringstream log(Log());
    for (std::string line; std::getline(log, line);)
      if ((line.starts_with("WARNING ") || line.starts_with("ERROR ")) && !IsUsualWarning(line)) lines.push_back(line);
    return lines;
  }
};

TEST_F(QuietRun, AnEveningWithABattleAndSomeShopping) {
  Start({.player = "climber", .hasPopups = true});
  Click("DailyRewardsUIWindow/CollectButton");
  TakeRewards(*this, "DailyRewardsUIWindow");
  Click("DailyRewardsUIWindow/Back");
  Expect("MetaMainUIWindow");
  StartBattle(battle::BattleMode::PvpMode1X1);
  Win();
  ExpectLobby();
  // Each screen has to replace the lobby and give it back, so the next button can be clicked.
  for (const std::string screen : {"ShopButton", "TroopsButton", "BattlePassButton", "SettingsButton"}) {
    Click(screen);
    ExpectGone("MetaMainUIWindow");
    Close();
    Expect("MetaMainUIWindow");
  }
  // Restarting also brings what the client logs while it ends into the check.
  Restart();
  Expect("MetaMainUIWindow");
  EXPECT_THAT(WhatTheTerminalShows(), IsEmpty());
}

// Newcomers have none until their first battle is over.
TEST_F(QuietRun, TheMenuHasNoNews) {
  Start({.config = R"({"customPopupTriggers": {"news": {"isMainPopup": true}}})"});
  ExpectMenu();
  EXPECT_THAT(WhatTheTerminalShows(), IsEmpty());
}

TEST_F(QuietRun, AMatch) {
  StartClient();
  AddPerson(battle::BattleMode::PvpMode1X1);
  Meet(battle::BattleMode::PvpMode1X1);
  // Without a connection the empty terminal would say nothing about a match.
  EXPECT_TRUE(IsOnline());
  EXPECT_THAT(WhatTheTerminalShows(), IsEmpty());
}

TEST_F(QuietRun, AScreenIsLeftBeforeItsPictureArrives) {
  Start();
  CancellationTokenSource screen;
  VisualConfigUtils::LoadAddressedSprite(GlobalServices::Get<IAssetProvider>(), "model:usa_heavy_tank", screen.Token())
      .Forget();
  // The load is cancelled right after its start, and nobody waits for its result. Being cancelled
  // isn't an error and mustn't be logged as one, not even during the second that follows.
  screen.Cancel();
  Wait(1s);
  EXPECT_THAT(WhatTheTerminalShows(), IsEmpty());
}

TEST_F(QuietRun, TheClientIsClosedOnAnyScreen) {
  // Each way starts in the lobby, and the last step names the screen on which the client is
  // closed.
  const std::vector<std::string> ways[] = {
      {"ShopButton"},
      {"BattlePassButton", "BuyBattlePassButton"},
      {"BattleButton", "Training/Available"},
      {"BattleButton", "OneAgainstOne/Available", "UpPlayerView/EditDeck"},
      {"BattleButton", "OneAgainstOne/Available", "StartBattleButton"},
  };
  Start({.player = "veteran"});
  for (const auto& way : ways) {
    for (const auto& step : way) Click(step);
    // The last window has to be open before the restart, or the client would be closed on the way
    // there.
    Until([] { return !UIService::IsBusy(); });
    Restart();
    ASSERT_THAT(WhatTheTerminalShows(), IsEmpty()) << way.back();
  }
  // Closing the lobby itself asks for confirmation, and the client is then ended with that
  // question still open.
  Close();
  Expect("ConfirmPopupUIWindow");
  Restart();
  EXPECT_THAT(WhatTheTerminalShows(), IsEmpty());
}

}  // namespace
}  // namespace game
