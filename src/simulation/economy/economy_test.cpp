/*
 * Plays small battles on a test field and compares the economy's state and events with worked
 * numbers. A test builds a Field from a config, changes components in its frame directly or sends
 * commands, lets time pass with Advance or Run, and then reads the players, teams and points. Many
 * tests walk through a table of cases. The expected numbers depend on the field's own assets, such
 * as those named "Field/...", so a change of that data also changes what is right here.
 */
#include <gmock/gmock.h>

#include "simulation/bot/bot.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/battle_points_system.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/commands.h"
#include "simulation/economy/events.h"
#include "simulation/economy/resource_package.h"
#include "simulation/economy/signals.h"
#include "simulation/economy/tier_system.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/movable.h"
#include "simulation/scenario/tags.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_effects.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/testing/test_field.h"

namespace game::simulation {
namespace {

using test::Field;
using test::FieldConfig;
using test::IsNear;
using ::testing::ElementsAre;
using ::testing::Pair;
using ::testing::SizeIs;
using enum CaptureState;

// Plays one long story: each step starts from the timer and owner that the step before has left,
// so steps can't be reordered or left out.
TEST(CaptureTest, PointsFollowWhoeverIsThere) {
  Field field;
  auto& frame = field.frame;
  const auto point = field.Find<CapturePoint>(test::kPoint);
  const auto site = field.Find<ConstructionPoint>({12, 0, 0});
  const EntityRef squads[] = {field.Spawn(0, test::kAside), field.Spawn(1, test::kAside)};
  // These references are taken before anything happens and read after the last step, when they
  // hold the events of the whole story.
  const auto& changes = field.events.Of<EventOnCapturePointStatusChanged>();
  const auto& invasions = field.events.Of<EventOnCapturePointInvaded>();
  const auto& captures = field.events.Of<EventOnCapturePointCaptured>();
  const auto& owners = field.events.Of<EventOnCapturePointOwnerChanged>();
  const struct {
    // Holds "1" for the first squad and "2" for the second; whoever isn't named stands aside. An
    // owner of -1 is nobody, and the timer is the one after the step.
    std::string_view inside;
    FP seconds;
    CaptureState state;
    int owner;
    FP timer;
  } steps[] = {
      {"1", 1, Capturing, -1, 5},     {"12", 1, Capturing, -1, 5}, {"", 1, Capturing, -1, 3},
      {"", 2, Neutral, -1, 0},        {"2", 1, Capturing, -1, 5},  {"1", 2.25_fp, Capturing, -1, 5},
      {"1", 1.1_fp, Captured, 0, 10}, {"2", 1, Captured, 0, 6},    {"12", 1, Captured, 0, 6},
      {"", 1, Captured, 0, 8},        {"2", 3, Capturing, -1, 5},  {"2", 1.05_fp, Captured, 1, 10},
      {"1", 0.5_fp, Captured, 1, 8},  {"2", 2, Captured, 1, 10},
  };
  // The numbers follow from a whole of 10, a gain of 5 a second, a loss of 4, and 2 for both
  // decline and recovery. In the sixth step the first squad needs 1.25 s to wear down the other's
  // 5 and gains 5 in the remaining second. In the eleventh the 8 left to the owner last 2 s, and
  // the third second brings the attacker 5.
  for (const auto& [inside, seconds, state, owner, timer] : steps) {
    SCOPED_TRACE(inside);
    for (int i = 0; i < 2; ++i)
      field.Put(squads[i],
                inside.find(static_cast<char>('1' + i)) != std::string_view::npos ? test::kPoint : test::kAside);
    field.Run(seconds);
    const auto& component = *frame.Get<CapturePoint>(point);
    EXPECT_EQ(component.state, state);
    EXPECT_TRUE(IsNear(component.timer, timer)) << ToString(component.timer);
    EXPECT_EQ(frame.Get<PlayerComponent>(point)->value.Index(), owner);
    // Player 0 is in team 1 and player 1 in team 2, while a point without an owner has team 0.
    EXPECT_EQ(frame.Get<TeamComponent>(point)->index, owner + 1);
    EXPECT_EQ(frame.Get<PlayerComponent>(site)->value.Index(), owner) << "its site is the owner's";
    EXPECT_EQ(frame.Get<ResourceGenerator>(point)->enabled, owner >= 0);
  }

  // Collects one value from each event, so that a whole sequence can be compared at once. The
  // events[0] within decltype is never evaluated, so an empty list does no harm.
  const auto each = [](const auto& events, auto read) {
    std::vector<decltype(read(events[0]))> all;
    for (const auto& event : events) all.push_back(read(event));
    return all;
  };
  // When the first squad takes progress over from the second, the state stays Capturing, so that
  // step adds no entry.
  EXPECT_THAT(each(changes, [](const auto& e) { return e.newState; }),
              ElementsAre(Capturing, Neutral, Capturing, Captured, Capturing, Captured));
  EXPECT_THAT(each(invasions, [](const auto& e) { return std::pair(e.owner.Index(), e.invader.Index()); }),
              ElementsAre(Pair(-1, 0), Pair(-1, 1), Pair(0, 1), Pair(1, 0)))
      << "not again before the point has recovered";
  // Both entries are the same point, named as each side calls it.
  EXPECT_THAT(each(captures, [](const auto& e) { return std::pair(e.invader.Index(), e.id); }),
              ElementsAre(Pair(0, CapturePointId::myB), Pair(1, CapturePointId::enemyB)));
  // A point goes from one player to the other by way of having no owner, hence the -1 before the
  // second capture.
  EXPECT_THAT(each(owners, [](const auto& e) { return PlayerRef(e.oldOwner).Index(); }), ElementsAre(-1, 0, -1));
}

TEST(CaptureTest, NotEverybodyCounts) {
  const struct {
    const char* name;
    // Being at the point and capturing it are separate: without a Conqueror or in cover, a squad
    // gets its mark but makes no progress.
    bool isAtThePoint, captures;
    void (*prepare)(Frame& frame, EntityRef point, EntityRef squad);
  } cases[] = {
      {"anybody", true, true, [](Frame&, EntityRef, EntityRef) {}},
      {"no conqueror", true, false, [](Frame& frame, EntityRef, EntityRef squad) { frame.Remove<Conqueror>(squad); }},
      {"in cover", true, false,
       [](Frame& frame, EntityRef, EntityRef squad) { frame.Get<Coverable>(squad)->isInCover = true; }},
      {"still appearing", false, false,
       [](Frame& frame, EntityRef, EntityRef squad) {
         // The component is set on the units, as it is they who must not count as present.
         for (const auto unit : frame.Resolve(frame.Get<Squad>(squad)->units)) frame.Set(unit, DelayedAppearingUnit{});
       }},
      {"uncapturable", false, false,
       [](Frame& frame, EntityRef point, EntityRef) {
         // This buff belongs to the point, so it keeps away a squad that has nothing wrong with
         // it.
         const Effect effect{.type = EffectType::Uncapturable};
         AddBuff(frame, *frame.GetOrAdd<BuffList>(point), {&effect, 1}, 100, 0);
       }},
  };
  for (const auto& [name, isAtThePoint, captures, prepare] : cases) {
    SCOPED_TRACE(name);
    Field field;
    const auto point = field.Find<CapturePoint>(test::kPoint);
    const auto squad = field.Spawn(0, test::kPoint);
    prepare(field.frame, point, squad);
    field.Advance();
    EXPECT_EQ(field.frame.Has<AtTheCapturePoint>(squad), isAtThePoint);
    // Compares two truths, so a case fails both when a squad captures that shouldn't and when one
    // doesn't that should.
    EXPECT_EQ(field.frame.Get<CapturePoint>(point)->state == Capturing, captures);
    field.Put(squad, test::kAside);
    field.Advance();
    // Holds for the squads that never had a mark, too.
    EXPECT_FALSE(field.frame.Has<AtTheCapturePoint>(squad));
  }
}

TEST(CaptureTest, ABattleIsWonByWhoeverTakesItsPoints) {
  auto config = FieldConfig();
  config.victoryPointData = {AssetIdOf("Field/PerPoint")};
  Field field(config);
  auto& frame = field.frame;
  // The squad starts away from the strategic point and has to walk there, so this covers movement,
  // capture and victory points together.
  const auto squad = field.Spawn(1, {18, 1, 0});
  field.Advance();
  for (const auto unit : frame.Resolve(frame.Get<Squad>(squad)->units))
    TrySetMoveTarget(frame, unit, test::kStrategicPoint);
  const auto& teams = frame.Globals<Globals>().teams;
  for (auto& team : frame.Globals<Globals>().teams) team.state.victoryPoints = 50;
  int defeats = 0;
  // The limit of 1000 ticks ends the test if nobody is ever defeated.
  for (int i = 0; i < 1000 && defeats == 0; ++i) {
    field.Advance();
    defeats += field.Count<EventOnPlayerDefeated>();
  }
  EXPECT_EQ(defeats, 1);
  EXPECT_EQ(frame.Globals<Globals>().gameState, GameState::Ending);
  // The last loss may go past zero, so the exact value isn't asked for.
  EXPECT_LE(teams[0].state.victoryPoints, 0);
  EXPECT_GT(teams[1].state.victoryPoints, 40) << "it lost only until it had the point";
}

TEST(VictoryPointsTest, FallByTheHeldPoints) {
  const struct {
    const char* data;
    // How many points each team holds; `lost` gives in the same order what each team itself loses.
    // With the first data, holding one point fewer costs 10 more a second, while equal numbers
    // leave both at 1.
    int held[2];
    FP lost[2];  // a second
  } cases[] = {
      {"VictoryPoints", {2, 1}, {1, 11}},
      {"VictoryPoints", {1, 1}, {1, 1}},
      {"Field/PerPoint", {3, 1}, {0.25_fp, 1.75_fp}},
      {"Field/PerPoint", {0, 0}, {1, 1}},
      {"Field/PerPoint", {2, 2}, {1.5_fp, 1.5_fp}},
  };
  for (const auto& [data, held, lost] : cases) {
    auto config = FieldConfig();
    config.victoryPointData = {AssetIdOf(data)};
    Field field(config);
    auto& frame = field.frame;
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j < held[i]; ++j) {
        // A bare entity with an owner, a team and the debiting component is enough to count as a
        // held point; it needs no place and no CapturePoint.
        const auto point = frame.Create();
        frame.Set(point, VictoryPointsDebiting{});
        frame.Set(point, PlayerComponent{PlayerRef(i)});
        frame.Set(point, TeamComponent{static_cast<std::uint8_t>(i + 1)});
      }
    auto& teams = frame.Globals<Globals>().teams;
    // Far more than the 11 that a team can lose here in the second, so nobody is defeated
    // meanwhile.
    for (auto& team : teams) team.state.victoryPoints = 1000;
    field.Run(1);
    for (std::size_t i = 0; i < 2; ++i)
      EXPECT_TRUE(IsNear(1000 - teams[i].state.victoryPoints, lost[i]))
          << data << held[0] << held[1] << " " << ToString(teams[i].state.victoryPoints);
  }
}

TEST(EconomyCommandTest, OnlyScenariosFreezePointsAndPlacePackages) {
  for (const bool isTutorial : {false, true}) {
    auto config = FieldConfig();
    config.isTutorial = isTutorial;
    Field field(config);
    auto& frame = field.frame;
    FreezeVictoryPointsCommand freeze;
    freeze.freezeVictoryPoints = true;
    field.Send(1, freeze);
    const auto before = TryGetTeam(frame, 1)->state.victoryPoints;
    field.Advance();
    // Outside a tutorial the command is refused and the points go on falling, so "unchanged" has
    // to equal isTutorial.
    EXPECT_EQ(TryGetTeam(frame, 1)->state.victoryPoints == before, isTutorial);

    // The place is made by hand from the three components that the command filters by, and its tag
    // has to match the command's.
    const auto spot = frame.Create();
    frame.Set(spot, Transform3D{test::kAside, {}});
    frame.Set(spot, TutorialStringTag{QString30("gift")});
    frame.Set(spot, CustomResourcePackageSpawnPoint{.pointRef = {AssetIdOf("Field/Package")}});
    const auto& collected = field.events.Of<EventOnResourcePackagePointCollected>();
    ActivateCustomResourcePackageSpawnPoint place;
    place.Tag = "gift";
    place.UseCustomConquerParams = true;
    place.CaptureSpeed = 4;
    // The second package asks for a negative supply. It is still placed and collected, but has to
    // bring 0 rather than take something away.
    for (const auto supply : {70, INT32_MIN}) {
      place.Supply = supply;
      field.Send(1, place);
    }
    // Starting from nothing leaves only the packages and the income in the sum: 70 + 0 + 1 with
    // packages, 1 without.
    field.StateOf(0).supply = 0;
    field.Spawn(0, test::kAside);
    field.Run(0.5_fp);
    EXPECT_THAT(collected, SizeIs(isTutorial ? 2 : 0));
    EXPECT_EQ(Round(field.StateOf(0).supply), isTutorial ? 71 : 1);
  }
}

// The army of the cases crosses the stages at 20 and 40 team points: 8 stays 8 up to 19, falls to
// 6 at 20 and to 4 at 40. The 2.1 shows that income is rounded up to 3 before it is spread over
// the ticks.
TEST(ResourceTest, IncomeDependsOnTheArmy) {
  const struct {
    FP perSecond;
    std::int32_t teamPoints;
    FP income;  // rounded up
  } cases[] = {{2.1_fp, 0, 3}, {8, 19, 8}, {8, 20, 6}, {8, 39, 6}, {8, 40, 4}, {0, 0, 0}};
  Field field(FieldConfig(), 4);
  auto& frame = field.frame;
  for (const auto& [perSecond, teamPoints, income] : cases) {
    // Overwrites the generators of all building constructors, so every player's base yields what
    // the case says.
    for (auto [entity, generator, constructor] : frame.Filter<ResourceGenerator, BuildingConstructor>())
      generator = {.debuffStagesData = {AssetIdOf("Field/Debuff")}, .supplyPerSecond = perSecond, .enabled = true};
    auto& state = field.StateOf(0);
    state.teamPoints = teamPoints;
    const auto before = state.supply;
    field.Advance();
    EXPECT_EQ(state.supply - before, income * frame.DeltaTime()) << ToString(perSecond) << " " << teamPoints;
    // The calculation itself doesn't round: the base is the plain value, and only the debuffed one
    // rounded up gives the income that is paid.
    const auto [base, debuffed] = CalculateResourcesByPlayer(frame, PlayerRef(0));
    EXPECT_EQ(base.supply, perSecond);
    EXPECT_EQ(Ceiling(debuffed.supply), income);
  }

  // A point pays all players of its team.
  field.Spawn(2, test::kPoint);
  // The last case has left all bases with an income of 0, so what comes in now is the point's. Two
  // seconds at 5 a second fill its whole of 10.
  field.Run(2);
  const std::array before{field.StateOf(0).supply, field.StateOf(1).supply, field.StateOf(2).supply};
  field.Advance();
  // Players 0 and 2 share a team, so both get the full 3 and don't divide it; player 1 of the
  // other team gets nothing.
  EXPECT_EQ(field.StateOf(0).supply - before[0], 3 * frame.DeltaTime());
  EXPECT_EQ(field.StateOf(1).supply, before[1]);
  EXPECT_EQ(field.StateOf(2).supply - before[2], 3 * frame.DeltaTime());
}

TEST(ResourceTest, AConvoyRaisesTheIncomeOfItsPlayer) {
  Field field;
  auto& frame = field.frame;
  const Effect convoy{.value = 2, .type = EffectType::IncreasedSupplyIncome};
  for (auto [entity, generator, constructor, owner] :
       frame.Filter<ResourceGenerator, BuildingConstructor, PlayerComponent>()) {
    generator = {.supplyPerSecond = 5, .enabled = true};
    // Only the generator of player 0 gets the buff, whose value of 2 doubles his 5, while player 1
    // shows that the others keep theirs.
    if (owner.value == PlayerRef(0)) AddBuff(frame, *frame.GetOrAdd<BuffList>(entity), {&convoy, 1}, 9, 0);
  }
  const std::array before{field.StateOf(0).supply, field.StateOf(1).supply};
  field.Advance();
  EXPECT_EQ(field.StateOf(0).supply - before[0], 10 * frame.DeltaTime());
  EXPECT_EQ(field.StateOf(1).supply - before[1], 5 * frame.DeltaTime());
}

// Each modifier is checked by its effect: an income of 3 becomes 6, a team point limit of 20
// becomes 30, and a second of capturing brings 2.5 instead of 5.
TEST(ResourceTest, GameModesChangeTheEconomy) {
  using enum NumericModifierKey;
  auto config = FieldConfig();
  config.resourcePackagePointsManagerConfigRef = {AssetIdOf("Field/Packages")};
  config.GlobalBattleModifiers.NumericModifiers = {{SupplyIncomeModifier, 1, 2},
                                                   {TeampointsMaxModifier, 0, 1.5_fp},
                                                   {CapturePointSpeed, 9, 0.5_fp},
                                                   {ResourcePackCooldownModifier, 2, 1.5_fp}};
  Field field(config);
  auto& frame = field.frame;
  field.StateOf(0).supply = 0;
  field.Spawn(0, test::kPoint);
  // One second at half speed doesn't capture the point, so it adds nothing to the income.
  field.Run(1);
  EXPECT_TRUE(IsNear(field.StateOf(0).supply, 6));
  field.StateOf(0).supply = 0;
  SkillData incomeAhead;
  incomeAhead.type = SkillType::InstantResources;
  incomeAhead.duration = 10;
  incomeAhead.value = 1;
  ActivateSkillInstantly(frame, incomeAhead, {.player = PlayerRef(0)}, 1);
  // The skill pays 10 seconds of income at once, and the modifier counts here as well: 10 * 6 =
  // 60.
  EXPECT_TRUE(IsNear(field.StateOf(0).supply, 60));
  EXPECT_EQ(GetCurrentMaxTeamPointsAmount(frame, PlayerRef(0)), 30);
  EXPECT_TRUE(IsNear(frame.Get<CapturePoint>(field.Find<CapturePoint>(test::kPoint))->timer, 2.5_fp));
  EXPECT_EQ(frame.Get<ResourcePackagePointsManager>(frame.Singleton<ResourcePackagePointsManager>())
                ->nextSpawnTimestampSeconds,
            5);
}

TEST(ResourceTest, SquadsOccupyTeamPoints) {
  Field field;
  const auto before = field.StateOf(0).teamPoints;
  const auto squad = field.Spawn(0, test::kAside);
  EXPECT_EQ(field.StateOf(0).teamPoints, before + 3);
  EXPECT_EQ(field.StateOf(0).teamPointsMax, 20);
  field.frame.Destroy(squad);
  // The team points are compared after a tick has passed since the squad was destroyed.
  field.Advance();
  EXPECT_EQ(field.StateOf(0).teamPoints, before);
}

TEST(ResourceTest, NobodySpendsWhatHeHasNot) {
  Field field;
  auto& frame = field.frame;
  const PlayerRef player(0);
  // Just below the price, so that any rounding in the comparison would show. The refusal must
  // leave the supply as it was.
  field.StateOf(0).supply = 49.9_fp;
  EXPECT_FALSE(HasSupply(frame, player, 50));
  EXPECT_FALSE(TrySubtractSupply(frame, 50, player));
  EXPECT_EQ(field.StateOf(0).supply, 49.9_fp);
  // Adding a negative amount is allowed and stops at 0; 49.9 - 50 doesn't leave a debt of 0.1.
  EXPECT_TRUE(TryAddResource(frame, player, BattleResourceType::Supply, -50, false));
  EXPECT_EQ(field.StateOf(0).supply, 0);
  EXPECT_TRUE(TryAddResource(frame, player, BattleResourceType::Battlepoints, 99, true));
  EXPECT_EQ(GetBattleResource(frame, player, BattleResourceType::Battlepoints), 100);
  // Without a player the answer is -1, which can't be mistaken for an empty store.
  EXPECT_EQ(GetBattleResource(frame, PlayerRef(), BattleResourceType::Supply), -1);
}

TEST(BattlePointsTest, ComeWithTimeAndPoints) {
  Field field;
  auto& points = field.StateOf(0).battlePoints;
  points = 0;
  field.Run(3);
  EXPECT_EQ(Round(points), 3);
  field.Run(3);  // the rate has doubled on the way
  // The second three seconds bring 5 instead of 3, as the rate goes from 1 to 2 within them.
  EXPECT_EQ(Round(points), 8);
  const auto ofOther = field.StateOf(1).battlePoints;
  field.Spawn(0, test::kPoint);
  field.Run(2.5_fp);
  // Of the new points, 5 come from 2.5 s at the doubled rate and 7 from capturing the point.
  EXPECT_EQ(Round(points), 8 + 5 + 7);
  // The other player gets the 5 for the time alone.
  EXPECT_EQ(Round(field.StateOf(1).battlePoints - ofOther), 5);
}

TEST(BattlePointsTest, ComeWithLossesOfBothSides) {
  // The building belongs to player 0 and is removed as soon as it stands.
  const auto destroy = [](Field& field, const char* building) {
    RemoveBuilding(field.frame, InstantiateBuilding(field.frame, {AssetIdOf(building)}, {}, {}, PlayerRef(0)), false);
  };
  const struct {
    const char* name;
    // One entry for each player. For a building everybody but its owner gains, his teammate
    // included; for a squad the loser gets 2 and the player who killed it 6, and nobody else
    // gains.
    std::array<FP, 4> gains;  // the last player is a bot that gets a half
    std::function<void(Field&)> happen;
  } cases[] = {
      {"a watchtower", {0, 4, 4, 2}, [&](Field& field) { destroy(field, "Field/Tower"); }},
      {"a pillbox", {0, 3, 3, 1.5_fp}, [&](Field& field) { destroy(field, "Field/Bunker"); }},
      {"a squad",
       {2, 6, 0, 0},
       [](Field& field) {
         const auto squad = field.Spawn(0, test::kAside);
         // The signal is sent by hand, with the dead squad first and the killer second, so no
         // fight has to be played.
         field.frame.Signal(&ISignalOnSquadDead::OnSquadDead, squad, field.Spawn(1, test::kAside));
       }},
      {"victory points",
       {0, 1, 0, 0.5_fp},
       [](Field& field) { field.frame.Signal(&ISignalOnPlayerLooseVictoryPoints::OnPlayerLooseVictoryPoints, 2); }},
  };
  for (const auto& [name, gains, happen] : cases) {
    Field field(FieldConfig(), 4);
    const auto bot = field.frame.Create();
    // The Bot component sits on an entity of its own that names player 3 as its owner, and the
    // scale halves what he gets: 2 instead of 4 for the tower.
    field.frame.Set(bot, PlayerComponent{PlayerRef(3)});
    field.frame.Set(bot, Bot{.battlePointsIncomeScale = 0.5_fp});
    // Whatever the players have had from the start is cleared right before the event, so the gains
    // can be read directly.
    for (int i = 0; i < 4; ++i) field.StateOf(i).battlePoints = 0;
    happen(field);
    for (int i = 0; i < 4; ++i)
      EXPECT_TRUE(IsNear(field.StateOf(i).battlePoints, gains[static_cast<std::size_t>(i)])) << name << i;
  }
}

TEST(TierTest, PricesMoveInSteps) {
  // A third of the difference is due with each step, and the first is due at startTime itself: 300
  // at 59 s, 266 at 60 s, 233 at 120 s and 200 from 180 s on.
  const ConstructionData::TierLevelInfo falling{
      .startPrice = 300, .endPrice = 200, .startTime = 60, .stepTime = 60, .numberOfSteps = 3};
  // Without a startTime the first step applies at once, hence 133 at 0 s. The last price is 199
  // and not 200, as three times a rounded third falls just short of 100 and prices are cut to
  // whole numbers.
  const ConstructionData::TierLevelInfo rising{.startPrice = 100, .endPrice = 200, .stepTime = 10, .numberOfSteps = 3};
  // Without a stepTime the price stays at its start, although CurrentStep already gives the last
  // step.
  const ConstructionData::TierLevelInfo fixed{.startPrice = 100, .endPrice = 200, .numberOfSteps = 3};
  const struct {
    const ConstructionData::TierLevelInfo& tier;
    int seconds;
    int price;
  } cases[] = {{falling, 59, 300}, {falling, 60, 266}, {falling, 120, 233}, {falling, 180, 200}, {falling, 999, 200},
               {rising, 0, 133},   {rising, 10, 166},  {rising, 20, 199},   {fixed, 50, 100}};
  for (const auto& [tier, seconds, price] : cases) EXPECT_EQ(tier.GetPrice(seconds), price) << seconds;
  EXPECT_EQ(fixed.CurrentStep(50), 3);
}

TEST(TierTest, UpgradesTheEconomy) {
  Field field;
  auto& state = field.StateOf(0);
  const auto& upgrades = field.events.Of<EventOnPlayerTierUp>();
  state.supply = 100;
  field.Send(0, TierUpgradeCommand());
  EXPECT_TRUE(state.tierUpgrading);
  // The price of 50 is gone at once. The bounds here and below leave room for a little income.
  EXPECT_LT(state.supply, 51);
  field.Run(1.1_fp);
  // The price has risen from 50 to 60 while the upgrade was running, which makes the refund below
  // worth checking.
  EXPECT_EQ(TryGetNextTierPrice(field.frame, PlayerRef(0)), 60);
  const auto before = state.supply;
  // The second cancel must find nothing to pay back, and the first returns the 50 that were paid,
  // not today's 60.
  for (int i = 0; i < 2; ++i) field.Send(0, TierUpgradeCancelCommand());
  EXPECT_LT(state.supply, before + 51) << "nobody earns by changing his mind";

  field.Send(0, TierUpgradeCommand());
  field.Run(2.1_fp);
  // Just one event: the cancelled upgrade never raised any.
  ASSERT_THAT(upgrades, SizeIs(1));
  EXPECT_EQ(upgrades[0].tier, 2);
  EXPECT_EQ(state.tier, GetMaxTier(field.frame, PlayerRef(0)));
  EXPECT_EQ(state.teamPointsMax, 30);
  EXPECT_EQ(GetMaxTierInfo(field.frame, PlayerRef(0)).teamPoints, 30);
  const auto supply = state.supply;
  field.Advance();
  EXPECT_EQ(state.supply - supply, 4 * field.frame.DeltaTime());
  // Rules out a lack of supply as the reason for the refusal that follows.
  state.supply = 1000;
  EXPECT_FALSE(TierUpgradeCommand::Process(field.frame, PlayerRef(0), true, true)) << "there is no third tier";
}

TEST(ResourcePackageTest, AppearWhereTheyHelpAndPayTheTeam) {
  auto config = FieldConfig();
  config.resourcePackagePointsManagerConfigRef = {AssetIdOf("Field/Packages")};
  Field field(config, 4);
  auto& frame = field.frame;
  EXPECT_TRUE(field.Find<ResourcePackagePoint>({-40, 0, 20})) << "from the start";
  field.Run(1);
  const auto middle = field.Find<ResourcePackagePoint>({0, 0, 30});
  ASSERT_TRUE(middle) << "nobody is behind";
  // Puts team 2 behind, which draws the next package to its part of the map.
  TryGetTeam(frame, 2)->state.victoryPoints = 100;
  field.Run(1);
  EXPECT_TRUE(field.Find<ResourcePackagePoint>({40, 0, 40}));
  field.Run(1);
  // A further second adds nothing once the three places are taken.
  EXPECT_EQ(field.All<ResourcePackagePoint>().size(), 3) << "all places are used";

  field.Spawn(1, {0, 1, 30});
  std::array<FP, 4> before;
  for (int i = 0; i < 4; ++i) before[static_cast<std::size_t>(i)] = field.StateOf(i).supply;
  field.Run(2.1_fp);
  // A collected package is still there with its component, so its state can be read.
  EXPECT_EQ(frame.Get<ResourcePackagePoint>(middle)->state, ResourcePackagePointState::Collected);
  // Players 1 and 3 form team 2. Both must get the reward although only player 1 has sent a squad,
  // and the other team must stay below it.
  for (int i = 0; i < 4; ++i)
    EXPECT_EQ(field.StateOf(i).supply - before[static_cast<std::size_t>(i)] > 50, i % 2 == 1) << i;
}

TEST(ResourcePackageTest, TakeAnotherZoneButNoPlaceBesideAUnit) {
  const struct {
    const char* name;
    std::int32_t behind;  // a team
    bool isSomebodyInTheMiddle;
    // The id decides whether packages come at all: with 11 there are none, with 12 they appear as
    // outside a tutorial.
    std::int32_t tutorial;
    std::vector<SpawnZone> zones;
  } cases[] = {
      {"the second team's first", 2, false, 0, {SpawnZone::Zone2, SpawnZone::NeutralZone}},
      {"the first team has no places", 1, false, 12, {SpawnZone::NeutralZone, SpawnZone::Zone2}},
      {"too near", 1, true, 0, {}},
      {"an early tutorial", 2, false, 11, {}},
  };
  for (const auto& [name, behind, isSomebodyInTheMiddle, tutorial, zones] : cases) {
    auto config = FieldConfig();
    config.resourcePackagePointsManagerConfigRef = {AssetIdOf("Field/Packages")};
    config.currentTutorialId = tutorial;
    Field field(config);
    const auto& spawns = field.events.Of<EventOnResourcePackagePointSpawnSucceed>();
    // Fewer victory points than the other team has are what makes a team count as behind.
    TryGetTeam(field.frame, behind)->state.victoryPoints = 100;
    if (isSomebodyInTheMiddle) field.Spawn(0, {0, 1, 30});
    field.Run(4);
    std::vector<SpawnZone> found;
    for (const auto& spawn : spawns) found.push_back(spawn.spawnResult);
    // The order counts, too: the zone of the team that is behind comes first, and the neutral one
    // takes its turn if that team has no places.
    EXPECT_EQ(found, zones) << name;
  }
}

}  // namespace
}  // namespace game::simulation
