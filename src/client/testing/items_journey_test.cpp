// Reward cards and tooltips in the whole client, with the game's own looks, texts and battle data.
#include <gmock/gmock.h>

#include "battle/content/engine_db.h"
#include "client/testing/journey.h"
#include "meta/items/item_parser.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/core/format.h"
#include "platform/input/mouse.h"
#include "platform/screen_check/screen_check.h"
#include "platform/testing/find.h"
#include "platform/testing/frames.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/screen.h"
#include "protomodel/config/config.h"
#include "protomodel/match/match.proto.h"
#include "protomodel/player/profile.h"
#include "simulation/skills/skill_data.h"
#include "ui/items/higher_services.h"
#include "ui/items/lootbox_item.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/items/unit_stats.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/tooltips/families/skill_tooltip.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::IsSupersetOf;
using Lines = std::vector<std::string>;

// The fixture holds one screen for a whole test. StartWithTable has to come before Put, which
// hangs its views under the table's "Things". Tests then find a view by the name that Put gave it.
class ItemsJourney : public Journey {
 protected:
  // A bare screen above the menu.
  void StartWithTable(Options options = {}) {
    // The player and the skipped menu are set here whatever the caller passes. Other options, such
    // as config, isPhone and services, go on to Start as they came.
    options.player = "veteran";
    options.endsInMenu = false;
    Start(std::move(options));
    _table = Finish(Assets::Instantiate("Previews/Table"));
  }

  // Waits for the view to exist, then renames its object, so that Click, Find and Texts can
  // address it by a name of the test's choice, such as the item's own token.
  template <class T>
  Ref<T> Put(const std::string& address, const std::string& name) {
    const auto view = Finish(Assets::Instantiate<T>(address, PartAt<Transform>(_table, "Things")));
    view->GetGameObject()->SetName(name);
    return view;
  }

  // The token is read against the current config, so the client must have started. A token that
  // can't be parsed gives null.
  static std::shared_ptr<const Item> ItemOf(const std::string& token) {
    return ItemParser::TryParseOneItem(token, *MetaServer::Config());
  }

  // Waits until the tooltip exists and has faded in completely, lets 120 ms more pass, and expects
  // the screen check to find nothing wrong with it. Callers that ignore the returned texts still
  // rely on this wait and this check.
  Lines TextsOfTooltip(const std::string& name) {
    Until([&] { return Find(name) && Find(name)->GetComponent<CanvasGroup>()->Alpha() >= 1; }, name);
    Wait(120ms);
    EXPECT_THAT(CheckScreenAsItIs(Find(name)), IsEmpty());
    return Texts(name);
  }

  // Closes an open tooltip by a touch that hits nothing else. The point is halfway across the safe
  // area and 5 units from the edge.
  void TapAnywhere() {
    Mouse::Move({Screen::SafeArea().Center().x, 5});  // between the buttons in the corners
    Mouse::Press();
    Mouse::Release();
  }

  Ref<GameObject> _table;
};

// Works in two passes: the first lays out the cards and compares their texts, the second clicks
// them one after another. So the picture between them shows the whole table without a tooltip.
TEST_F(ItemsJourney, EveryKindOfRewardHasItsCardAndItsTooltip) {
  StartWithTable();
  const auto config = MetaServer::Config();
  // The owned count is written by hand and the cost is read from the config at the given level, so
  // a change of balance doesn't break the expectation. For usa_tank this gives "50/" and the cost
  // at level 2.
  const auto beside = [&](int owned, const std::string& card, int level) {
    return Format("{0}/{1}", owned, CardCollection::GetCardsSettings(card, *config)->upCostByLevel.At(level));
  };
  const auto dawson = Format("40/{0}", config->generalsSettings->upCostByLevel.At(3));
  const auto winter = Format("+{0}%", *config->TryGetSkinHpBuffInPercentage("usa_tank_winter"));
  // The texts of a card have to match completely and in order, while a tooltip only has to contain
  // the one given line. An empty line means that a click opens no tooltip.
  const struct {
    std::string item;
    Lines card;
    std::string inTooltip;
  } cases[] = {
      {"usa_tank#10", {"Tank", "10", beside(50, "usa_tank", 2)}, "Damage"},
      {"usa_super_heavy_tank#1", {"Fortress", "1", beside(0, "usa_super_heavy_tank", 1), "New"}, "Health"},
      {"germany_heavy_tank#1", {"Heavy", "1", beside(0, "germany_heavy_tank", 1), "New"}, "Health"},
      {"usa_general_scout#5", {"5", dawson}, "Maj. Dawson"},
      {"usa_tank_winter", {winter, "Skin", "New"}, "Details"},
      {"ThreeBridges", {"New map"}, "Three Bridges"},
      {"Coins#1200", {"1200"}, "Coins"},
      {"Tokens#50", {"50"}, "Tokens"},
      {"Contracts#3", {"3"}, "Contracts"},
      {"CosmeticsTickets#20", {"20"}, "Skin tickets"},
      {"StandardTickets#2", {"2"}, "Ranked tickets"},
      {"SpecialTickets#1", {"1"}, "Premium tickets"},
      {"SkillPoints#40", {"40"}, "Skill points"},
      {"GrowthFund", {"Growth fund"}, ""},
      {"growthfund_USA", {"USA fund"}, ""},
      {"mp_usa_infantry#15", {"Rifles", "15"}, "Mastery points"},
      {"joker_epic#2", {"2"}, "Details"},
      {"joker_mastery_rare#4", {"4"}, "Details"},
      {"PassPoints#100", {"100"}, "Pass points"},
      {"avatar_pilot", {"Portrait"}, "Pilot"},
      {"frame_gold", {"Frame"}, "Gold frame"},
      {"list_better_shards", {"Better cards"}, "Better cards"},
      {"lootbox_small", {"Crate"}, "Supply crate"},
      {"lootbox_large", {"Crate"}, "Details"},
      {"PassPremium", {"Premium pass"}, "Premium pass"},
      {"PassLevel#2", {"Pass level"}, ""},
      {"event_pass_quest_week", {"Event pass"}, ""},
      {"SubsDay#7", {"7"}, "Subscription days"},
      {"SeasonPoints#30", {"30"}, "Season points"},
  };
  for (const auto& one : cases) {
    const auto item = ItemOf(one.item);
    // A null item ends the test here, before the card is initialized with it.
    ASSERT_TRUE(item) << one.item;
    // The card loads asynchronously, so its texts are read only after the loading has finished.
    Finish(Put<UIRewardCard>("Items/RewardCard", one.item)->InitializeAsync(item));
    EXPECT_EQ(Texts(one.item), one.card);
  }
  // A loss of rating has to keep its sign on the card: -12 is shown as "-12".
  Put<UIRatingRewardCard>("Items/RatingCard", "Rating")->Initialize(protomodel::cards::Nation::USA, -12);
  EXPECT_THAT(Texts("Things/Rating"), ElementsAre("-12"));
  Expect("Table");

  for (const auto& one : cases) {
    Click(one.item);
    if (one.inTooltip.empty()) {
      // This also needs the tap of the round before to have worked: GrowthFund comes right after
      // SkillPoints#40, whose SimpleTooltip would otherwise still be found here.
      EXPECT_FALSE(Find("SimpleTooltip")) << one.item;
      continue;
    }
    // Shards of a card open the large card tooltip, and the other kinds the simple one. Waiting
    // for the wrong name would wait for something that doesn't come.
    const auto texts = TextsOfTooltip(ItemOf(one.item)->As<CardShardItem>() ? "CardTooltip" : "SimpleTooltip");
    EXPECT_THAT(texts, Contains(one.inTooltip)) << one.item;
    TapAnywhere();
  }
}

// Reuses one card for three items in a row, then checks the slot that introduces a skin. The added
// crate has a reward for league "0" alone, which the third item depends on.
TEST_F(ItemsJourney, ACardShowsItsLastItemAndIntroducesASkinOnce) {
  StartWithTable({.config = R"({"lootboxes": {"crate_of_coins": {"level": 1, "leagueRewards": {"0": "Coins#500"}}}})"});
  const auto card = Put<UIRewardCard>("Items/RewardCard", "Refilled");
  // This loading is deliberately left unfinished while the next item is set. When it finishes
  // afterwards, it must not bring the portrait back over the tokens.
  const auto slow = card->InitializeAsync(ItemOf("avatar_pilot"));
  // The chance is a fraction and the tooltip shows it as a percentage: 0.125 becomes "Chance:
  // 12.5%". The range "3 - 6" takes the place of an amount on the card.
  card->Initialize(ChanceItem(0.125, "3 - 6", ItemOf("Tokens")));
  Finish(slow);
  Click("Refilled");
  EXPECT_THAT(TextsOfTooltip("SimpleTooltip"), Contains("Chance: 12.5%"));
  EXPECT_THAT(Texts("Refilled"), ElementsAre("3 - 6"));
  // The texts alone wouldn't reveal a late picture of the former item, so the sprite is compared
  // too.
  EXPECT_EQ(PartAt<Image>(card, "IconImage")->GetSprite()->Name(), "Tokens");
  // The crate knows none of the higher leagues, and gives the same there.
  Finish(card->InitializeAsync(ItemOf("crate_of_coins")));
  EXPECT_THAT(Texts("Refilled"), ElementsAre("500"));

  const auto slot = Put<UIRewardCardSlot>("Items/RewardCardSlot", "Slot");
  Lines introduced;
  // Records the id and returns a task that is already complete, so the slot has nothing to wait
  // for.
  const auto introduce = [&](std::string id) { return introduced.push_back(id), CompletedTask(); };
  // Both callbacks are the same function and write to the same list. The single entry expected
  // below therefore proves that the two together were called once.
  slot->SetCard(ItemOf("usa_tank_winter"), introduce, introduce, true);
  slot->Show();
  Wait(400ms);
  // The slot isn't shown yet after 400 ms, although Show was called: the introduction comes first.
  // It is given 4 s more before the slot must be there.
  EXPECT_FALSE(slot->IsShown());
  Wait(4s);
  EXPECT_TRUE(slot->IsShown());
  EXPECT_THAT(introduced, ElementsAre("usa_tank_winter"));
  EXPECT_THAT(Texts("Slot"), Contains("Special"));
}

// The window is opened from the tooltip of a card on the table. Deactivating the table stands for
// leaving the screen, and has to close the window as well.
TEST_F(ItemsJourney, TheRulesOfJokersGoWithTheirScreen) {
  StartWithTable();
  Put<UIRewardCard>("Items/RewardCard", "Joker")->Initialize(ItemOf("joker_epic#2"));
  Click("Joker");
  ClickText("Details");
  Expect("JokerPopupRulesWindow");
  _table->GetGameObject()->SetActive(false);
  ExpectGone("JokerPopupRulesWindow");
}

TEST_F(ItemsJourney, ACardWhosePictureIsMissingStopsLoading) {
  // The avatar is added by the config with a path at which there is no picture, so loading its
  // sprite has to fail.
  StartWithTable({.config = R"({"profileAvatars": {"avatar_new": {"rewardSprite": "Art/AvatarNew.svg"}}})"});
  // Has to come before the card is initialized, since the error that names this path is expected
  // from then on.
  AllowError("Art/AvatarNew.svg");
  Put<UIRewardCard>("Items/RewardCard", "Card")->Initialize(ItemOf("avatar_new"));
  Expect("Card", "Portrait");
  // Waiting for the loading sign to go comes before the look at the icon. Only then does a missing
  // icon mean that loading has ended without one, and not that it is still under way.
  ExpectGone("Card/LoadingObj");
  EXPECT_FALSE(Find("Card/IconImage"));
}

// Declares each card limited and part of the same event, whatever the profile and config say. This
// lets the card tooltip below show its "To the draw" line for an ordinary tank.
class LimitedCards final : public Implements<ILimitedCardsCache, IDrawGuaranteedCardsCache> {
  bool IsCardLimited(const std::string&) const override { return true; }
  std::optional<std::string> TryFindEventIdByCard(const std::string&, const protomodel::player::Profile&,
                                                  const protomodel::config::Config&) const override {
    return "draw_skins";
  }
};

// Hides the types of presenter and values behind one signature, so that different families fit
// into one table. The values are captured by copy, because the temporaries in the table are gone
// when the function is called.
template <class TPresenter, class TValues>
std::function<void(const Vector3&)> Opener(TValues values) {
  return [values](const Vector3& position) { TooltipExtensions::Show<TPresenter>(values, position); };
}

// Opens each family at two corners and in the centre, in both layouts. Start runs anew for each
// layout, and the values are built again after it.
TEST_F(ItemsJourney, EveryFamilyOfTooltipsStaysOnTheScreen) {
  using protomodel::match::PlayerMatchStatisticsType;
  for (const bool isPhone : {false, true}) {
    StartWithTable({.isPhone = isPhone, .services = [](ContainerBuilder& builder) {
                      // One instance answers for both interfaces, so the two questions about a
                      // card can't be answered differently.
                      builder.Register<LimitedCards>(Lifetime::Singleton).AsImplementedInterfaces();
                    }});
    const auto statistics = std::make_shared<protomodel::match::MatchUnitStatistics>();
    // The statistics tooltip cuts fractions off and doesn't round: 0.456 becomes " 45%" and 1240.9
    // becomes " 1240". The " 0" expected beside them belongs to a value that isn't set here.
    statistics->statistics[PlayerMatchStatisticsType::Efficiency].Set().value = 0.456;
    statistics->statistics[PlayerMatchStatisticsType::DamageMade].Set().value = 1240.9;
    SkillTooltipValues skill;
    // The level passed here counts from zero, while the tooltip counts from one, so 0 is expected
    // as "Level 1".
    skill.SetupActiveSkill("skill_recon", 0,
                           *battle::EngineDB::Assets().Find<simulation::SkillData>("Battle/Skills/Recon"));
    skill.NotEnoughBattlePoints = true;
    SkillTooltipValues grown;  // from the first level to the last
    grown.SetupPassiveSkill("passive_team_points", 10,
                            *battle::EngineDB::Assets().Find<simulation::SkillPassiveData>("Battle/Skills/TeamPoints"));
    // These values are only built, not opened as a tooltip. At the last level there is no further
    // one to announce, so the field has to stay empty.
    EXPECT_EQ(grown.AvailableAtLevel, std::nullopt);
    const auto icon = Assets::Load<Sprite>("icon:speed");
    // The time left is rounded up to whole seconds: 4200 ms is expected as "0:05", so an effect
    // that still runs doesn't read as zero.
    const EffectModel march{{},   icon.Result(),     "Speed +30%", [](auto) { return TimeSpan(4200ms); },
                            true, {0.4f, 0.8f, 0.4f}};

    // The texts are a subset that the tooltip must contain, and an empty list leaves only the
    // screen check. Differences are worked out by the tooltip: a range of 38 that grows to 39.9 is
    // shown as "+1.9 m".
    const struct {
      std::string view;
      std::function<void(const Vector3&)> open;
      Lines texts;
    } families[] = {
        {"SimpleTooltip",
         Opener<SimpleTooltip>(SimpleTooltipValues{"Large crate",
                                                   "Cards of several units.",
                                                   12.5,
                                                   "Opens in the next league.",
                                                   "Once a day.",
                                                   {},
                                                   {},
                                                   [] {}}),
         {"Chance: 12.5%", "Details"}},
        {"OneLineTooltip",
         Opener<OneLineFlexibleTooltip>(
             OneLineFlexibleTooltipValues{"This line is too long for its tooltip, and so it wraps."}),
         {}},
        {"BattlePassTooltip",
         Opener<BattlePassTooltip>(BattlePassTooltipValues{"Tokens", "They buy crates.", true}),
         {"You need the premium pass to collect this."}},
        {"LeagueTooltip", Opener<LeagueInfoTooltip>(LeagueInfoTooltipValues{"corporal"}), {"Reached"}},
        {"RankedTooltip", Opener<RankedMatchTooltip>(RankedMatchTooltipValues()), {"Premium tickets: <b>2</b>"}},
        {"UnitLevelTooltip", Opener<UnitLevelTooltip>(UnitLevelTooltipValues{3, 10}), {"Level 3 of 10"}},
        {"UnitSkillTooltip",
         Opener<UnitSkillTooltip>(UnitSkillTooltipValues{
             "Steady aim", "Hits harder while it stands still.", 2, {{0.3f, 0.7f, 1}, "Rare skill"}}),
         {"Level 2", "Rare skill"}},
        {"MasteryTooltip",
         Opener<MasteryParameterTooltipPresenter>(
             MasteryParameterTooltipValues{protomodel::mastery::UnitParameter::FireRange, 38, 39.9, 1, 3}),
         {"Range", "+1.9 m"}},
        {"StatisticsTooltip",
         Opener<CardStatisticsTooltip>(CardStatisticsTooltipValues{statistics, true}),
         {" 45%", " 1240", " 0"}},
        {"CardTooltip",
         Opener<CardTooltip>(CardTooltipValues{"usa_tank", 1, 1, 0, 5, true, true}),
         {"95.0", "13.2", "To the draw"}},
        {"SkillTooltip", Opener<SkillTooltip>(skill), {"Recon Flight", "Level 1", "Not enough command points."}},
        {"TierTooltip", Opener<TierTooltip>(TierTooltipValues{2, 6, 2, 30, 10, 150, true}), {"6/s", "+2/s", "+10"}},
        {"BuffsTooltip", Opener<UnitBuffsTooltip>(UnitBuffsTooltipValues{{march}}), {"Speed +30%", "0:05"}},
    };
    const auto area = Screen::SafeArea();
    for (const auto& [view, open, texts] : families) {
      // At 40 units from two opposite corners a tooltip has little room on two sides and must move
      // to stay on the screen. TextsOfTooltip does the check at each point.
      for (const auto point : {area.Min() + Vector2{40, 40}, area.Max() - Vector2{40, 40}, area.Center()}) {
        TapAnywhere();
        // The tooltip of the point before must be gone right after the tap. Otherwise the next
        // wait could be met by the old one, still at its old place.
        EXPECT_FALSE(Find(view)) << view;
        open({point.x, point.y});
        EXPECT_THAT(TextsOfTooltip(view), IsSupersetOf(texts)) << view;
      }
      // Taken after the last point, so the picture shows the tooltip opened at the centre.
      Picture(view);
      TapAnywhere();
    }
  }
}

// Requests follow each other here before the former tooltip has come, faded in or loaded. What is
// shown must belong entirely to the last request.
TEST_F(ItemsJourney, TheLatestTooltipWins) {
  StartWithTable();
  const Vector3 middle{960, 540};
  // With these two flags the tooltip appears after a delay, in which a key can cancel it and
  // another call can replace it. The calls below without flags take the defaults.
  const auto hover = [&](const std::string& title) {
    TooltipExtensions::ShowSimpleTooltip({title}, middle, false, true);
  };

  hover("Hidden in time");
  Wait(200ms);
  // The key comes while the tooltip is still waiting. The second that follows is long enough for
  // it to appear if it had not been cancelled.
  Press(Key::Space);
  Wait(1s);
  EXPECT_FALSE(Find("SimpleTooltip"));

  hover("First");
  Wait(200ms);
  hover("Second");
  // At the check 360 ms have passed since "First" was requested, but only 160 ms since "Second".
  Wait(120ms);  // the wait counts from the first one
  Wait(40ms);   // and the frame after its end is the first that shows something
  EXPECT_THAT(Texts("SimpleTooltip"), ElementsAre("Second"));
  TooltipExtensions::ShowSimpleTooltip({"Third"}, middle);  // while that fades in
  EXPECT_THAT(TextsOfTooltip("SimpleTooltip"), ElementsAre("Third"));

  TooltipExtensions::ShowCardTooltip("usa_tank", middle);
  // The first card's data may still be loading at this point. If it arrived late, it could mix the
  // tank's numbers into the pillbox's tooltip.
  TooltipExtensions::ShowCardTooltip("usa_pillbox", middle);
  const auto armor = Finish(UnitStatsUtils::GetBaseParameters("usa_pillbox")).Armor;
  TextsOfTooltip("CardTooltip");
  // Guards the comparison that follows: with an armour of zero, a line that was never filled could
  // look right.
  EXPECT_GT(armor, 0);
  EXPECT_THAT(Texts("CardTooltip/Armor"), ElementsAre("Armour", Format("{0:F1}", armor)));
  EXPECT_THAT(Texts("CardTooltip/Speed"), ElementsAre("Speed", "0.0"));  // not the tank's
  // The expected health is computed for level 1 in both cases. The tooltip must show that too, and
  // not the values of the card that the player has.
  for (const std::string id : {"usa_super_heavy_tank", "usa_tank"}) {  // the second is the player's, of a higher level
    TooltipExtensions::ShowCardTooltip(id, middle);
    const auto base = Finish(UnitStatsUtils::GetBaseParameters(id));
    EXPECT_THAT(TextsOfTooltip("CardTooltip"),
                Contains(Format("{0:F1}", UnitStatsUtils::CalculateParameters(base, id, 1, 1, 0).Health)));
  }

  // The next player on this device has never had a premium ticket.
  const auto countPremiumLines = [&] {
    // Shows the tooltip anew at each call, so the second count also proves that the premium line
    // of the first doesn't remain.
    TooltipExtensions::Show<RankedMatchTooltip>(RankedMatchTooltipValues(), middle);
    return std::ranges::count_if(TextsOfTooltip("RankedTooltip"),
                                 [](const std::string& text) { return text.starts_with("Premium"); });
  };
  EXPECT_EQ(countPremiumLines(), 1);
  // The entry is removed and not set to zero, because a player who never had the currency has no
  // entry at all.
  MetaServer::Profile()->currencies.Remove(protomodel::common::CurrencyId::SpecialTickets);
  EXPECT_EQ(countPremiumLines(), 0);

  // The long text must make the tooltip exactly 300 wide and wrap, while the short one must leave
  // it below 150. So the width follows the text up to a limit.
  for (const auto& [text, isWrapped] : {std::pair("A line that is too long for its tooltip", true), {"Short", false}}) {
    TooltipExtensions::ShowOneLineFlexibleTooltip({text}, middle);
    TextsOfTooltip("OneLineTooltip");
    const auto width = Find("OneLineTooltip")->GetComponent<RectTransform>()->Size().x;
    EXPECT_TRUE(isWrapped ? width == 300 : width < 150) << width;
  }

  // A condition that returns shows its line again, and the last effect takes all tooltips with it.
  bool isInCover = false;
  TimeSpan left = 3s;
  const auto icon = Assets::Load<Sprite>("icon:shield");
  // This effect depends on a condition and has no time, the next one on time alone. Both capture
  // locals by reference, so the test can change them while the tooltip is open, and they have to
  // outlive it.
  const EffectModel cover{{}, icon.Result(), "Cover", {}, false, {}, [&](auto) { return isInCover; }};
  const EffectModel march{{}, icon.Result(), "March", [&](auto) { return left; }, true};
  TooltipExtensions::Show<UnitBuffsTooltip>(UnitBuffsTooltipValues{{cover, march}}, middle);
  EXPECT_THAT(TextsOfTooltip("BuffsTooltip"), ElementsAre("March", "0:03"));
  isInCover = true;
  // Zero time ends "March" in the same step in which "Cover" appears. One line is thus replaced by
  // another without the tooltip being opened again.
  left = {};
  EXPECT_THAT(TextsOfTooltip("BuffsTooltip"), ElementsAre("Cover"));
  isInCover = false;
  ExpectGone("BuffsTooltip");
  // The card tooltip from earlier in this test must not come back when the effects are gone.
  EXPECT_FALSE(Find("CardTooltip"));
}

// A friend who joins the player, or leaves him, changes the screen without a touch.
TEST_F(ItemsJourney, ATooltipGoesWithItsScreen) {
  Start();
  const auto screens = GlobalServices::Get<ILegacyStateSwitcher>();
  Click("BattleButton");
  Click("Tickets");
  Expect("RankedTooltip");
  // Changes the screen directly through the service. A click on a button would close the tooltip
  // by itself and prove nothing.
  screens->GoToMetaCards();
  Expect("MetaCardsUIWindow");
  ExpectGone("RankedTooltip");
  TooltipExtensions::ShowSimpleTooltip({.title = "Troops"}, {960, 540, 0});
  Expect("SimpleTooltip");
  screens->GoToLobbyIdle();
  ExpectMenu();
  ExpectGone("SimpleTooltip");

  // One that can't be shown leaves the close key to the screen.
  screens->GoToMetaCards();
  Expect("MetaCardsUIWindow");
  AllowError("There is no league");
  // No league has this id, so showing fails with the error allowed above. If the failed tooltip
  // still counted as open, Escape would go to it and the menu wouldn't come.
  TooltipExtensions::Show<LeagueInfoTooltip>(LeagueInfoTooltipValues{"gone"}, {960, 540, 0});
  Press(Key::Escape);
  ExpectMenu();
}

}  // namespace
}  // namespace game
