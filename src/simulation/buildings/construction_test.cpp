/*
 * Tests construction from the order to the ruin, in a small battle field where the first player
 * holds a site. Orders go through the commands as in a game, or straight to Process where its
 * result matters. The tests then compare supply, events, health and the building on the site.
 * Prices and times come from the data of the field, and most amounts are measured against a supply
 * of 1000, which is set again where income would blur them.
 */
#include <gmock/gmock.h>

#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/commands.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/events.h"
#include "simulation/economy/capture_point.h"
#include "simulation/scenario/events.h"
#include "simulation/testing/test_field.h"
#include "simulation/weapons/damager.h"

namespace game::simulation {
namespace {

using test::Field;
using test::IsNear;
using ::testing::ElementsAre;
using ::testing::SizeIs;

// The first player holds the point in the middle of the field, and with it the site.
class ConstructionTest : public ::testing::Test {
 protected:
  // The unit needs the time to take the point; before that the site isn't the player's and his
  // orders would be refused.
  ConstructionTest() {
    field.Spawn(0, test::kPoint);
    field.Run(2.1_fp);
    site = field.Find<ConstructionPoint>({12, 0, 0});
    field.StateOf(0).supply = 1000;
  }

  void Order(std::int32_t player, std::string_view building) {
    ConstructBuildingByIdCommand command;
    command.constructionSiteRef = site;
    command.buildingIdHashcode = IdHash(building);
    field.Send(player, command);
  }
  // Aims at whatever stands on the site at this moment, also when the sender doesn't own it.
  void Cancel(std::int32_t player) {
    CancelConstructBuildingCommand command;
    command.buildingRef = Standing();
    field.Send(player, command);
  }
  EntityRef Standing() { return field.frame.Get<ConstructionPoint>(site)->construction; }
  // What the player has less than before, apart from his income.
  FP Spent() { return Round((1000 - field.StateOf(0).supply) / 10) * 10; }

  Field field;
  Frame& frame = field.frame;
  EntityRef site;
};

TEST_F(ConstructionTest, BuildsOnlyWhatThePlayerMayAndCanPay) {
  // One less than the price of 60, so that only the payment can fail.
  field.StateOf(0).supply = 59;
  EXPECT_FALSE(ConstructBuildingByIdCommand::Process(frame, PlayerRef(0), site, IdHash("post"), false));
  EXPECT_EQ(field.StateOf(0).supply, 59);
  field.StateOf(0).supply = field.StateOf(1).supply = 1000;
  Order(0, "unknown");
  Order(1, "post");
  EXPECT_FALSE(Standing()) << "the site is the first player's";
  EXPECT_EQ(Spent(), 0);
  Order(0, "post");
  EXPECT_TRUE(Standing());
  EXPECT_EQ(Spent(), 60);
  // The site was looked up at height 0, but the building stands on the terrain, which is at 1
  // here.
  EXPECT_EQ(frame.Get<Transform3D>(Standing())->position, FPVector3(12, 1, 0));
  Order(0, "tower");
  EXPECT_EQ(Spent(), 60) << "what isn't built can't be rebuilt";
}

// Each case sets up the site afresh and calls Process, then checks that its answer agrees with
// what happened in the frame.
TEST_F(ConstructionTest, RefusesWithoutTakingAnything) {
  using enum ConstructionType;
  // The ground lies at 1, so heights 2 and 2.1 are the two sides of the limit. The height of 9
  // shows that a reconstruction doesn't ask for it, and 59 is again one short of the price.
  const struct {
    const char* name;
    const char* building;
    ConstructionTypeMask filter;
    bool begins;
    bool isOccupied = false;
    FP height = 1;
    FP supply = 1000;
  } cases[] = {
      {"on the ground", "post", Fortification, true, false, 2},
      {"in the air", "post", Fortification, false, false, 2.1_fp},
      {"not for this site", "tower", Fortification, false},
      {"without a place in the world", "ghost", Fortification, false},
      {"a second headquarters", "base", Headquarters, false},
      {"beside the headquarters, whatever is asked for", "unknown", HQFortification, true},
      {"but not twice", "post", HQFortification, false, true},
      {"anew", "post", Fortification, true, true, 9},
      {"anew, without supply", "post", Fortification, false, true, 1, 59},
      {"anew, as something unknown", "unknown", Fortification, false, true},
  };
  const PlayerRef player(0);
  for (const auto& [name, building, filter, begins, isOccupied, height, supply] : cases) {
    SCOPED_TRACE(name);
    // InstantiateBuilding gives a finished tower, as one under construction would be refused for
    // another reason.
    const auto standing =
        isOccupied ? InstantiateBuilding(frame, {AssetIdOf("Field/Tower")}, {}, {}, player) : EntityRef();
    *frame.Get<ConstructionPoint>(site) = {.construction = standing, .constructionsFilter = filter};
    frame.Get<Transform3D>(site)->position.y = height;
    field.StateOf(0).supply = supply;
    EXPECT_EQ(ConstructBuildingByIdCommand::Process(frame, player, site, IdHash(building), false), begins);
    // Something has begun if the site has a new building or the old one is being rebuilt.
    EXPECT_EQ(Standing() != standing || IsReconstructing(frame, standing), begins);
    if (!begins) EXPECT_EQ(field.StateOf(0).supply, supply);
  }
}

// Sends the second player's orders at every entity and at references that lead nowhere, and
// expects the frame to be the same to the last bit.
TEST_F(ConstructionTest, CommandsLeaveAloneWhatIsNotTheSenders) {
  Order(0, "post");
  frame.Destroy(field.Spawn(1, test::kAside));
  auto entities = frame.Entities();
  // An empty reference, two with an index out of range, and the site's index with a version that
  // it doesn't have.
  entities.insert(entities.end(), {EntityRef(), {INT32_MAX, 1}, {-5, -5}, {site.index, site.version + 1}});
  field.Advance();
  // Plenty of supply, so that an order which got past the tests would be paid and show in the
  // checksum.
  field.StateOf(1).supply = 1000;
  const auto before = frame.CalculateChecksum();
  for (const auto entity : entities) {
    CancelConstructBuildingCommand cancel;
    cancel.buildingRef = entity;
    // Executed directly and not sent, since a tick between the two checksums would change the
    // frame by itself.
    cancel.Execute(frame, PlayerRef(1));
    for (const auto id : {IdHash("post"), IdHash("tower"), 0, INT32_MIN})
      ConstructBuildingByIdCommand::Process(frame, PlayerRef(1), entity, id, false);
  }
  EXPECT_EQ(frame.CalculateChecksum(), before);
}

TEST_F(ConstructionTest, IsToldFromItsBeginningToItsEnd) {
  // These are references to the lists, so they also see the events that are raised further down.
  const auto& created = field.events.Of<EventOnBuildingCreated>();
  const auto& built = field.events.Of<EventOnBuildingBuilt>();
  const auto& begun = field.events.Of<EventOnBuildingReconstructionStarted>();
  const auto& canceled = field.events.Of<EventOnBuildingReconstructionCanceled>();
  const auto& finished = field.events.Of<EventOnBuildingReconstructionFinished>();
  const auto& destroyed = field.events.Of<EventOnBuildingDestroy>();
  const auto& needs = field.events.Of<EventOnNeedEventSent>();
  Order(0, "post");
  Cancel(0);
  Order(0, "post");
  const auto building = Standing();
  // Long enough for the post to be finished; otherwise the orders for a tower would be refused.
  field.Run(2);
  Order(0, "tower");
  Cancel(0);
  Order(0, "tower");
  field.Run(4);
  DestroyBuilding(frame, building);
  field.Advance();

  // Two posts were begun and one was finished; two reconstructions were begun, of which one was
  // cancelled and one finished.
  EXPECT_THAT((std::array{created.size(), built.size(), begun.size(), canceled.size(), finished.size()}),
              ElementsAre(2, 1, 2, 1, 1));
  ASSERT_THAT(destroyed, SizeIs(2));
  EXPECT_TRUE(destroyed[0].wasCalledOff && !destroyed[1].wasCalledOff);
  EXPECT_EQ(destroyed[1].building, building);
  EXPECT_EQ(destroyed[1].player, PlayerRef(0));
  EXPECT_EQ(destroyed[1].position, FPVector3(12, 1, 0));
  std::vector<std::array<std::int32_t, 2>> told;  // nothing of the one that was called off
  for (const auto& need : needs)
    if (need.needType == NeedType::BuildingBuilt || need.needType == NeedType::DestroyBuilding ||
        need.needType == NeedType::BuildingDestroyed)
      told.push_back({need.needParam.value, need.needParam.value2});
  // The first entry is the finished post; the reconstruction adds none. The other two tell of the
  // destruction, where 2 is the type of the building as it fell: first in value, then in value2
  // beside the count of 1.
  EXPECT_THAT(told, ElementsAre(ElementsAre(1, 0), ElementsAre(2, 0), ElementsAre(1, 2)));
}

// Follows one building from half its time to its end, with damage in between.
TEST_F(ConstructionTest, GrowsKeepsItsDamageAndBeginsToWork) {
  Order(0, "post");
  const auto building = Standing();
  auto& damageable = *frame.Get<Damageable>(building);
  const auto full = MaxHealth(damageable);
  const auto share = [&] { return damageable.health / full; };
  field.Run(0.95_fp);
  // A start share of 0.1 gives this at half of the time: 0.1 + 0.9 * 0.5 = 0.55.
  EXPECT_TRUE(IsNear(share(), 0.55_fp)) << ToString(share());
  EXPECT_FALSE(frame.Get<Damager>(building)->enabled);
  EXPECT_EQ(field.StateOf(0).teamPointsMax, 20);
  // A fifth is taken away during construction and must still be missing at the end, so 0.8 is
  // expected and not 1.
  damageable.health -= full / 5;
  field.Run(1.1_fp);
  EXPECT_TRUE(IsNear(share(), 0.8_fp)) << ToString(share());
  EXPECT_TRUE(frame.Get<Building>(building)->isBuilt);
  EXPECT_EQ(field.StateOf(0).teamPointsMax, 25) << "it gives room for squads";
  // While it was built the damager was there but disabled; applying the data has removed it.
  EXPECT_FALSE(frame.Has<Damager>(building)) << "its data gives it no weapons";

  // Health is taken directly, without a hit, so that only the removal by ConstructionsSystem is
  // tested.
  damageable.health = 0;
  field.Advance();
  EXPECT_FALSE(frame.IsValid(building));
  EXPECT_FALSE(Standing());
  EXPECT_EQ(field.StateOf(0).teamPointsMax, 20);
}

TEST_F(ConstructionTest, PaysBackWhatTheTimeLeftIsWorth) {
  Order(0, "post");
  field.Run(0.95_fp);
  // Only the signal is sent, which starts the cooldown and leaves the health alone.
  frame.Signal(&ISignalOnDamage::OnDamage, Standing(), FP(1));
  Cancel(0);
  EXPECT_TRUE(Standing()) << "it is under fire";
  field.StateOf(0).supply = 1000;
  // Leaves one tick of the cooldown, so that the next one ends it and the owner's second attempt
  // can succeed.
  frame.Get<ConstructionCancellationCooldown>(Standing())->cancellationCooldown = frame.DeltaTime();
  Cancel(1);
  EXPECT_TRUE(Standing()) << "it isn't his";
  const auto battlePoints = field.StateOf(1).battlePoints;
  Cancel(0);
  EXPECT_FALSE(Standing());
  // Half of the price of 60 comes back on top of the 1000, hence the minus.
  EXPECT_EQ(Spent(), -30);
  EXPECT_LT(field.StateOf(1).battlePoints - battlePoints, 1) << "nobody has destroyed it";

  // A finished building becomes another one, which takes longer.
  Order(0, "post");
  field.Run(2.1_fp);
  field.StateOf(0).supply = 1000;
  Order(0, "tower");
  EXPECT_EQ(Spent(), 40);
  Order(0, "tower");
  EXPECT_EQ(Spent(), 40) << "it is being rebuilt already";
  Cancel(0);
  // More time is left than building a tower takes, so the share is capped and the whole 40 return.
  EXPECT_EQ(Spent(), 0) << "never more than the price";
  Order(0, "tower");
  field.Run(2.95_fp);
  // The 1000 less the price of 40, without the income since then. The 20 that are paid back leave
  // 20 spent.
  field.StateOf(0).supply = 960;
  Cancel(0);
  EXPECT_EQ(Spent(), 20) << "half of the time that it would take to build is left";
  Order(0, "tower");
  field.Run(4.1_fp);
  const auto tower = Standing();
  EXPECT_EQ(frame.Get<Building>(tower)->assetConf.id, AssetIdOf("Field/Tower"));
  // The weapon comes from the data of the new kind, as the post had none.
  EXPECT_EQ(frame.Resolve(frame.Get<Damager>(tower)->weapons).Count(), 1);
  EXPECT_EQ(frame.Get<Damager>(tower)->agroRange, 25);
  DestroyBuilding(frame, tower);
  field.Run(0.1_fp);
  EXPECT_FALSE(frame.IsValid(tower));
}

// Calls RemoveBuilding directly and expects the entity to remain, marked and without health, so
// that the team's reference to it stays valid.
TEST_F(ConstructionTest, HeadquartersStayWhereTheyFell) {
  const auto headquarters = GetHeadquarterPosition(frame, 2);
  RemoveBuilding(frame, headquarters, false);
  EXPECT_TRUE(frame.IsValid(headquarters));
  EXPECT_TRUE(frame.Has<BuildingDestroyed>(headquarters));
  EXPECT_FALSE(frame.Has<Damageable>(headquarters));
}

}  // namespace
}  // namespace game::simulation
