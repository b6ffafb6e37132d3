// A unit's screen: its card, its skins and its mastery.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "battle/views/skin_material_applier.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "client/testing/rewards.h"
#include "client/testing/seen_objects.h"
#include "features/hangar/hangar_controller.h"
#include "framework/locators/global_services.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/input/mouse.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "platform/world/model.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/routes/card_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/reward_states.h"
#include "ui/screens/window_buttons.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::cards::Card;
using protomodel::common::CurrencyId;
using ::testing::ElementsAre;

constexpr auto kUnitInfo = "UnitInfoUIWindow";

// The card comes back by value, so one taken before a step keeps its old level and skin and can be
// compared with one read later. The result of At is dereferenced unchecked: the player must own
// the card.
Card CardOf(const std::string& id) { return *MetaServer::Profile()->inventory->cards.At(id); }

// Every test runs twice, once per shape, and the parameter says whether it is a phone. A test
// calls StartInMenu first, then as a rule Open, which needs the menu. What the screen shows is
// checked by Expect and ModelInSight, and what the player owns by CardOf and Balance, so a test
// can tell a step that is only shown from one that the profile has.
class UnitInfoJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInMenu(std::string player) {
    Start({.player = std::move(player), .isPhone = GetParam()});
    Expect(kMenu);
    // The menu's window can be there before its scene. Models are looked for from the main camera,
    // so a test goes on only once there is one.
    Until([] { return static_cast<bool>(Camera::Main()); }, "the camp");
  }

  // This asks for the screen directly instead of tapping through the troops, and it works only
  // from the menu. The window alone isn't enough: the model comes separately, and it must bear the
  // card's id as its name. Tests that start from another window ask the switcher themselves.
  void Open(const std::string& cardId) {
    ExpectMenu();
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, cardId, false, "");
    Expect(kUnitInfo);
    Until([&] { return ModelInSight(cardId); }, "the model of " + cardId);
  }

  // The search begins at the root above the main camera and takes in everything below it, so a
  // model counts when it is in that tree, even outside the picture. Without a camera, as between
  // two scenes, the answer is false, which lets Until ask again.
  static bool ModelInSight(const std::string& name) {
    if (!Camera::Main()) return false;
    const auto models = Camera::Main()->GetTransform()->Root()->GetComponentsInChildren<Model>();
    return std::ranges::any_of(models, [&](const auto& model) { return model->ModelName() == name; });
  }

  void Look(const std::string& name) {
    Wait(1s);
    CheckScreen();
    Picture(name);
  }
};

// The steps add up like this: two taps fill the level, the level-up brings level + 1 with no
// steps, and the tap after it makes subLevel 1. One more tap just before leaving makes 2.
TEST_P(UnitInfoJourney, QuickTapsRaiseACardByExactlySoManySteps) {
  StartInMenu("veteran");
  const auto before = CardOf("usa_tank");
  const auto coins = Balance(CurrencyId::Coins);
  Open("usa_tank");
  Look("Card");
  Click("TrainButton", 2);
  Expect("Upgrade/LevelUpButton");
  EXPECT_EQ(CardOf("usa_tank"), before);  // The backend hears of all taps together.
  Click("LevelUpButton", 2);              // The second tap doesn't buy the training that comes next.
  Expect("Upgrade/Level", std::to_string(before.level + 1));
  // The pause sets the next tap apart from the double one above, so that it counts as a step of
  // its own.
  Wait(500ms);
  Click("TrainButton");
  Look("Trained");
  EXPECT_TRUE(Find("Tags/Title"));  // What the unit is good for stays in sight.
  Until([&] { return CardOf("usa_tank") != before; }, "the backend's answer");  // It comes by itself after a rest.
  const auto after = CardOf("usa_tank");
  // Had only some of the taps been sent, or one been sent twice, the level or the steps would
  // differ here.
  EXPECT_EQ(after.level, before.level + 1);
  EXPECT_EQ(after.subLevel, 1);
  EXPECT_LT(Balance(CurrencyId::Coins), coins);

  // Leaving sends what is left.
  Click("TrainButton");
  Close();
  Expect(kMenu);
  const auto left = CardOf("usa_tank");
  EXPECT_EQ(left.subLevel, 2);
  // A step that only the client knew of would be lost with the restart, so the equal card shows
  // that the backend has kept it.
  Restart();
  Expect(kMenu);
  EXPECT_EQ(CardOf("usa_tank"), left);
}

TEST_P(UnitInfoJourney, WhoLacksCardsIsLedToTheDraws) {
  StartInMenu("veteran");
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    auto& card = *profile.inventory->cards.At("usa_tank");
    // All steps of the level are done, so the level-up is what comes next. With neither shards nor
    // jokers it can't be paid for in cards. The number of steps is looked up by the card's rarity,
    // so the test follows the config.
    card.subLevel =
        MetaServer::Config()->cardsSettings->byRarity.At(MetaServer::Config()->cards.At("usa_tank")->rarity)->subLevels;
    card.shards = 0;
    profile.inventory->jokers = {};
  });
  // The edit is made on the backend's side. The screen must not open before the client's own
  // profile shows it.
  Until([] { return CardOf("usa_tank").shards == 0; }, "the card without shards");
  Open("usa_tank");
  Click("LevelUpButton");
  Expect("ConfirmPurchaseUIWindow");
  Look("WithoutCards");
  Click("YesButton");
  Expect("DrawPage");
}

TEST_P(UnitInfoJourney, AUnitOfALaterLeagueLeadsToItsPlaceOnTheRoad) {
  StartInMenu("veteran");
  Click("TroopsButton");
  Expect("MetaCardsUIWindow");
  // Open would wait for the menu, but here the troops' window lies over it.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, "usa_super_heavy_tank", false, "");
  Expect(kUnitInfo);
  Click("ShowLeagues");
  Expect("RatingRewardUIWindow");
  Expect("LeagueName", "General");
  Look("PlaceOnTheRoad");
}

// He may look at a unit without any clue by then.
TEST_P(UnitInfoJourney, ACluesRewardMayComeLate) {
  StartInMenu("veteran");
  const auto coins = Balance(CurrencyId::Coins);
  Open("usa_infantry");
  Click("ShowClueButton");
  Expect("Clues/PlayButton");
  // The trouble has to be set before the film starts, or the claim might slip through on time. It
  // touches this one call alone, and the rest of the screen goes on as usual.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::OneTimeReward);
  Click("Clues/PlayButton");
  // The claim must be on its way before the clue is closed. Otherwise the test would only show a
  // film that was broken off.
  Until([this] { return StandIn().HasMetTrouble(); }, "the claim");
  Click("Clues/CloseButton");
  ExpectGone("Clues");
  Close();
  Open("usa_machine_gun");
  // Now the late answer may arrive, while another unit is open. With 1,000 coins at the start,
  // 1,200 are expected.
  StandIn().SetTrouble(Backend::Trouble::None);
  Until([&] { return Balance(CurrencyId::Coins) == coins + 200; }, "the reward");
  TakeRewards(*this, kUnitInfo);
}

TEST_P(UnitInfoJourney, ACluePaysOnceWhenItIsWatchedToTheEnd) {
  StartInMenu("veteran");
  const auto coins = Balance(CurrencyId::Coins);
  Open("usa_infantry");
  Click("ShowClueButton");
  Expect("CluePage/Title", "Take the flags");  // the second page, which earns something
  Expect("PlayButton");
  Wait(1s);
  Picture("ClueWithReward");
  Click("PlayButton");
  ExpectGone("PlayButton");
  Wait(5s);
  Picture("ClueInMidFilm");

  // The drag starts in the middle and goes right in ten moves of 40, so it ends 400 away, with the
  // picture taken at 320. The short waits spread it over several frames, as a finger would. It
  // turns back to the page before.
  const auto film = Screen::Size() * 0.5f;
  Mouse::Move(film);
  Mouse::Press();
  for (int step = 1; step <= 10; ++step) {
    Mouse::Move({film.x + 40 * static_cast<float>(step), film.y});
    Wait(20ms);
    if (step == 8) Picture("ClueInMidTurn");
  }
  Mouse::Release();
  Expect("CluePage/Title", "Hold from cover");
  ExpectGone("WatchAndGetBubble");
  Click("PlayButton");
  // The button is away while the film runs and returns at its end. Its going has to be seen first,
  // or the next line would be content with the button that was just clicked.
  ExpectGone("PlayButton");
  Expect("PlayButton");  // at its end
  // Nothing is earned yet: the film with the reward was left midway, and the one watched to its
  // end has no reward bubble.
  EXPECT_EQ(Balance(CurrencyId::Coins), coins);

  Click("NextButton");
  // The same film is watched to its end twice. The first time pays 200 and shows the reward, the
  // second pays nothing, so the balance is coins + 200 after both rounds, and not coins + 400.
  for (int time = 1; time <= 2; ++time) {
    Expect("CluePage/Title", "Take the flags");
    Click("PlayButton");
    ExpectGone("PlayButton");
    if (time == 1) TakeRewards(*this, kUnitInfo);
    Expect("PlayButton");
    ExpectGone("WatchAndGetBubble");
    EXPECT_EQ(Balance(CurrencyId::Coins), coins + 200);
  }
}

TEST_P(UnitInfoJourney, NoKeyTurnsThePageBehindAClue) {
  StartInMenu("veteran");
  Click("TroopsButton");
  Click("Cards/usa_repair_truck/AtRest");
  Click("Cards/TrainButton");
  Click("ShowClueButton");
  Expect("Clues/PlayButton");
  Click("Clues/PlayButton");
  // The header is noted while the clue is open, so that it can be compared after the keys.
  const auto title = Texts("UnitInfoUIWindow/Header");
  Press(Key::Tab);
  Press(Key::RightArrow);
  Wait(1s);
  Click("Clues/CloseButton");
  ExpectGone("Clues");
  EXPECT_EQ(Texts("UnitInfoUIWindow/Header"), title);
  // There is a next card to turn to, so the header didn't stay the same merely for want of a
  // neighbour.
  Expect("NextCardButton");
  Wait(20s);  // The clip would have ended.
  Expect(kUnitInfo);
}

TEST_P(UnitInfoJourney, StepsThatTheBackendRefusesAreTakenBack) {
  StartInMenu("veteran");
  const auto before = CardOf("usa_tank");
  const auto coins = Balance(CurrencyId::Coins);
  Open("usa_tank");
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("TrainButton", 2);
  // The screen runs ahead of the backend: after two taps it already offers the level-up. The
  // refusal then has to bring TrainButton back.
  Expect("LevelUpButton");
  Expect("TrainButton");  // Nothing is shown as done that was refused.
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  StandIn().SetTrouble(Backend::Trouble::None);
  // The profile must match as well as the screen: the same card, and no coins gone.
  EXPECT_EQ(CardOf("usa_tank"), before);
  EXPECT_EQ(Balance(CurrencyId::Coins), coins);
}

TEST_P(UnitInfoJourney, WhoLeavesOverASlowLineSeesThatHeWaits) {
  StartInMenu("veteran");
  Open("usa_tank");
  // Only the upgrade is held up. It is sent on leaving, so the way to the menu has to wait for it.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::BatchLevelUpCard);
  Click("TrainButton");
  Close();
  Until([this] { return StandIn().HasMetTrouble(); }, "the upgrade");
  Wait(3s);
  EXPECT_EQ(TopWindow(), "UIWaitingServerWidget");  // and not the black screen between two others
  EXPECT_TRUE(ModelInSight("hangar_floor"));        // The unit still stands there, and not the camp.
  StandIn().SetTrouble(Backend::Trouble::None);
  // The menu comes once the answer is through, and by then the single tap must be in the profile.
  ExpectMenu();
  EXPECT_EQ(CardOf("usa_tank").subLevel, 1);
}

TEST_P(UnitInfoJourney, SkinsAreBoughtOnceAndWorn) {
  // Each shape takes another unit, so the skins of both are tried on and pictured.
  const std::string card = GetParam() ? "usa_infantry" : "usa_tank";
  StartInMenu("veteran");
  const auto tokens = Balance(CurrencyId::Tokens);
  Open(card);
  Click("SkinsTab");
  Look("Skins");
  // A skin is picked by the price written on it, so the prices must differ. After the purchase the
  // screen is back at the upgrades, and the skins' tab has to be opened again for the next step.
  const auto buy = [&](const std::string& price) {
    ClickText(price);
    Look("SkinTriedOn");
    Click("BuyButton", 2);
    Expect("NewUnitSkinView");
    Look("SkinBought");
    Click("NewUnitSkinView/ContinueButton");
    Expect("Upgrade");
    Click("SkinsTab");
  };
  buy("150");
  Expect("AppliedButton");  // A card wears its first skin at once.
  buy("250");
  Expect("AppliedButton");
  ClickText("New");
  // BuyButton is clicked twice for each skin but pays once: of 1,000 tokens 600 are left, and not
  // 200.
  EXPECT_EQ(Balance(CurrencyId::Tokens), tokens - 150 - 250);
  // The second skin isn't put on by its purchase. The card keeps the first until ApplyButton is
  // clicked.
  EXPECT_EQ(CardOf(card).skin, card + "_desert");
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::ApplyUnitSkin);
  Click("ApplyButton");
  Until([this] { return TopWindow() == "UIWaitingServerWidget"; }, "the waiting screen");
  StandIn().SetTrouble(Backend::Trouble::None);
  Expect("AppliedButton");
  EXPECT_EQ(CardOf(card).skin, card + "_winter");
}

TEST_P(UnitInfoJourney, TheModelWearsTheSkinThatIsPutOnElsewhere) {
  StartInMenu("veteran");
  Open("usa_tank");
  const auto coat =
      Camera::Main()->GetTransform()->Root()->GetComponentInChildren<views::SkinMaterialApplierComponent>();
  // The callback writes into this string, so it is declared before the subscription and outlives
  // it.
  std::string worn;
  const auto onSkin = coat->OnSkinApplied.Subscribe([&](const std::string& skin) { worn = skin; });
  // The change comes from the backend and not from a tap on this screen, so the model has to
  // follow the profile.
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.inventory->cards.At("usa_tank")->skin = "usa_tank_winter"; });
  Until([&] { return worn == "usa_tank_winter"; }, "the new skin");
}

TEST_P(UnitInfoJourney, ASkinThatIsAskedForIsInSightAmongMany) {
  // The tank gets those of the other units, too.
  std::string skins;
  // Six units with two looks each make twelve more skins for the tank. The first entry gets no
  // comma before it, and the doubled braces come out as single ones, as in "usa_infantry_desert":
  // {"cardId": "usa_tank", ...}.
  for (const std::string unit : {"infantry", "machine_gun", "rocket_team", "anti_tank_gun", "scout_car", "carrier"})
    for (const std::string look : {"desert", "winter"})
      skins +=
          Format(R"({0}"usa_{1}_{2}": {{"cardId": "usa_tank", "rarity": "Common", "skinTitleTerm": "Skins/WINTER"}})",
                 skins.empty() ? "" : ", ", unit, look);
  Start({.player = "veteran", .isPhone = GetParam(), .config = Format(R"({{"unitSkins": {{{0}}}}})", skins)});
  ExpectMenu();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(
      GoTo<IUnitInfoState>(GlobalServices::Get<Resolver>(), {.CardId = "usa_tank", .SkinId = "usa_tank_winter"}));
  AllowError("CustomizationCardVisualConfig");  // Each has pictures for its own unit alone.
  Expect("SkinsList");
  Look("SkinAmongMany");
  // Being selected isn't enough. The skin also needs a point that nothing covers, so the list must
  // have brought it into view.
  EXPECT_TRUE(FreePointOf(Expect("SkinsList/Selected")));
}

TEST_P(UnitInfoJourney, AUnitIsSeenFromItsFrontOnEveryVisit) {
  StartInMenu("veteran");
  // The first visit shows only how the turntable starts. The later ones show that the half turn
  // left by the visit before is undone.
  for (int visit = 0; visit < 3; ++visit) {
    Open("usa_tank");
    const auto turntable = hangar::HangarController::Slot()->Turntable();
    EXPECT_EQ(turntable->LocalAngles().y, 0) << visit;
    turntable->SetLocalAngles({0, 180, 0});  // as the player's drag leaves it
    Close();
  }
}

// As the guide to the mastery does. Both have the same window.
TEST_P(UnitInfoJourney, OneUnitLeadsToAnother) {
  StartInMenu("veteran");
  for (const auto* const step : {"TroopsButton", "Deck/UnitCardSlot1/AtRest", "Deck/UpgradeButton"}) Click(step);
  Expect(kUnitInfo);
  Wait(1s);
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, "usa_repair_truck", false, "");
  // The window has the same name before and after, so only the model tells that the other unit has
  // come.
  Until([] { return ModelInSight("usa_repair_truck"); }, "the other unit");
  // The wait gives the first unit's leaving time to finish. It must not take the second one's
  // window with it.
  Wait(2s);
  EXPECT_EQ(TopWindow(), kUnitInfo);
}

TEST_P(UnitInfoJourney, RewardsThatAreSkinsArePreviewedOneByOne) {
  StartInMenu("veteran");
  Wait(600ms);
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToCustomizationPreview(
      {{"usa_tank_winter", 2.5}, {"usa_tank_desert"}});
  // The skins come in the order of the list, and ContinueButton leads from one to the next and
  // from the last to the menu. Both belong to the tank, so the name is what tells them apart.
  Expect("CustomizationPreviewWindow/SkinName", "Winter Coat");
  Until([&] { return ModelInSight("usa_tank"); }, "the model");
  Look("SkinPreview");
  Click("ContinueButton");
  Expect("CustomizationPreviewWindow/SkinName", "Desert Coat");
  Click("ContinueButton");
  Expect(kMenu);
}

// By itself, or on the screen where the player has bought the skin.
TEST_P(UnitInfoJourney, WhateverAPreviewLiesOnIsLeftWithIt) {
  StartInMenu("veteran");
  const auto requests = GlobalServices::Get<ILegacyStateSwitcher>();
  // The first round opens the preview straight from the menu, the second as a child of the battle
  // pass. One request for the lobby must clear away both the preview and whatever is under it.
  for (const bool isOnAScreen : {false, true}) {
    ExpectMenu();
    if (isOnAScreen) {
      Click("BattlePassButton");
      Expect("BattlePassUIWindow");
      Wait(1s);
      requests->GoToRevealRunAsChild(
          GoTo<ICustomizationPreviewState>(GlobalServices::Get<Resolver>(), {.Rewards = {{"usa_tank_winter"}}}));
    } else {
      requests->GoToCustomizationPreview({{"usa_tank_winter"}});
    }
    // The floor tells that the hangar is there too, and not the model alone.
    Until([] { return ModelInSight("usa_tank") && ModelInSight("hangar_floor"); }, "the preview");
    Wait(1s);
    requests->GoToLobbyIdle();
    ExpectMenu();
    Until([] { return ModelInSight("usa_machine_gun"); }, "the camp");
  }
}

TEST_P(UnitInfoJourney, MasteryRisesToTheTop) {
  StartInMenu("veteran");
  Open("usa_infantry");
  Click("MasteryTab");
  Look("Mastery");
  Click("TableButton");
  Expect("MasteryProgressionView");
  Look("MasteryTable");
  Click("MasteryProgressionView/CloseButton");
  ExpectGone("MasteryProgressionView");
  const auto level = CardOf("usa_infantry").masteryLevel;
  Click("UpgradeButton");
  // The profile is waited for first, then the text. From level 2, for example, the page must read
  // "Mastery 3/5".
  Until([&] { return CardOf("usa_infantry").masteryLevel == level + 1; }, "the mastery level");
  Expect("MasteryPage/MasteryLvlText", "Mastery " + std::to_string(level + 1) + "/5");
  Expect("Progress/ProgressText");  // of the fund that counts it
  Look("MasteryRaised");
}

TEST_P(UnitInfoJourney, PagingDuringLoadsEndsWithTheRightModelAlone) {
  StartInMenu("veteran");
  Click("TroopsButton");
  Click("Cards/usa_repair_truck/AtRest");
  Click("Cards/TrainButton");
  Expect(kUnitInfo);
  // The button is looked up anew at each call, so that no pointer is kept while the pages change.
  const auto next = [&] { return Expect("NextCardButton")->GetComponent<UIButton>(); };
  int pages = 0;
  // The button goes dead at the last card, which ends the loop. The limit of 40 keeps a button
  // that never does so from holding the test up for good, and the check below then fails. Only
  // pages 0, 3, 6 and so on are followed by a pause, so the loads in between overlap.
  for (; next()->Interactable() && pages < 40; ++pages) {
    Click("NextCardButton");  // Some models are on their way still.
    if (pages % 3 == 0) Wait(300ms);
  }
  EXPECT_GT(pages, 3);
  Wait(3s);
  EXPECT_FALSE(next()->Interactable());
  Look("PagedToTheLast");
  // Every card of the config is looked for in the scene, not just the last one. A model left over
  // from an earlier page makes the list longer, and a wrong one changes its name, so either fails
  // the comparison.
  std::vector<std::string> units;
  for (const auto& [id, card] : MetaServer::Config()->cards)
    if (ModelInSight(id))
      units.push_back(Translate(VisualConfigProvider::SquadResourcesConfig().GetResource(id)->nameLocKey));
  const auto last = Texts("ItemName");
  EXPECT_THAT(units, ElementsAre(last.front()));

  // The way back leads to the card that was shown last.
  Click("UnitInfoUIWindow/Coins");
  Expect("ShopUIWindow");
  Close();
  Expect(kUnitInfo);
  EXPECT_EQ(Texts("ItemName"), last);
  EXPECT_FALSE(next()->Interactable());

  const auto previous = [&] { return Expect("PrevCardButton")->GetComponent<UIButton>(); };
  // Now all the way back, so that the card shown last is the first of the list and not the one
  // that was tapped.
  for (pages = 0; previous()->Interactable() && pages < 40; ++pages) Click("PrevCardButton");
  const auto first = Texts("ItemName").front();
  Click("UnitInfoUIWindow/Coins");
  Click("CratesTab");
  for (int i = 0; i < 4; ++i) {  // After so many windows the troops' one is unloaded, with the card that led here.
    Click("Lootboxes/InfoButton");
    Click("LootboxContentsUIWindow/Back");
    ExpectGone("LootboxContentsUIWindow");
  }
  Close();
  Expect(kUnitInfo);
  EXPECT_EQ(Texts("ItemName").front(), first);
  Close();
  // The troops' list must begin with the same unit that paging back ended on. Slots without a
  // unit's visuals are passed over, and the first that has them decides.
  for (const auto* const slot : Expect("Cards/Content")->GetTransform()->ChildList()) {
    const auto* const unit = VisualConfigProvider::SquadResourcesConfig().TryGetResource(slot->Name());
    if (!unit) continue;  // a general
    EXPECT_EQ(first, Translate(unit->nameLocKey));
    break;
  }
}

// As when the shop's answer comes after the player has gone on. What it brings is shown in the same hangar.
TEST_P(UnitInfoJourney, TheUnitIsBackAfterWhatIsRevealedOverIt) {
  StartInMenu("veteran");
  Open("usa_infantry");
  Wait(1s);
  // The reward is shown directly, with no purchase, over the open unit. It is a tank's skin, so
  // the infantry has to return once it is closed.
  GlobalServices::Get<IRewardsDisplayer>()->Show(
      {.addedItems = {ItemParser::CreateItem("usa_tank_winter", 1, *MetaServer::Config())}}, true);
  Click("NewUnitSkinView/ContinueButton");
  ExpectGone("NewUnitSkinView");
  Until([] { return ModelInSight("usa_infantry"); }, "the unit");
}

TEST_P(UnitInfoJourney, AnOfferLeadsBackToTheUnitOrToTheCamp) {
  StartInMenu("veteran");
  Open("usa_heavy_tank");
  // Each way pairs how the offer is left with the window that must follow. The order matters: the
  // first two end on the unit's screen, where GoToOffer can be clicked again, and the last ends in
  // the camp, so nothing can come after it.
  const std::pair<std::function<void()>, std::string> ways[] = {
      {[&] { Close(); }, kUnitInfo},
      {[&] {
         ClickText("Shop");
         Expect("ShopUIWindow");
         Close();
       },
       kUnitInfo},
      {[] { GlobalServices::Get<ILegacyStateSwitcher>()->GoToLobbyIdle(); }, kMenu},  // as from a team that breaks up
  };
  for (const auto& [leave, window] : ways) {
    Click("GoToOffer");
    Expect("OfferSceneUIWindow");
    Until([] { return ModelInSight("usa_heavy_tank"); }, "the offer's model");
    Wait(1s);
    leave();
    Expect(window);
    Wait(1s);
    // Floor and tank are expected together or not at all: both on the unit's screen, neither in
    // the camp, where a model left behind would show.
    EXPECT_EQ(ModelInSight("hangar_floor"), window == kUnitInfo);
    EXPECT_EQ(ModelInSight("usa_heavy_tank"), window == kUnitInfo);
  }
}

// Bool() gives false and true, and the names make each test's shape readable in the results.
INSTANTIATE_TEST_SUITE_P(Shapes, UnitInfoJourney, ::testing::Bool(),
                         [](const auto& shape) { return shape.param ? "Phone" : "Desktop"; });

}  // namespace
}  // namespace game
