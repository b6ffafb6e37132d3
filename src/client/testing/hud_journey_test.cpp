/*
 * Starts a battle first in the desktop layout and then in the phone one, and checks that a card
 * issues exactly one recruit command, though the phone takes two clicks.
 */
#include "client/testing/battle_journey.h"
#include "simulation/squads/commands.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using HudJourney = BattleJourney;

TEST_F(HudJourney, ACardRecruitsItsSquad) {
  for (const bool isPhone : {false, true}) {
    Start({.isPhone = isPhone});
    StartBattle();
    Click("usa_infantry/Card");
    if (isPhone) Click("usa_infantry/Card");
    Wait(1s);
    EXPECT_EQ(Commands<simulation::RecruitSquadCommand>().size(), 1u);
    Picture(isPhone ? "phone" : "desktop");
    LeaveBattle();
  }
}

}  // namespace
}  // namespace game
