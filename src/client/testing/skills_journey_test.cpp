// Skills of units, from the screen with a card's places for them on.
#include <gmock/gmock.h>

#include <set>

#include "backend/backend.h"
#include "client/testing/call_timeout.h"
#include "client/testing/journey.h"
#include "client/testing/seen_objects.h"
#include "features/skills/management.h"
#include "framework/locators/global_services.h"
#include "framework/state_machine/state_runner.h"
#include "meta/server/meta_server.h"
#include "platform/scene/game_object.h"
#include "platform/ui/image.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game::skills {
namespace {

using namespace std::chrono_literals;

class SkillsJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInMenu(const std::string& player = "veteran") {
    Start({.player = player, .isPhone = GetParam()});
    Expect("MetaMainUIWindow");
  }

  // As the unit's screen does.
  void OpenSkills(const std::string& cardId) {
    const auto services = GlobalServices::Get<Resolver>();
    const auto keeper = services->Resolve<UnitSkillViewModelKeeper>();
    // A failed assertion leaves just this helper, not the test that called it.
    ASSERT_TRUE(keeper->TryUpdateSkillViewModels(cardId));
    // The screen's run is not awaited, so the test can go on and work the screen while it is open.
    GlobalServices::Get<IStateRunner>()
        ->RunControllerToDispose(GoTo<ISkillManagementState>(services, {keeper->InitializedCard(), keeper}))
        .Forget();
    Expect("SkillManagementView");
  }

  // On the way that a player takes, on which the game can end quietly.
  void OpenSkillsOfUnit() {
    ExpectMenu();
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, "usa_infantry", false, "");
    Click("Skills/ManageButton");
  }

  // Stops right after the payment is confirmed, so that a test can watch what happens before the
  // list closes. The slot is the path of a place such as "SkillViews1", the trigger is the text
  // shown in the dropdown. No buff is picked: its dropdown is opened merely to see that opening
  // the triggers closes it.
  void ConfirmSkill(const std::string& slot, const std::string& trigger) {
    Click(slot + "/Choose");
    Click("BuffsDropdown/DropdownButton");
    Expect("BuffsDropdown/Chosen");
    Click("TriggersDropdown/DropdownButton");
    Expect("TriggersDropdown/Chosen");
    ExpectGone("BuffsDropdown/Chosen");
    ClickText(trigger);
    Click("ItemsScrollView/BuyButton", 2);
    Click("ConfirmPopupUIWindow/AcceptGreen");
  }
  // Waits until the list is gone, because callers read the balance or click on the screen below
  // straight afterwards.
  void BuySkill(const std::string& slot, const std::string& trigger) {
    ConfirmSkill(slot, trigger);
    ExpectGone("AvailableSkillsView");
  }

  // Slots count from 0 here but from 1 on the screen: slot 0 is "SkillViews1". A missing card or
  // an empty slot gives an empty skill, so an empty id means that nothing is there.
  static Skill SkillOf(const std::string& cardId, int slot) {
    const auto profile = MetaServer::Profile();
    return profile->inventory->cards.Get(cardId).OrEmpty().skillBySlot.Get(slot).OrEmpty();
  }
  // Reads the current balance at every call. To check a price, keep the value from before the
  // payment.
  static std::int64_t Points() { return MetaServer::Profile()->GetCurrencyAmount(SkillCurrency); }
  static const protomodel::skill::SkillsSettings& Prices() { return *MetaServer::Config()->skillCollection->settings; }
};

// Runs each parameterized test twice, with the layout for a phone and the one for a desktop.
INSTANTIATE_TEST_SUITE_P(, SkillsJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(SkillsJourney, ASkillIsBoughtAndRaisedOnItsOwnCard) {
  StartInMenu();
  const auto points = Points();
  OpenSkills("usa_infantry");
  BuySkill("SkillViews1", "While retreating");
  Expect("SkillViews1/NameText", "Fast retreat");
  EXPECT_EQ(Points(), points - Prices().skillBuyCost);

  // Two raises take the new skill from level 1 to level 3.
  Click("SkillViews1/UpgradeLevelButton");
  Click("SkillViews1/UpgradeLevelButton");
  Expect("SkillViews1/BigLevelText", "Level 3/5");
  Click("SkillViews1/UpgradeRarityButton");
  Expect("SkillRarityUpgradeView");
  Click("CurrentRaritySkillView/UpgradeRarityButton", 2);
  Wait(3s);
  Close();
  ExpectGone("SkillRarityUpgradeView");
  Expect("SkillViews1/RarityText", "Uncommon skill");
  Wait(1s);
  EXPECT_THAT(Texts("SkillViews1"), ::testing::Contains(::testing::HasSubstr("+"))) << "by the next level";
  Click("SkillViews1/UpgradeLevelButton");
  Close();
  ExpectGone("SkillManagementView");
  // Another card must still offer an empty place, or the skill would have been stored for more
  // than its own card.
  OpenSkills("usa_machine_gun");
  Expect("SkillViews1/Choose");
  Close();

  // From here on the checks use the profile as it is after a restart, not what the open screens
  // remember.
  Restart();
  Expect("MetaMainUIWindow");
  const auto skill = SkillOf("usa_infantry", 0);
  EXPECT_EQ(skill.id, "unit_fast_retreat");
  EXPECT_EQ(skill.level, 4);
  EXPECT_EQ(skill.rarity, 2);
  const auto& common = *Prices().byRarity.At(1);
  const auto& uncommon = *Prices().byRarity.At(2);
  // Raising the rarity keeps the level. The payments are therefore the purchase, common levels 1
  // to 2 and 2 to 3, the rarity, and then level 3 to 4 at the uncommon price.
  EXPECT_EQ(Points(), points - Prices().skillBuyCost - common.upCostByCurrentLevel.At(1) -
                          common.upCostByCurrentLevel.At(2) - common.rarityUpCost -
                          uncommon.upCostByCurrentLevel.At(3));
  EXPECT_TRUE(SkillOf("usa_machine_gun", 0).id.empty());
}

TEST_P(SkillsJourney, ALockedPlacePromisesOnlyWhatTheUnitLacks) {
  StartInMenu();
  OpenSkills("usa_artillery");
  // Collects the sprite names of the enabled images in the locked place. Disabled images are left
  // out, as the player doesn't see them.
  const auto promised = [this] {
    std::set<std::string> icons;
    for (const auto& icon : Expect("SkillViews3/Icons")->GetComponentsInChildren<Image>())
      if (icon->IsEnabled()) icons.insert(icon->GetSprite()->Name());
    return icons;
  };
  const auto before = promised();
  BuySkill("SkillViews1", "While retreating");
  const auto bought = Expect("SkillViews1/Emblem/Icon")->GetComponent<Image>()->GetSprite()->Name();
  // Without this check the next one would also pass if the icon had never been promised.
  EXPECT_TRUE(before.contains(bought));
  EXPECT_FALSE(promised().contains(bought));
}

TEST_P(SkillsJourney, ALockedPlaceNamesItsLevelAlsoWhereTheTableBeginsLater) {
  StartInMenu("recruit");
  AllowError("SkillCount for level");
  protomodel::config::Config later;
  later.cardsSettings = MetaServer::Config()->cardsSettings;
  // Takes levels 1 and 2 out of every rarity's table, so that level 3 is the first with an entry
  // and must be the one named on the locked place.
  for (auto& [rarity, ladder] : later.cardsSettings->byRarity)
    for (const int level : {1, 2}) ladder->skillsByLevel.Remove(level);
  RestartBackend(protomodel::ToJson(later));
  // The screen must not be opened before the client has the shortened table, which is recognized
  // by its eight remaining levels.
  Until([] { return MetaServer::Config()->cardsSettings->byRarity.At(Rarity::Common)->skillsByLevel.size() == 8; });
  OpenSkills("usa_infantry");
  Expect("SkillViews1", "Opens at unit level 3.");
}

TEST_P(SkillsJourney, TheWheelStopsOnTheSkillThatIsKept) {
  StartInMenu();
  OpenSkills("usa_infantry");
  BuySkill("SkillViews1", "While retreating");
  Click("SkillViews1/UpgradeLevelButton");
  // The first round keeps the old skill, the second takes the new one. Both have to end at level
  // 2, the level paid for before the loop.
  for (const bool takesNew : {false, true}) {
    Click("SkillViews1/Replace");
    Click("SpinButton", 2);
    Click("SkipRouletteButton");
    Expect("Reveal");
    // Read between the reveal and the pick, while the drawn skill is still waiting for the
    // player's decision.
    const auto rolled = MetaServer::Profile()->inventory->temporarySkill.OrEmpty().skill.OrEmpty();
    const auto before = SkillOf("usa_infantry", 0);
    ASSERT_FALSE(rolled.id.empty());
    CheckScreen();
    Click(takesNew ? "NewSkillView/Pick" : "OldSkillView/Pick", 2);
    ExpectGone("AvailableSkillsView");
    EXPECT_EQ(SkillOf("usa_infantry", 0).id, takesNew ? rolled.id : before.id);
    EXPECT_EQ(SkillOf("usa_infantry", 0).level, 2) << "is paid for";
  }
}

// The skill is paid for, but a battery may be empty before the player has chosen.
TEST_P(SkillsJourney, AChoiceThatWasCutShortIsMadeLater) {
  StartInMenu();
  OpenSkillsOfUnit();
  BuySkill("SkillViews1", "While retreating");
  Click("SkillViews1/Replace");
  Click("SpinButton");
  Expect("UnitSkillLuckySpinView");
  // Taken after the spin is paid for, so the later difference can hold nothing but the price of
  // the raise.
  const auto points = Points();
  Restart();
  OpenSkillsOfUnit();
  const auto rolled = MetaServer::Profile()->inventory->temporarySkill.OrEmpty().skill.OrEmpty();
  // A raise while the choice is still open: the old skill goes from level 1 to 2, and the drawn
  // skill must take over that level when it is picked.
  Click("SkillViews1/UpgradeLevelButton");
  const auto price = Prices().byRarity.At(Rarity::Common)->upCostByCurrentLevel.At(1);
  Click("SkillViews1/Replace");
  // No spin is clicked here. The wheel has to come by itself, since this draw is already paid for.
  Click("SkipRouletteButton");
  Click("NewSkillView/Pick");
  ExpectGone("AvailableSkillsView");
  EXPECT_EQ(SkillOf("usa_infantry", 0).id, rolled.id);
  EXPECT_EQ(SkillOf("usa_infantry", 0).level, 2);
  EXPECT_EQ(Points(), points - price);

  Click("SkillViews1/Replace");
  Click("SpinButton");
  Click("SkipRouletteButton");
  Click("OldSkillView/Pick");
  ExpectGone("AvailableSkillsView");
  Click("SkillViews1/Replace");
  // That no wheel appears can't be waited for, so it is given two seconds to show up wrongly.
  Wait(2s);
  EXPECT_EQ(TopWindow(), "AvailableSkillsView") << "he has chosen";

  AllowError("Unable to process");
  AllowError("SetSkill failed");
  // A refused spin must leave no open choice behind, so that the next visit shows the list again
  // and not the wheel.
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("SpinButton");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  StandIn().SetTrouble(Backend::Trouble::None);
  Close();
  ExpectGone("AvailableSkillsView");
  Click("SkillViews1/Replace");
  Wait(2s);
  EXPECT_EQ(TopWindow(), "AvailableSkillsView") << "no other skill was paid for";
}

// The backend keeps one drawn skill. The next payment would take its place.
TEST_P(SkillsJourney, AChoiceThatWasCutShortComesBeforeAnyPayment) {
  StartInMenu();
  OpenSkillsOfUnit();
  BuySkill("SkillViews1", "While retreating");
  // The open choice belongs to the first place. It must come up whether the player returns there
  // or goes to the second place to choose a skill.
  for (const std::string place : {"SkillViews1/Replace", "SkillViews2/Choose"}) {
    Click("SkillViews1/Replace");
    Click("SpinButton");
    Expect("UnitSkillLuckySpinView");
    const auto drawn = MetaServer::Profile()->inventory->temporarySkill->skill->id;
    const auto points = Points();
    Restart();
    OpenSkillsOfUnit();
    Click(place);
    // Either the list comes first and its button is pressed, or the wheel is there at once. Both
    // ways are accepted, as long as the points stay the same.
    Until([this] { return PressFirst({"SpinButton"}) || Find("SkipRouletteButton"); }, "the list");
    Click("SkipRouletteButton");
    Click("NewSkillView/Pick");
    ExpectGone("AvailableSkillsView");
    // Slot 0 gets the drawn skill even when the player came through the second place.
    EXPECT_EQ(SkillOf("usa_infantry", 0).id, drawn);
    EXPECT_EQ(Points(), points);
  }
}

TEST_P(SkillsJourney, TheWheelOffersNoSkillThatIsGone) {
  StartInMenu();
  AllowError("Skill config not found");
  // Writes a skill of level 1 and rarity 1 into the backend's profile and returns when the
  // client's profile shows it. Without that wait the next step could still meet the old skill.
  const auto give = [this](const std::string& id) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](auto& profile) {
      auto& skill = profile.inventory->cards.At("usa_infantry")->skillBySlot[0].Set();
      skill.id = id;
      skill.rarity = skill.level = 1;
    });
    Until([&] { return SkillOf("usa_infantry", 0).id == id; });
  };
  // A known skill first, so that the arrow is seen to appear and its later absence means
  // something.
  give("unit_drill");
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, "usa_infantry", false, "");
  Expect("Skills/UpgradeArrow");
  give("gone");
  ExpectGone("Skills/UpgradeArrow");
  Click("Skills/ManageButton");
  // The place offers "Choose" and not "Replace": a skill without a config counts as none.
  Click("SkillViews1/Choose");
  Click("SpinButton");
  Click("SkipRouletteButton");
  Expect("NewSkillView/Pick");
  Wait(1s);
  EXPECT_FALSE(Find("OldSkillView"));
  Click("NewSkillView/Pick");
  ExpectGone("AvailableSkillsView");
  EXPECT_NE(SkillOf("usa_infantry", 0).id, "gone");
}

TEST_P(SkillsJourney, WhoPaysOverASlowLineSeesThatHeWaits) {
  StartInMenu();
  OpenSkills("usa_infantry");
  // Takes the delay off once the waiting screen has been seen, so it has to be set anew before the
  // next call under test.
  const auto expectWaiting = [this] {
    Until([this] { return TopWindow() == "UIWaitingServerWidget"; }, "the waiting screen");
    StandIn().SetTrouble(Backend::Trouble::None);
  };
  StandIn().SetTrouble(Backend::Trouble::Late, protomodel::rpc::RpcMethod::SetSkill);
  // BuySkill would not do here, because it waits for the list to close before the waiting screen
  // could be checked.
  ConfirmSkill("SkillViews1", "While retreating");
  expectWaiting();
  ExpectGone("AvailableSkillsView");
  StandIn().SetTrouble(Backend::Trouble::Late, protomodel::rpc::RpcMethod::BatchSkillUpgrade);
  Click("SkillViews1/UpgradeLevelButton");
  // The wait for the raise is looked for after this click, not after the raise itself.
  Click("SkillViews1/Replace");
  expectWaiting();
  Click("SpinButton");
  Click("SkipRouletteButton");
  StandIn().SetTrouble(Backend::Trouble::Late, protomodel::rpc::RpcMethod::ApplyTemporarySkill);
  Click("NewSkillView/Pick");
  expectWaiting();
  ExpectGone("UnitSkillLuckySpinView");
}

// Each of the three screens ends with the one below it.
TEST_F(Journey, TheGameEndsQuietlyWhileASkillIsChosen) {
  Start({.player = "veteran"});
  ExpectMenu();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, "usa_infantry", false, "");
  Click("Skills/ManageButton");
  Click("SkillViews1/Choose");
  Expect("AvailableSkillsView");
  // Restarts with the unit's screen, its skills and the list all still open.
  Restart();
  ExpectMenu();
}

// The client gives up asking, and sees in the profile that it has worked.
TEST_P(SkillsJourney, ANewSkillIsTakenThoughTheAnswerIsLostAgainAndAgain) {
  // Starts by hand, because StartInMenu has no way to replace the settings. With a call timeout of
  // 1, lost answers are given up early.
  Start({.player = "veteran", .isPhone = GetParam(), .services = [this](ContainerBuilder& builder) {
           builder.RegisterInstance(WithCallTimeout(Settings(), 1));
         }});
  Expect("MetaMainUIWindow");
  OpenSkills("usa_infantry");
  BuySkill("SkillViews1", "While retreating");
  Click("SkillViews1/Replace");
  Click("SpinButton");
  Click("SkipRouletteButton");
  AllowError("");
  // Only the call that takes the skill stays unanswered, and this is never lifted. The wheel must
  // close all the same.
  StandIn().SetTrouble(Backend::Trouble::Silent, protomodel::rpc::RpcMethod::ApplyTemporarySkill);
  Click("NewSkillView/Pick");
  ExpectGone("UnitSkillLuckySpinView");
  EXPECT_FALSE(Find("UIWidgetPopupSomethingWentWrong"));
}

TEST_P(SkillsJourney, WhatTheBackendRefusesIsntShownAsDone) {
  StartInMenu();
  OpenSkills("usa_infantry");
  BuySkill("SkillViews1", "While retreating");
  const auto points = Points();
  AllowError("Unable to process");
  AllowError("SetSkill failed");
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("SkillViews1/UpgradeLevelButton");
  // Gives a wrongly shown level time to appear before the old one is checked.
  Wait(1s);
  Expect("SkillViews1/BigLevelText", "Level 1/5");
  StandIn().SetTrouble(Backend::Trouble::None);
  EXPECT_EQ(Points(), points);
}

TEST_P(SkillsJourney, WhoCannotPayForPointsInTheBankComesToTheShop) {
  StartInMenu();
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    // With the tokens at zero too, the points can't be bought either, which is what leads on to
    // the shop.
    profile.currencies[SkillCurrency] = profile.currencies[protomodel::common::CurrencyId::Tokens] = 0;
  });
  Until([] { return Points() == 0; }, "the new balances");
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, "usa_infantry", false, "");
  Click("Skills/ManageButton");
  Click("SkillViews1/Choose");
  Click("SpinButton", 2);
  Click("BuyCurrencyWindow/Buy", 2);
  Expect("ShopUIWindow");
  // The shop has to stay on top and not be covered by a screen that closes or opens late.
  Wait(2s);
  EXPECT_EQ(TopWindow(), "ShopUIWindow");
  // Behind the shop lies the unit's screen: the skill screens must have closed on the way.
  Close();
  Expect("UnitInfoUIWindow");
}

// The purchase is asked for again and again for some seconds. Only after that is it given up, and the player told.
TEST_P(SkillsJourney, APurchaseOutlastsAShortRefusal) {
  StartInMenu();
  const auto points = Points();
  OpenSkills("usa_infantry");
  StandIn().SetTrouble(Backend::Trouble::Refused);
  // The purchase is confirmed while the backend refuses, and the refusal ends after a second and a
  // half, before the client gives up.
  ConfirmSkill("SkillViews1", "While retreating");
  Wait(1500ms);
  StandIn().SetTrouble(Backend::Trouble::None);
  ExpectGone("AvailableSkillsView");
  EXPECT_FALSE(Find("UIWidgetPopupSomethingWentWrong"));
  EXPECT_EQ(SkillOf("usa_infantry", 0).id, "unit_fast_retreat");
  // However often it was asked for, the skill must be paid for once.
  EXPECT_EQ(Points(), points - Prices().skillBuyCost);
}

}  // namespace
}  // namespace game::skills
