// The troops: decks, generals and what the backend keeps of them.
#include <gmock/gmock.h>

#include <algorithm>

#include "backend/backend.h"
#include "client/testing/battle_journey.h"
#include "client/testing/journey.h"
#include "client/testing/own_work.h"
#include "client/testing/seen_objects.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/rpc/rpcBase.proto.h"
#include "protomodel/runtime/json.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/recruitment.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::cards::Nation;
using ::testing::AnyOf;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::Not;

// The name under which TopWindow reports the open troops, and also what Expect waits for.
constexpr auto kTroops = "MetaCardsUIWindow";

// Reads the deck from the profile that the client holds, not from the screen. The preset counts
// from 0, so "Deck 2" on the screen is preset 1 here. The cards keep the order of their places,
// which lets a test compare them with ElementsAre.
std::vector<std::string> DeckOf(Nation nation, int preset) {
  const auto profile = MetaServer::Profile();
  const auto& deck = *profile->inventory->deckSet->byNation.At(nation)->byIndex.At(preset);
  // The ids are copied, as deck only refers into the profile.
  return {deck.cardIds.begin(), deck.cardIds.end()};
}

// Runs each of its tests twice, as the parameter says whether the client poses as a phone. Tests
// that change the profile or the configuration before the first visit call Start themselves
// instead of OpenTroops.
class TroopsJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void OpenTroops(const std::string& player) {
    Start({.player = player, .isPhone = GetParam()});
    Click("TroopsButton");
    Expect(kTroops);
  }
  // Edits reach the profile when the player leaves, so the tests ask DeckOf only after this. It
  // closes once: if anything else took that Close for itself, the wait for the menu would fail.
  void Leave() {
    Close();
    Until([&] { return TopWindow() == kMenu; }, kMenu);
  }
};

// The names end in the device instead of 0 or 1, as in TroopsJourney.AGapIsFilledAtOnce/Phone.
INSTANTIATE_TEST_SUITE_P(, TroopsJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

// Adds one card by the button and one by a click on a vacant place, takes one from another
// nation's deck, and expects all of it in one visit's result.
TEST_P(TroopsJourney, EveryEditOfADeckIsKept) {
  OpenTroops("veteran");
  ClickText("Deck 2");
  Click("Cards/usa_repair_truck/AtRest");
  CheckScreen();
  Click("Cards/UseButton");
  Click("Cards/usa_tank/AtRest");
  Click("VacantTarget/Here");
  Wait(2s);
  CheckScreen();

  Click("Nations/Germany");
  Click("Deck/UnitCardSlot3/AtRest");
  CheckScreen();
  Click("Deck/UseButton");
  // Back to a deck that wasn't touched: the two edited ones have to be kept though neither is
  // shown when the visit ends.
  Click("Nations/USA");
  ClickText("Deck 1");
  Leave();
  // The first pass looks at the running client, the second at what it is given after a restart. An
  // edit that had stayed in the client's memory alone would pass the first and fail the second.
  for (int run = 0; run < 2; ++run) {
    // The deck had the first three cards; the added ones follow in the order in which they were
    // put in.
    EXPECT_THAT(DeckOf(Nation::USA, 1),
                ElementsAre("usa_infantry", "usa_machine_gun", "usa_scout_car", "usa_repair_truck", "usa_tank"));
    EXPECT_THAT(DeckOf(Nation::Germany, 0), Not(Contains("germany_scout_car")));
    if (run == 0) Restart();
  }
}

// None of the deck's cards has come so far.
TEST_P(TroopsJourney, TheCardForTheFirstSkillIsPointedAtWhereverItIs) {
  Start({.player = "veteran", .isPhone = GetParam()});
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    // With the rest at level 1 a single card stands out, and it lies in the collection and not in
    // the deck on show.
    for (auto& [id, card] : profile.inventory->cards) card->level = id == "usa_repair_truck" ? 5 : 1;
  });
  // EditProfile changes the backend's copy, and the client learns of it later. Were the troops
  // opened before that, they would show the old levels.
  Until([] { return MetaServer::Profile()->inventory->cards.At("usa_repair_truck")->level == 5; }, "the levels");
  Click("TroopsButton");
  Expect("Cards/usa_repair_truck/TutorialFinger");
}

// For half a second the row still shows the place that the removed card has left.
TEST_P(TroopsJourney, AGapIsFilledAtOnce) {
  OpenTroops("veteran");
  // No waits between these clicks: after half a second the row would have closed up and the gap in
  // the third place would be gone.
  Click("Deck/UnitCardSlot3/AtRest");
  Click("Deck/UseButton");
  Click("Cards/usa_repair_truck/AtRest");
  // The eighth place still holds its card and offers itself for an exchange, while the third one
  // is vacant. The click below has to fill the vacant one.
  EXPECT_TRUE(Find("Deck/UnitCardSlot8/Target"));
  Click("Deck/UnitCardSlot3/VacantTarget/Here");
  Expect("Cards/usa_repair_truck/InDeck");

  // Chooses a card and then turns to the other deck, so that a choice left over would show itself
  // when Leave closes the troops.
  Click("Deck/UnitCardSlot1/AtRest");
  ClickText("Deck 2");
  Leave();  // With the other deck nothing is chosen any more.
  EXPECT_THAT(DeckOf(Nation::USA, 0), Contains("usa_repair_truck"));
}

// The camp, for example, which lies behind both screens.
TEST_P(TroopsJourney, NothingElseIsSeenOnTheWayToAUnit) {
  OpenTroops("veteran");
  Click("Deck/UnitCardSlot1/AtRest");
  // Two clicks in a row, as by an impatient player; the second comes while the first is already
  // leading away.
  Click("Deck/UpgradeButton", 2);
  // 60 frames of 16 ms are about one second. The first look comes before any wait, so even a
  // window that shows for a single frame right after the click is noticed.
  for (int frame = 0; frame < 60; ++frame) {
    EXPECT_THAT(TopWindow(), AnyOf(kTroops, "Fade", "UnitInfoUIWindow"));
    Wait(16ms);
  }
  EXPECT_EQ(TopWindow(), "UnitInfoUIWindow");
  // The screen alone wouldn't tell: the second click could ask for a step that the states don't
  // know and still leave the right window on top.
  EXPECT_THAT(Log(), Not(::testing::HasSubstr("No state follows"))) << "the second click leads there once more";
}

// Edits made here and edits made elsewhere meet in one deck set. Sending the whole set as it was
// when the troops were opened would undo the other device's work, so each part changes one deck
// here and another there.
TEST_P(TroopsJourney, WhatAnotherDeviceHasMadeOfADeckIsKept) {
  OpenTroops("veteran");
  ClickText("Deck 2");
  Click("Cards/usa_tank/AtRest");
  Click("Cards/UseButton");
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    std::erase(profile.inventory->deckSet->byNation[Nation::USA]->byIndex[0]->cardIds, "usa_tank");
  });
  // From 8 cards to 7. Only now is it certain that the client knows of the change while its own
  // edit of the second deck is still unsent.
  Until([] { return DeckOf(Nation::USA, 0).size() == 7; }, "the other device's deck");
  ClickText("Deck 1");
  // The cards behind the removed one have moved up, so the last place is the empty one.
  Expect("Deck/UnitCardSlot8/Vacant");
  Leave();
  EXPECT_THAT(DeckOf(Nation::USA, 1), Contains("usa_tank"));
  EXPECT_THAT(DeckOf(Nation::USA, 0), Not(Contains("usa_tank")));

  // Edits that the backend hasn't taken wait here for the next visit.
  Click("TroopsButton");
  ClickText("Deck 2");
  Click("Cards/usa_repair_truck/AtRest");
  Click("Cards/UseButton");
  // Only the change of decks is refused; other calls go on as usual. The edit of the second deck
  // therefore has to stay in the client when the troops are left.
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::ChangeDeckSet);
  Leave();
  StandIn().SetTrouble(Backend::Trouble::None);
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    profile.inventory->deckSet->byNation[Nation::USA]->byIndex[0]->cardIds.push_back("usa_tank");
  });
  // Back from 7 cards to 8, before the visit that sends the waiting edit.
  Until([] { return DeckOf(Nation::USA, 0).size() == 8; }, "the other device's deck");
  // Nothing is edited in this visit: opening and leaving has to be enough to send what waited,
  // without taking the returned tank out again.
  Click("TroopsButton");
  Expect(kTroops);
  Leave();
  EXPECT_THAT(DeckOf(Nation::USA, 1), Contains("usa_repair_truck"));
  EXPECT_THAT(DeckOf(Nation::USA, 0), Contains("usa_tank"));

  // So are the nation and the deck that he has chosen there.
  Click("TroopsButton");
  Expect(kTroops);
  // This comes while the troops are open, so they have to turn to the other nation by themselves,
  // and leaving mustn't put back the choice they were opened with.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    profile.SetSelectedNation(Nation::Germany);
    profile.inventory->deckSet->byNation[Nation::Germany]->selectedIndex = 1;
  });
  Expect("Cards/germany_infantry");
  Leave();
  EXPECT_EQ(MetaServer::Profile()->SelectedNation(), Nation::Germany);
  // The first of the pair is the index of the chosen deck, the second the deck itself.
  EXPECT_EQ(MetaServer::Profile()->inventory->GetCurrentDeck().first, 1);
}

// A release may have forgotten what the step to a new level costs, and how many skills it allows.
TEST_P(TroopsJourney, ALevelWithoutAPriceIsNotOnOffer) {
  Start({.player = "veteran", .isPhone = GetParam()});
  // Has to come before the configuration that brings the error about, or the journey would count
  // it as a failure.
  AllowError("there is no price for the next one");
  protomodel::config::Config later;
  later.cardsSettings = MetaServer::Config()->cardsSettings;
  for (auto& [rarity, ladder] : later.cardsSettings->byRarity) {
    // Removed before maxLevel grows, as the entry is found by the old top level. A ladder that
    // ended at 10 then goes on to 12, with no price put in for 11 and 12 and no number of skills
    // for 10.
    ladder->skillsByLevel.Remove(ladder->maxLevel);
    ladder->maxLevel += 2;
  }
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.inventory->cards.At("usa_infantry")->level = 10; });
  RestartBackend(protomodel::ToJson(later));
  // The level shows that the client has the edited profile; a click before that would open the
  // card at its old level.
  Until([] { return MetaServer::Profile()->inventory->cards.At("usa_infantry")->level == 10; }, "the top level");
  Click("TroopsButton");
  Click("Deck/UnitCardSlot1/AtRest");
  Click("Deck/UpgradeButton");  // There is mastery left.
  // The level stays the last one that was paid for, though the ladder now names higher ones.
  Expect("Upgrade/Level", "10");
  Expect("Upgrade/Finished");
  Expect("Skills/TitleText", "Skills 0/3");
  Picture("TopLevelWithoutAPrice");
}

TEST_P(TroopsJourney, ANationThatIsSwitchedOffLosesItsTab) {
  Start({.player = "veteran", .isPhone = GetParam(), .config = R"({"common": {"nationsEnabled": ["USSR"]}})"});
  Click("TroopsButton");
  Expect("Nations/USSR");
  Leave();
  // Without the additional setting the list has two nations again. The wait below is for that
  // list, as the next visit has to find the new one.
  RestartBackend("");
  Until([] { return MetaServer::Config()->common->nationsEnabled.size() == 2; }, "the new configuration");
  Click("TroopsButton");
  Expect("Nations/Germany");
  EXPECT_FALSE(Find("Nations/USSR"));
}

// The general may rise to his nation's level and no further: at nation level 5 he gets to 5, and
// the next step asks for 6.
TEST_P(TroopsJourney, AGeneralRisesAsFarAsHisNation) {
  OpenTroops("veteran");
  Click("GeneralCard/AtRest");
  Click("GeneralCard/UpgradeButton");
  // The answer is held back so that the waiting screen can be caught; with a quick answer it might
  // be gone before anyone looks.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::BatchLevelUpGeneral);
  Click("Available/LevelUp", 2);
  Until([this] { return TopWindow() == "UIWaitingServerWidget"; }, "the waiting screen");
  StandIn().SetTrouble(Backend::Trouble::None);
  Expect("LevelText", "4");
  // One more step, with the line in order again: from 4 to 5, where the nation stops him.
  Click("Available/LevelUp");
  Expect("LevelText", "5");
  Expect("NotEnoughNation", "Needs nation level 6");
  CheckScreen();
  Click("NotEnoughNation/Lines");
  Expect("NationTooltip/NationLevelText", "Current level: 5");
  if (GetParam()) {  // One explanation above another: a touch in the corner and the close key are for the uppermost.
    // The two ways to close, each tried with both explanations open. The lower one has to remain
    // both times, or the second round would have nothing to press.
    for (const bool isTouched : {true, false}) {
      PressAnyOf(SeenObjects("NotEnoughNation/Why"));
      Wait(1s);  // until it has faded in
      EXPECT_EQ(TopWindow(), "TooltipSystemMobile");
      if (isTouched)
        PressAt({1, 1});
      else
        Close();
      ExpectGone("TooltipSystemMobile");
      Expect("NationTooltip");
    }
  }
  Close();
  ExpectGone("NationTooltip");
  EXPECT_EQ(TopWindow(), "GeneralInfoUIWindow");
  // What follows is read from a fresh start, so the steps must have been kept by the backend and
  // not only shown.
  Restart();
  const auto& general = *MetaServer::Profile()->inventory->generals.At("usa_general_scout");
  // The shards are compared as well, since a step paid for twice could still end at the right
  // level.
  EXPECT_EQ(std::pair(general.level, general.shards), std::pair(5, 5));
}

TEST_P(TroopsJourney, ANationShowsWhatItsBuildingsCanDo) {
  OpenTroops("veteran");
  // Replaces the buildings and waits until the client's current deck has them. It writes to the
  // first deck of the USA, so that one has to be the chosen deck, or the wait would never end
  // well.
  const auto setBuildings = [this](std::vector<protomodel::String> ids) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
      profile.inventory->deckSet->byNation[Nation::USA]->byIndex[0]->buildingIds = ids;
    });
    Until([&] { return MetaServer::Profile()->inventory->GetCurrentDeck().second->buildingIds == ids; }, "buildings");
  };
  setBuildings({"usa_pillbox"});
  Click("NationInfoButton");
  Expect("NationInfoView/LevelText", "Nation level 5");
  Expect("NextLevelRewards1");
  Expect("Group/Name", "Headquarters");
  // The view is open by now and has to take in the second building without being opened again.
  setBuildings({"usa_pillbox", "usa_watchtower"});
  Until([] { return SeenObjects("NationInfoView/SupplyCost").size() == 3; }, "each building's price");
  Click("NextLevelRewards1");
  // Phones and desktops explain things in different windows, so the name depends on the run.
  const auto* const tooltips = GetParam() ? "TooltipSystemMobile" : "TooltipSystemStandalone";
  Expect(tooltips);
  Wait(1s);
  // Takes away the explanation only; the view beneath needs a Close of its own.
  Close();
  ExpectGone(tooltips);
  Expect("NationInfoView");
  Close();
  ExpectGone("NationInfoView");
  Expect("NationInfoButton/HasRewardsState");
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {  // as another device that takes them
    // Every step of the fund is marked as collected, so nothing is left to fetch and the mark on
    // the button has to go while the troops are open.
    for (const auto& [step, reward] : MetaServer::Config()->growthFunds.At("USA")->rewards)
      profile.growthFunds["USA"].Set().collectedBasicRewards.push_back(step);
  });
  ExpectGone("NationInfoButton/HasRewardsState");
  // Of two equal cards the one that can still be chosen comes first.
  EXPECT_LT(Expect("Cards/usa_repair_truck")->GetTransform()->SiblingIndex(),
            Expect("Cards/usa_anti_tank_gun")->GetTransform()->SiblingIndex());
  // The button goes round four orders, and the fifth click leads back to the first of them. It
  // takes a click to get to "By tier", so finding it after the restart shows that the choice was
  // kept.
  const std::string orders[] = {"By tier", "By level", "By class", "By rarity", "By tier"};
  for (const auto& order : orders) {
    Click("SortButton");
    Expect("SortButton", order);
  }
  Leave();
  Restart();
  Click("TroopsButton");
  Expect("SortButton", "By tier");
}

// Without a unit that captures points a new player gets a warning and an explanation instead of
// the way out; once the unit is back in the deck he can leave.
TEST_P(TroopsJourney, ANewPlayerKeepsAUnitThatCapturesPoints) {
  OpenTroops("recruit");
  Click("Deck/UnitCardSlot1/AtRest");
  CheckScreen();
  Click("Deck/UseButton");
  Expect("WarningNoConqueror");
  CheckScreen();
  // The first try to leave brings the explanation, and the troops stay open beneath it.
  Click("Header/Back");
  Expect(GetParam() ? "TooltipSystemMobile" : "TooltipSystemStandalone", "Who captures flags?");
  Close();  // the tooltip alone
  Expect(kTroops);
  Click("Cards/usa_infantry/AtRest");
  Click("Cards/UseButton");
  ExpectGone("WarningNoConqueror");
  Leave();
}

// The counterpart of the test above: who can't put such a unit into his deck mustn't be shut in,
// so one Close has to lead to the menu.
TEST_P(TroopsJourney, WhoOwnsNoUnitThatCapturesPointsIsLetOut) {
  Start({.player = "veteran", .isPhone = GetParam()});
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.inventory->cards.Remove("usa_infantry"); });
  Until([] { return !MetaServer::Profile()->IsCardInInventory("usa_infantry"); }, "the profile without the card");
  Click("TroopsButton");
  Expect(kTroops);
  Leave();
}

TEST_P(TroopsJourney, ACardOpensItsNationAtOnce) {
  constexpr auto kCard = "germany_infantry";
  Start({.player = "recruit", .isPhone = GetParam()});
  // A copy, taken before the edit below removes the card, so that the very same one can be given
  // back later.
  const auto infantry = *MetaServer::Profile()->inventory->cards.At(kCard);
  const auto id = MetaServer::Profile()->Id();
  StandIn().EditProfile(id, [](Profile& profile) {
    for (const auto& [cardId, card] : MetaServer::Config()->cards)
      if (card->nation == Nation::Germany) profile.inventory->cards.Remove(cardId);
    // The decks are emptied too, so that none of them names a card that the player no longer owns.
    for (auto& [index, deck] : profile.inventory->deckSet->byNation.At(Nation::Germany)->byIndex) deck->cardIds.clear();
  });
  Until([] { return !MetaServer::Profile()->IsCardInInventory(kCard); }, "the profile without the nation");
  Click("TroopsButton");
  Expect(kTroops);
  // Given while the troops are open: the nation's tab has to open without a new visit.
  StandIn().EditProfile(id, [&](Profile& profile) { profile.inventory->cards.Set(kCard, infantry); });
  Until([] { return MetaServer::Profile()->IsCardInInventory(kCard); }, "the card");
  Click("Nations/Germany");
  Expect(Format("Cards/{0}", kCard));
}

// With the line cut, the decks are shown as the player left them, and sent after the next visit.
TEST_P(TroopsJourney, ADeckOutlastsACutLine) {
  OpenTroops("veteran");
  Click("Deck/UnitCardSlot8/AtRest");
  // No method is named, so every call is refused, and not only the change of decks.
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("Deck/UseButton");
  Leave();
  StandIn().SetTrouble(Backend::Trouble::None);
  // The profile still has the card, as the backend took nothing. The vacant place on the next
  // visit therefore comes from the edit that the client has kept.
  EXPECT_THAT(DeckOf(Nation::USA, 0), Contains("usa_tank"));
  Click("TroopsButton");
  Expect("Deck/UnitCardSlot8/Vacant");
  Leave();
  EXPECT_THAT(DeckOf(Nation::USA, 0), Not(Contains("usa_tank")));
}

// So may be the one of a nation that was emptied before another one was chosen.
TEST_P(TroopsJourney, AnEmptyDeckIsFilledBeforeItIsJudged) {
  Start({.player = "veteran", .isPhone = GetParam()});
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    profile.inventory->deckSet->byNation[Nation::USA]->byIndex[0]->cardIds.clear();
  });
  // The deck must be empty for the client too before it goes in, or there would be nothing to
  // fill.
  Until([] { return DeckOf(Nation::USA, 0).empty(); }, "the empty deck");
  Click("TroopsButton");
  // A card in the last place means that all eight are filled, and so early that no warning about a
  // missing unit comes up.
  Expect("Deck/UnitCardSlot8/AtRest");
  EXPECT_FALSE(Find("WarningNoConqueror"));
  Leave();
  EXPECT_THAT(DeckOf(Nation::USA, 0), ::testing::SizeIs(8));
}

// The row has more places.
TEST_P(TroopsJourney, ADeckTakesNoMoreCardsThanItIsAllowed) {
  Start({.player = "veteran", .isPhone = GetParam(), .config = R"({"deckSettings": {"maxCards": 4}})"});
  Click("TroopsButton");
  ClickText("Deck 2");
  // The deck starts with three cards and may have four. The repair truck is the fourth; from then
  // on a card can only come in if another goes, and in the end the machine gun is missing.
  for (const std::string card : {"usa_repair_truck", "usa_tank", "usa_infantry"}) {  // Then the first one makes way.
    Click(Format("Cards/{0}/AtRest", card));
    Click("Cards/UseButton");
    Wait(1s);
    EXPECT_FALSE(Find("Deck/UnitCardSlot5/AtRest"));
  }
  Leave();
  EXPECT_THAT(DeckOf(Nation::USA, 1), ElementsAre("usa_infantry", "usa_scout_car", "usa_repair_truck", "usa_tank"));
}

// The player doesn't know yet that a card is gone.
TEST_P(TroopsJourney, ADeckThatIsRefusedIsNotShownAgain) {
  OpenTroops("veteran");
  AllowError("Unable to process deck set changing");
  // The profile's updates stay unanswered, so the client goes on editing a deck with a card that
  // the backend has already taken away.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::Update);
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.inventory->cards.Remove("usa_scout_car"); });
  Click("Deck/UnitCardSlot8/AtRest");
  Click("Deck/UseButton");
  Leave();
  StandIn().SetTrouble(Backend::Trouble::None);
  Until([] { return !MetaServer::Profile()->IsCardInInventory("usa_scout_car"); }, "the answer");
  Click("TroopsButton");
  // Of eight cards the scout car is gone, so the tank moves from the eighth place to the seventh.
  // It is still there because its removal was part of the refused deck; the refused edit shown
  // again would leave another card here.
  Expect("Deck/UnitCardSlot7", "Tank");
  Leave();
}

// Asks for the state in which the client already is. If that opened the troops a second time, one
// Close would lead to the first ones and not to the menu.
TEST_F(Journey, WhoAsksForTheTroopsTwiceCanLeaveThem) {
  Start({.player = "veteran"});
  Click("TroopsButton");
  Expect(kTroops);
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToMetaCards();
  Wait(1s);
  Close();
  Expect(kMenu);
}

// Counts the events, so that a test can tell one from none and from two.
struct Exits final : virtual Object {
  int count = 0;
  void OnExit(const CardCollectionExited& /*event*/) { ++count; }
};

// The camp behind the menu is filled anew each time.
TEST_F(Journey, LeavingTheTroopsIsToldOnce) {
  Start({.player = "veteran"});
  Click("TroopsButton");
  Expect(kTroops);
  const auto exits = New<Exits>();
  // Subscribed once the troops are open, so only this way out is counted. The bare pointer is
  // passed on, and the test holds the object until the count is read.
  UIService::Subscribe<CardCollectionExited>(exits.get(), &Exits::OnExit);
  Close();
  Until([&] { return TopWindow() == kMenu; }, kMenu);
  EXPECT_EQ(exits->count, 1);
}

// Follows a card from the troops into the simulation: put in the tank's place, it has to be among
// the recruits of the next battle, and the tank must not be.
TEST_F(BattleJourney, TheNextBattleRecruitsTheNewCard) {
  Start({.player = "veteran"});
  Click("TroopsButton");
  Click("Cards/usa_repair_truck/AtRest");
  // The last place is taken, so the chosen card replaces the one that is there.
  Click("Deck/UnitCardSlot8/Target");
  Close();
  Until([&] { return TopWindow() == kMenu; }, kMenu);
  StartBattle();
  const auto* const recruiter = simulation::TryGetRecruiter(Frame(), lockstep::PlayerRef(0));
  ASSERT_NE(recruiter, nullptr);
  // The simulation knows cards by the hashes of their ids, hence the comparison with IdHash below.
  // They are copied into a plain vector for the matchers.
  const auto cards = Frame().Resolve(recruiter->recruitHashIndexes);
  const std::vector<std::int32_t> hashes(cards.begin(), cards.end());
  EXPECT_THAT(hashes, Contains(IdHash("usa_repair_truck")));
  EXPECT_THAT(hashes, Not(Contains(IdHash("usa_tank"))));
  Win();
}

// Shared by the configuration and the looks, which have to cover the same ids, from made_up_0 to
// made_up_299.
constexpr int kManyCards = 300;

// Writes the additional configuration as text. The comma stands before each card but the first, so
// the list stays valid JSON; doubled braces are those that Format leaves in the text as single
// ones.
std::string ManyCards() {
  std::string cards;
  for (int i = 0; i < kManyCards; ++i)
    cards +=
        Format(R"({0}"made_up_{1}": {{"nation": "USA", "type": "MediumVehicle", "rarity": "Rare", "leagueId": "recruit",
      "combatParameters": {{"tier": 3, "supplyCost": 100, "teamPointCost": 4}}}})",
               i ? "," : "", i);
  return "{\"cards\": {" + cards + "}}";
}
// The configuration only brings the rules of the made-up cards, so each borrows the tank's look.
// To be called after Start and before the troops are opened.
void GiveLooks() {
  auto& looks = VisualConfigProvider::SquadResourcesConfig().GetAllResources();
  for (int i = 0; i < kManyCards; ++i) looks.emplace(Format("made_up_{0}", i), looks.at("usa_tank"));
}

// Though its cards are made over several frames.
TEST_F(Journey, ALongListIsSortedAndScrolledAtOnce) {
  Start({.player = "veteran", .config = ManyCards()});
  GiveLooks();
  Click("TroopsButton");
  Click("SortButton");
  Expect("Cards/usa_tank/InDeck");
  // 1 is the beginning of the list and 0 its end. The jump comes right after the sorting, when the
  // last cards may not have been made yet.
  Expect("Collection/Cards")->GetComponent<ScrollView>()->SetVerticalNormalizedPosition(0);
  // Three frames of 16 ms are all the time that the end of the list has to appear.
  Wait(48ms);
  Picture("EndOfALongList");
  // Card 299 is the last of the made-up ones, and it is locked because the player doesn't own it.
  EXPECT_TRUE(Find(Format("Cards/made_up_{0}/LockedImage", kManyCards - 1)));
}

// Opens the troops with and without the 300 cards, twice each, and holds all four to the same
// limit, so a longer list mustn't make any single frame much slower.
TEST_F(Journey, ThreeHundredCardsDontHoldTheTroopsUp) {
  const auto open = [this](const std::string& what) {
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToMetaCards();
    Milliseconds slowest{};
    // 120 frames are about two seconds. The slowest one counts and not the sum: the work may be
    // spread over many frames, but none may stall.
    for (int frame = 0; frame < 120; ++frame) slowest = std::max(slowest, OwnWork([&] { Wait(16ms); }));
    ExpectQuick("The slowest frame of " + what, slowest, 50ms);
    Expect(kTroops);
  };
  for (const bool isLong : {false, true}) {
    SCOPED_TRACE(isLong);
    Start({.player = "veteran", .config = isLong ? ManyCards() : ""});
    GiveLooks();
    Expect(kMenu);
    // Lets what the start still has to do run out, so that it isn't counted as part of the
    // opening.
    Wait(2s);
    open(isLong ? "opening 300 cards more" : "opening the troops");
    const auto list = Expect("Collection/Cards")->GetComponent<ScrollView>();
    // One way from the top to the bottom in 60 equal steps, the last of which ends at 0. The limit
    // below is for the average frame, unlike the one for opening.
    const auto scrolling = OwnWork([&] {
      for (int frame = 1; frame <= 60; ++frame) {
        list->SetVerticalNormalizedPosition(1 - static_cast<float>(frame) / 60);
        Wait(16ms);
      }
    });
    ExpectQuick("A frame of scrolling through them", scrolling / 60, 2ms);
    Close();
    Until([this] { return TopWindow() == kMenu; }, kMenu);
    Wait(2s);
    open("opening them again");
  }
}

}  // namespace
}  // namespace game
