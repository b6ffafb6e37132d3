// What a player expects of the game's own units on its own maps, when he gives them orders.
#include <gmock/gmock.h>

#include "battle/content/battle_content.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/lockstep/simulation.h"
#include "simulation/combat/damage_area.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection_systems.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/unit_deployment_systems.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/capture_points.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/battle_rules.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/position_utils.h"
#include "simulation/movement/squads_group.h"
#include "simulation/skills/commands.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/projectile.h"
#include "simulation/weapons/weapon.h"
#include "tools/battle/arena.h"

namespace game::simulation {
namespace {

// Loaded at the first call and then shared by every Ground of the run, so a test that changed the
// database would change it for those after it.
const std::shared_ptr<AssetDatabase>& Assets() {
  static const auto assets = LoadBattleContent();
  return assets;
}

// A battle without bots and without squads or fires. The first player gives the orders, the second one is his enemy.
class Ground {
 public:
  // Brings a battle of two players to the point where orders count: hands in both players' data
  // with the first tick, runs until the state is Battle, then removes the units, squads and damage
  // areas that the map came with. What a test finds afterwards is what it has put there itself,
  // besides the fixtures of the map such as covers, capture points and headquarters.
  explicit Ground(const char* map = "Coastlane", const std::string& general = "usa_general_air")
      : _simulation(_rules, {2, ToBytes(MakeConfig(*Assets(), map, 1), 1 << 16)},
                    [](Severity severity, const std::string& text) {
                      // Whatever the simulation logs above mere information fails the running
                      // test, even where its own expectations hold.
                      if (severity != Severity::Info) ADD_FAILURE() << text;
                    }),
        frame(_simulation) {
    static const Collection collection(ContentFolder());
    std::vector<Input> players;
    // Teams count from 1 and players from 0: team 1 is PlayerRef(0), who gives the orders, and
    // team 2 is PlayerRef(1). Calls that take a team, such as IsDetectedBy(2), mean the enemy by
    // 2.
    for (const std::uint8_t team : {1, 2}) {
      const auto player = collection.MakePlayer(*Assets(), general, team, false);
      players.push_back({.player = PlayerRef(team - 1),
                         .kind = InputKind::PlayerData,
                         .actor = team,
                         .bytes = ToBytes(player, 1 << 16)});
    }
    _simulation.Advance(frame, players);
    // EXPECT and not ASSERT, because gtest's fatal assertions can't be used in a constructor. A
    // battle that never starts is thus reported, but the test goes on.
    EXPECT_TRUE(RunUntil(30, [&] { return frame.Globals<Globals>().gameState == GameState::Battle; }));
    Run(1);
    frame.Globals<Globals>().freezeVictoryPoints = true;
    // A squad is named here once for each of its units, so Destroy gets the same squad several
    // times.
    for (const auto [entity, unit] : frame.Filter<Unit>()) {
      frame.Destroy(unit.squad);
      frame.Destroy(entity);
    }
    for (const auto [entity, fire] : frame.Filter<DamageArea>()) frame.Destroy(entity);
  }

  // Looks at the condition before each tick and not after the last one: with 3 seconds from time
  // 10, it sees the states from 10 up to just before 13. If it holds at once, no tick runs. Being
  // called once a tick, a condition may also do something to the frame each time, and several
  // tests below use that.
  template <class Condition>
  bool RunUntil(FP seconds, const Condition& condition) {
    for (const auto end = frame.GameTime() + seconds; frame.GameTime() < end; _simulation.Advance(frame))
      if (condition()) return true;
    return false;
  }
  void Run(FP seconds) {
    RunUntil(seconds, [] { return false; });
  }
  // Writes the command to bytes as the first player's input and runs the one tick that carries it
  // out. So its immediate effects, such as activeCommandPosition, can be read right after the
  // call. It can't speak for the second player.
  void Send(const Command& command) {
    _simulation.Advance(frame, std::vector<Input>{{.player = PlayerRef(0), .bytes = _rules->commands.Write(command)}});
  }
  // type_identity_t keeps value out of the deduction, so that callers can pass a braced list such
  // as {0, 0, -60} for a vector. C is the class that declares the field: a pointer to an inherited
  // member would make a command of the base class. Commands that need nothing but selected are
  // therefore filled in by hand and given to Send.
  template <class C, class Field>
  void Order(std::vector<EntityRef> squads, Field C::* field, std::type_identity_t<Field> value) {
    C command;
    command.selected = std::move(squads);
    command.*field = value;
    Send(command);
  }

  // One that leaves capture points alone.
  EntityRef Spawn(const std::string& kind, FPVector3 place, std::int32_t player = 0,
                  const std::string& nation = "usa") {
    // Place and destination are the same, so the squad has no way to go, and with
    // findFreeSpawnPoint off it is put exactly where the test says.
    const auto squad = InstantiateUnitSquad(
        frame, {AssetIdOf("Battle/Units/" + nation + "_" + kind + "/Squad")},
        {.player = PlayerRef(player), .position = place, .destination = place, .findFreeSpawnPoint = false});
    // Tests that want a squad to capture something give the component back with frame.Set after
    // spawning.
    frame.Remove<Conqueror>(squad);
    // Each call takes half a second of battle. Six squads spawned in a row are 3 seconds apart in
    // age, and orders given earlier go on being carried out meanwhile.
    Run(0.5_fp);
    return squad;
  }
  // Throws rather than dereferences null when the squad has died: gtest then fails this test with
  // the message and goes on with the next one.
  Squad& SquadOf(EntityRef squad) {
    if (!frame.Has<Squad>(squad)) throw std::logic_error("The squad is gone.");
    return *frame.Get<Squad>(squad);
  }
  FPVector3 PositionOf(EntityRef entity) { return frame.Get<Transform3D>(entity)->position; }
  bool IsInCover(EntityRef squad) { return frame.Get<Coverable>(squad)->isInCover; }
  // A lastFireTime of 0 stands for no shot so far. Without the first check, a squad that has never
  // fired would pass early on: at time 5 with a span of 9, 5 - 0 is less than 9.
  bool HasFiredWithin(FP seconds, EntityRef squad) {
    return SquadOf(squad).lastFireTime > 0 && frame.GameTime() - SquadOf(squad).lastFireTime < seconds;
  }
  // All its units stand, no farther than this from the place.
  bool RestsAt(EntityRef squad, FPVector3 place, FP distance) {
    // Looks at every unit by itself, so one straggler is enough to say no. A squad whose list of
    // units is empty counts as resting.
    return std::ranges::all_of(frame.Resolve(SquadOf(squad).units), [&](EntityRef unit) {
      return !frame.Get<Movable>(unit)->stats.IsMoving() && Distance(PositionOf(unit), place) <= distance;
    });
  }

 private:
  const std::shared_ptr<const BattleRules> _rules = std::make_shared<const BattleRules>(Assets());
  Simulation _simulation;

 public:
  // Declared after _simulation, from which it is built, as that is declared after _rules, which it
  // needs. Members are initialised in the order of their declarations, whatever the order in the
  // constructor's list.
  Frame frame;
};

// The mine is made without Spawn so that it can be given a destination 20 away from its place. It
// must ignore that, and then vanish when an enemy car turns up 3 away.
TEST(OrdersTest, AMineLiesWhereItWasLaidAndBlowsUpWhatDrivesThere) {
  Ground ground;
  const FPVector3 place{0, 0, -40};
  const auto mine = InstantiateUnitSquad(ground.frame, {AssetIdOf("Battle/Units/landmine/Squad")},
                                         {.player = PlayerRef(0), .position = place, .destination = {20, 0, -40}});
  ground.Run(3);
  EXPECT_LT(Distance(ground.PositionOf(ground.SquadOf(mine).leader), place), 1);
  const auto car = ground.Spawn("scout_car", {3, 0, -40}, 1);
  EXPECT_TRUE(ground.RunUntil(3, [&] { return !ground.frame.IsValid(mine); }));
  ground.Run(0.5_fp);
  // At least a quarter of the health must be gone: of 400, fewer than 300 may be left.
  EXPECT_LT(ground.SquadOf(car).health, ground.SquadOf(car).maxHealth * 3 / 4);
}

// Places in rivers, rocks and houses included: squads go as near as they can.
TEST(OrdersTest, SquadsArriveWhereverTheyAreSent) {
  for (const auto* const map : {"Coastlane", "ThreeBridges", "UrbanOutpost", "LostCastle", "Whistlestop"}) {
    Ground ground(map);
    std::vector<EntityRef> squads;
    // ssize is signed, which the arithmetic needs: the first squad stands at 0 * 8 - 20 = -20,
    // where an unsigned size would wrap round. The six end up at -20, -12 and so on to 20.
    for (const auto* const kind : {"infantry", "machine_gun", "anti_tank_gun", "scout_car", "tank", "repair_truck"})
      squads.push_back(ground.Spawn(kind, {std::ssize(squads) * 8 - 20, 0, -40}));
    std::vector<FPVector3> places = {{-40, 0, 3}, {-30, 0, -6}, {-22, 0, -20}, {-44, 0, -20}};
    // Twenty places are added to the four fixed ones. The generator starts from the same seed for
    // each map, so all maps get the same list and a failing round can be repeated.
    for (Random random(11); places.size() < 24;) {
      const FP x = random.Next(-70, 70);
      places.push_back({x, 0, random.Next(-60, 15)});  // out of the enemy's reach
    }
    for (std::size_t round = 0; round < places.size(); ++round) {
      // Even rounds send all six with one command, odd rounds send them one by one to the same
      // place, because places are shared out differently for a group and for squads that find
      // others there.
      if (round % 2 == 0)
        ground.Order(squads, &MoveCommand::target, places[round]);
      else
        for (const auto squad : squads) ground.Order({squad}, &MoveCommand::target, places[round]);
      // Lets them set off first. Otherwise squads still at rest from the round before would count
      // as arrived whenever their new place is within 16 of the old one.
      ground.Run(1);
      // Measured from the place that the squad was given, not from the one asked for: that may lie
      // in a river, or be taken by another squad.
      const auto hasArrived = [&](EntityRef squad) {
        return ground.RestsAt(squad, ground.SquadOf(squad).activeCommandPosition, 16);
      };
      // The result isn't needed: this only ends the wait early, and the loop below names whoever
      // hasn't arrived.
      ground.RunUntil(75, [&] { return std::ranges::all_of(squads, hasArrived); });
      for (const auto squad : squads)
        EXPECT_TRUE(hasArrived(squad)) << map << ", round " << round << ": " << ToString(ground.PositionOf(squad))
                                       << " is not " << ToString(ground.SquadOf(squad).activeCommandPosition);
    }
  }
}

// Each target lies about 55 or more from the start, so a squad that stays where it is fails the
// limit of 35. The first tank has 42 to go in x and 37 in z, about 56 in all, and must come at
// least 21 nearer.
TEST(OrdersTest, SquadsComeNearPlacesThatNobodyReaches) {
  const struct {
    const char *map, *kind;
    FPVector3 start, target;
  } cases[] = {{"Coastlane", "tank", {40, 0, -60}, {82, 0, -97}},
               {"RiverPort", "infantry", {40, 0, -60}, {92, 0, -97}},
               {"Whistlestop", "infantry", {40, 0, -60}, {92, 0, -97}},
               {"Coastlane", "infantry", {74, 0, -60}, {97, 0, -10}}};  // along the shore
  for (const auto& [map, kind, start, target] : cases) {
    Ground ground(map);
    const auto squad = ground.Spawn(kind, start);
    ground.Order({squad}, &MoveCommand::target, target);
    ground.Run(30);
    EXPECT_LT(Distance(ground.PositionOf(squad), target), 35) << map;
  }
}

// Squads are sent to the same spot one after another: a flag, a crate, and a crate that is already
// collected. At the first two the capturing ones must end up within the capture radius; at the
// third there is nothing to take, so everybody just keeps apart.
TEST(OrdersTest, SquadsSentOneByOneStandApartAndAllCapture) {
  Ground ground;
  auto& frame = ground.frame;
  const auto crate = frame.Create({AssetIdOf("Battle/Places/Package")});
  frame.Get<Transform3D>(crate)->position = {0, 0, -50};
  const auto collected = frame.Create({AssetIdOf("Battle/Places/Package")});
  frame.Get<Transform3D>(collected)->position = {0, 0, -20};
  frame.Get<ResourcePackagePoint>(collected)->state = ResourcePackagePointState::Collected;
  const auto flag = frame.Singleton<CapturePoint>();
  for (const auto target : {flag, crate, collected}) {
    const auto place = ground.PositionOf(target);
    std::vector<EntityRef> squads;
    std::vector<FPVector3> places;
    for (const auto* const kind : {"tank", "infantry", "scout_car", "infantry"}) {
      squads.push_back(ground.Spawn(kind, place + FPVector3{std::ssize(squads) * 8, 0, 25}));
      // The second and the fourth, which are the two infantry squads, may capture; the tank and
      // the car may not.
      if (squads.size() % 2 == 0) frame.Set(squads.back(), Conqueror());
      ground.Order({squads.back()}, &MoveCommand::target, place);
      // Noted right after the order, because the distances below are about the places handed out
      // and not about where the squads happen to stand after 20 seconds.
      places.push_back(ground.SquadOf(squads.back()).activeCommandPosition);
    }
    ground.Run(20);
    for (std::size_t i = 0; i < squads.size(); ++i) {
      const bool captures = target != collected && frame.Has<Conqueror>(squads[i]);
      if (captures) EXPECT_LT(Distance(ground.PositionOf(squads[i]), place), GetCaptureRadius(frame, target, 1));
      // captures speaks of squad i alone. At the crate, infantry needs just 2 to the tank that
      // came before it, but the car that comes third needs 5 to that infantry.
      for (std::size_t j = 0; j < i; ++j)  // around a crate it is crowded
        EXPECT_GT(Distance(places[i], places[j]), target == crate && captures ? 2 : 5);
      // Clears the ground for the next target. The comparisons use the noted places, so they still
      // work for squads disbanded earlier in this loop.
      Disband(frame, squads[i]);
    }
  }
}

// The soldiers start on a flag that the enemy holds and have to stay until it is theirs, with two
// temptations nearby: a crate 20 away and an enemy squad 33 away.
TEST(OrdersTest, SoldiersStayAtTheFlagThatTheyTakeFromTheEnemy) {
  Ground ground;
  auto& frame = ground.frame;
  const FPVector3 place{42, 0, -48};
  PlayerComponent* holder = nullptr;
  for (auto [entity, point, transform, owner] : frame.Filter<CapturePoint, Transform3D, PlayerComponent>()) {
    if (transform.position != place) continue;
    // Owner, state and timer are set together, so that the point looks fully taken by the enemy
    // and the soldiers have the whole way to go.
    owner.value = PlayerRef(1);
    point.state = CaptureState::Captured;
    point.timer = frame.Find(point.capturePointData)->timerMax;
    holder = &owner;
  }
  ASSERT_TRUE(holder);
  frame.Get<Transform3D>(frame.Create({AssetIdOf("Battle/Places/Package")}))->position = place + FPVector3{0, 0, 20};
  frame.Set(ground.Spawn("infantry", place), Conqueror());
  // The enemies are there as a lure and mustn't shoot, or losses could decide the outcome instead
  // of where the soldiers choose to stand.
  for (const auto unit : frame.Resolve(ground.SquadOf(ground.Spawn("infantry", {9, 0, -48}, 1)).units))
    frame.Get<Damager>(unit)->enabled = false;
  EXPECT_TRUE(ground.RunUntil(18, [&] { return holder->value == PlayerRef(0); }))
      << "they have gone for the others, or for the crate";
}

// Tests how one order shares out places: the squad that can collect gets one within the crate's
// radius, the tank one more than 3 away from it. Both are known a tick after the order, so nobody
// has to drive there.
TEST(OrdersTest, OneOfAGroupThatIsSentToACrateCollectsIt) {
  Ground ground;
  const FPVector3 place{0, 0, -50};
  const auto crate = ground.frame.Create({AssetIdOf("Battle/Places/Package")});
  ground.frame.Get<Transform3D>(crate)->position = place;
  const auto tank = ground.Spawn("tank", {-4, 0, -70});
  const auto soldiers = ground.Spawn("infantry", {4, 0, -70});
  ground.frame.Set(soldiers, Conqueror());
  ground.Order({tank, soldiers}, &MoveCommand::target, place);
  const auto own = ground.SquadOf(soldiers).activeCommandPosition;
  EXPECT_LT(Distance(own, place), GetCaptureRadius(ground.frame, crate, 1));
  EXPECT_GT(Distance(own, ground.SquadOf(tank).activeCommandPosition), 3);
}

// Ten damaged squads retreat, once each by a command of its own as soon as it is there, once all
// by a single command. In both cases there must be room and time for everyone to be healed within
// 45 seconds.
TEST(OrdersTest, TheHeadquartersHealsAllWhoRetreat) {
  for (const bool together : {false, true}) {
    SCOPED_TRACE(together);
    Ground ground;
    std::vector<EntityRef> squads;
    for (int i = 0; i < 10; ++i) {
      squads.push_back(ground.Spawn(i % 2 ? "tank" : "infantry", {i * 8 - 36, 0, -30}));
      for (const auto unit : ground.frame.Resolve(ground.SquadOf(squads[i]).units))
        ground.frame.Get<Damageable>(unit)->health /= 2;
      RetreatCommand retreat;
      retreat.selected = together ? squads : std::vector{squads[i]};
      // When they go together, nothing is sent until the tenth squad has been added, so the one
      // command names all of them.
      if (!together || i == 9) ground.Send(retreat);
    }
    ground.Run(45);
    for (const auto squad : squads) EXPECT_EQ(ground.SquadOf(squad).health, ground.SquadOf(squad).maxHealth);
  }
}

// A machine gun gets its gunner back, and soldiers whom a general has called others with his own upgrades.
TEST(OrdersTest, TheHeadquartersReplacesLossesWithTheSame) {
  for (const auto& [kind, isSkill] : {std::pair("machine_gun", false), std::pair("infantry", true)}) {
    SCOPED_TRACE(kind);
    Ground ground("Coastlane", "usa_general_scout");
    auto& frame = ground.frame;
    const FPVector3 place{0, 0, -30};
    // Made without Spawn, which has no way to pass isSkill.
    const auto squad =
        InstantiateUnitSquad(frame, {AssetIdOf(Format("Battle/Units/usa_{0}/Squad", kind))},
                             {.player = PlayerRef(0), .position = place, .destination = place, .isSkill = isSkill});
    // Type and modifier hash together say what a unit is, so a replacement of the right type but
    // with the wrong upgrades is noticed.
    const auto units = [&] {
      std::vector<std::pair<std::uint64_t, std::int32_t>> found;
      for (const auto unit : frame.Resolve(ground.SquadOf(squad).units))
        found.emplace_back(frame.Get<Unit>(unit)->type.id, frame.Get<MetaModifiersIdHash>(unit)->idHashcode);
      return found;
    };
    const auto all = units();
    const auto leader = ground.SquadOf(squad).leader;
    // Kills the leader by hand. Health and isAlive are both set, since nothing here deals the
    // damage that would lead from one to the other.
    frame.Get<Damageable>(leader)->health = 0;
    frame.Get<Unit>(leader)->isAlive = false;
    RetreatCommand retreat;
    retreat.selected = {squad};
    ground.Send(retreat);
    EXPECT_TRUE(ground.RunUntil(45, [&] { return units().size() == all.size(); }));
    // Unordered, because the new unit may stand elsewhere in the list than the one it replaces;
    // duplicates still have to match in number.
    EXPECT_THAT(units(), testing::UnorderedElementsAreArray(all));
  }
}

// The wanted place is taken, so the tank has to get another. It comes from x = 5, and a spot on
// its own side of the wall might be close as the crow flies; x above 25 demands one on the side of
// the soldiers at 31.
TEST(OrdersTest, ASquadStandsBesideAnotherOnTheSameSideOfAWall) {
  Ground ground("LostCastle");
  const FPVector3 behindTheWall{31, 0, 1};
  ground.Spawn("infantry", behindTheWall);
  const auto tank = ground.Spawn("tank", {5, 0, -1});
  ground.Order({tank}, &MoveCommand::target, behindTheWall);
  EXPECT_GT(ground.SquadOf(tank).activeCommandPosition.x, 25);
}

// The second group is spawned and sent after the first has its order, so its three tanks must find
// room around places already given away. All six have to be on the side asked for, and each of the
// 15 pairs more than 4 apart.
TEST(OrdersTest, GroupsStandApartAndTogetherOnOneSideOfAWall) {
  Ground ground("LostCastle");
  std::vector<EntityRef> squads;
  for (const auto x : {40, 54}) {
    std::vector<EntityRef> group;
    for (const auto z : {-8, 0, 8}) group.push_back(ground.Spawn("tank", {x, 0, z}));
    ground.Order(group, &MoveCommand::target, {31, 0, 1});
    squads.insert(squads.end(), group.begin(), group.end());
  }
  ground.Run(20);
  for (std::size_t i = 0; i < squads.size(); ++i) {
    EXPECT_GT(ground.PositionOf(squads[i]).x, 27);
    for (std::size_t j = 0; j < i; ++j)
      EXPECT_GT(Distance(ground.PositionOf(squads[i]), ground.PositionOf(squads[j])), 4);
  }
}

// The targets lie where no squad can stand. Six squads that are all moved to the nearest possible
// spot would end up in a heap, whether they are sent with one command or with six, so the
// distances are measured where they really stand after a minute.
TEST(OrdersTest, SquadsThatAreSentOffTheGroundStandApartBesideIt) {
  const struct {
    const char* map;
    FPVector3 target;
  } cases[] = {{"Coastlane", {-98, 0, -44}}, {"ThreeBridges", {-90, 0, -95}}, {"LostCastle", {42, 0, -17}}};
  for (const auto& [map, target] : cases)
    for (const bool together : {true, false}) {
      Ground ground(map);
      std::vector<EntityRef> squads;
      for (const auto x : {-20, -12, -4, 4, 12, 20})
        squads.push_back(ground.Spawn(squads.size() % 2 ? "infantry" : "tank", {x, 0, -50}));
      if (together) ground.Order(squads, &MoveCommand::target, target);
      for (std::size_t i = 0; i < squads.size() && !together; ++i)
        ground.Order({squads[i]}, &MoveCommand::target, target);
      ground.Run(60);
      for (std::size_t i = 0; i < squads.size(); ++i)
        for (std::size_t j = 0; j < i; ++j)
          EXPECT_GT(Distance(ground.PositionOf(squads[i]), ground.PositionOf(squads[j])), 3) << map << together;
    }
}

// The gun is part of the selection but dug in, so its place stays taken although it has the same
// order. The second target is just 4 away from it, where a formation laid out without regard to
// the gun would cover it.
TEST(OrdersTest, NobodyEndsOnTopOfADugInGunThatIsSelectedWithHim) {
  for (const auto target : {FPVector3{-8, 0, -48}, FPVector3{0, 0, -36}}) {
    Ground ground;
    const auto gun = ground.Spawn("anti_tank_gun", {0, 0, -40});
    ground.Order({gun}, &SwitchDeploymentModeCommand::deployed, true);
    ground.Run(8);
    std::vector<EntityRef> squads = {gun};
    for (int i = 0; i < 5; ++i) squads.push_back(ground.Spawn(i % 2 ? "tank" : "infantry", {i * 8 - 20, 0, -66}));
    ground.Order(squads, &MoveCommand::target, target);
    ground.Run(25);
    // Starts at 1, because 0 is the gun itself.
    for (std::size_t i = 1; i < squads.size(); ++i)
      EXPECT_GT(Distance(ground.PositionOf(squads[i]), ground.PositionOf(gun)), 2.5_fp);
  }
}

// The gun has its order first but must pack up before it can leave, so the tank is under way while
// the gun still stands. Its claim to the place has to hold all the same: it arrives there, and the
// tank ends more than 5 away.
TEST(OrdersTest, NobodyTakesThePlaceOfAGunThatStillPacksUp) {
  Ground ground;
  const auto gun = ground.Spawn("anti_tank_gun", {0, 0, -40});
  const auto tank = ground.Spawn("tank", {10, 0, -40});
  ground.Order({gun}, &SwitchDeploymentModeCommand::deployed, true);
  ground.Run(8);
  ground.Order({gun}, &SwitchDeploymentModeCommand::deployed, false);
  for (const auto squad : {gun, tank}) ground.Order({squad}, &MoveCommand::target, {0, 0, -60});
  ground.Run(30);
  EXPECT_LT(ground.PositionOf(gun).z, -58);
  EXPECT_GT(Distance(ground.PositionOf(tank), ground.PositionOf(gun)), 5);
}

// A group goes at the pace of its slowest. For each way in which the gun can drop out, the car
// must be held back before and speed up soon after. The entries are lambdas without captures, so
// they fit the plain function pointer and get what they need as arguments.
TEST(OrdersTest, NobodyKeepsThePaceOfAGunThatHasLeftTheGroup) {
  const struct {
    const char* name;
    void (*leave)(Ground& ground, EntityRef gun, EntityRef car);
  } cases[] = {
      {"it is lost", [](Ground& ground, EntityRef gun, EntityRef) { Disband(ground.frame, gun); }},
      {"it is sent elsewhere",
       [](Ground& ground, EntityRef gun, EntityRef) { ground.Order({gun}, &MoveCommand::target, {30, 0, 60}); }},
      {"it is sent elsewhere with somebody far away",
       [](Ground& ground, EntityRef gun, EntityRef) {
         ground.Order({gun, ground.Spawn("tank", {-70, 0, -20})}, &MoveCommand::target, {30, 0, 60});
       }},
      {"it digs in", [](Ground& ground, EntityRef gun,
                        EntityRef) { ground.Order({gun}, &SwitchDeploymentModeCommand::deployed, true); }},
      {"it has dug in before the car is sent on with it",
       [](Ground& ground, EntityRef gun, EntityRef car) {
         ground.Order({gun}, &SwitchDeploymentModeCommand::deployed, true);
         // Sent to where it stands, the car leaves the old group; the next command then joins it
         // to a gun that is already dug in.
         ground.Order({car}, &MoveCommand::target, ground.PositionOf(car));
         ground.Run(8);
         ground.Order({gun, car}, &MoveCommand::target, {0, 0, 20});
         ground.Run(1.5_fp);
       }},
      {"the car is sent on with somebody who has just fallen",
       [](Ground& ground, EntityRef, EntityRef car) {
         const auto fallen = ground.Spawn("infantry", {40, 0, -60});
         // Disbanded before the order, so the selection below names a squad that no longer exists
         // and the car is in truth alone.
         Disband(ground.frame, fallen);
         ground.Order({fallen, car}, &MoveCommand::target, {0, 0, 50});
       }},
  };
  // With heavy_tank, somebody stays with the car when the gun drops out and the car has no new
  // order. The pace must then be worked out afresh for those who remain, not just lifted for a car
  // left alone.
  for (const auto* const mate : {"", "heavy_tank"})
    for (const auto& [name, leave] : cases) {
      SCOPED_TRACE(Format("{0} {1}", mate, name));
      Ground ground;
      const auto gun = ground.Spawn("anti_tank_gun", {-10, 0, -60});
      const auto car = ground.Spawn("scout_car", {0, 0, -50});
      std::vector group = {gun, car};
      if (*mate) group.push_back(ground.Spawn(mate, {10, 0, -60}));
      const auto drivesFast = [&] {
        return ground.frame.Get<Movable>(ground.SquadOf(car).leader)->stats.movement.moveSpeed > 4;
      };
      ground.Order(group, &MoveCommand::target, {0, 0, 60});
      // Shows that the gun does slow the car down. Without this, the expectation after leave would
      // also hold for a car that had never been held back.
      EXPECT_FALSE(ground.RunUntil(3, drivesFast));
      leave(ground, gun, car);
      EXPECT_TRUE(ground.RunUntil(3, drivesFast));
    }
}

// One of them can't reach its place, and stands beside it.
TEST(OrdersTest, GunsThatStandThereAlreadyHoldNobodyUp) {
  // The guns get 22 seconds to settle around the place before the cars are sent to the same one.
  // Slow units that are near, but belong to another order, mustn't set the cars' pace.
  Ground ground("RiverPort");
  const FPVector3 place{29, 0, -10};
  std::vector<EntityRef> guns, cars;
  for (const auto x : {-8, -3, 2, 7}) guns.push_back(ground.Spawn("anti_tank_gun", place + FPVector3{x, 0, -9}));
  ground.Order(guns, &MoveCommand::target, place);
  ground.Run(22);
  for (const auto x : {-8, 0, 8}) cars.push_back(ground.Spawn("scout_car", {x, 0, -62}));
  ground.Order(cars, &MoveCommand::target, place);
  EXPECT_FALSE(ground.RunUntil(20, [&] {
    return TryGetMaxSpeedDependsOnPosition(ground.frame, ground.SquadOf(cars[0]).leader).value_or(FP::kMax) < 8;
  }));
  // It started about 64 away, so it has really driven and not merely been free to.
  EXPECT_LT(Distance(ground.PositionOf(cars[0]), place), 20);
}

TEST(OrdersTest, WhoCameWithAGunAttacksAtHisOwnPace) {
  Ground ground;
  const auto gun = ground.Spawn("anti_tank_gun", {-6, 0, -20});
  const auto car = ground.Spawn("scout_car", {6, 0, -20});
  ground.Order({gun, car}, &MoveCommand::target, {0, 0, -10});
  ground.Run(8);
  const auto enemy = ground.Spawn("repair_truck", {0, 0, 50}, 1);
  // An own truck beside the enemy keeps him in sight. For a target that nobody sees the squad
  // would stay where it is, as AttacksAreTakenUpAgain shows.
  ground.Spawn("repair_truck", {10, 0, 50});
  ground.Order({car}, &AttackUnit::unitRef, ground.SquadOf(enemy).leader);
  EXPECT_TRUE(ground.RunUntil(
      3, [&] { return ground.frame.Get<Movable>(ground.SquadOf(car).leader)->stats.movement.moveSpeed > 8; }));
}

// Machine guns and soldiers stand mixed in one row and shoot at the same tank, but were sent in
// opposite directions by two commands. Fighting side by side mustn't make them one group whose
// pace the guns set.
TEST(OrdersTest, WhoOnlyFightsBesideOthersGoesOnAtHisOwnPace) {
  Ground ground;
  const std::vector guns = {ground.Spawn("machine_gun", {-6, 0, -30}), ground.Spawn("machine_gun", {6, 0, -30})};
  const std::vector soldiers = {ground.Spawn("infantry", {0, 0, -30}), ground.Spawn("infantry", {12, 0, -30})};
  const auto enemy = ground.Spawn("tank", {0, 0, -8}, 1);
  // The tank can't shoot back, so nobody is lost and the speeds at the end belong to whole squads.
  ground.frame.Get<Damager>(ground.SquadOf(enemy).leader)->enabled = false;
  for (const auto& [squads, z] : {std::pair(guns, 40), std::pair(soldiers, -70)}) {
    MoveCommand move;
    move.selected = squads;
    move.target = {0, 0, z};
    move.attackAllowed = true;
    ground.Send(move);
  }
  ground.Run(5);
  // Makes sure that the soldiers did stop to fight; otherwise the speed measured below would say
  // nothing about going on afterwards.
  EXPECT_TRUE(ground.HasFiredWithin(1, soldiers[0]));
  Disband(ground.frame, enemy);
  ground.Run(6);
  EXPECT_GT(ground.frame.Get<Movable>(ground.SquadOf(soldiers[0]).leader)->stats.movement.moveSpeed, 4);
}

// The place counts as free from the moment the other squad is ordered away, not when it has gone:
// the tank's order follows within a tick or two, and it must get that very spot, to within 0.1.
TEST(OrdersTest, ASquadTakesThePlaceThatAnotherLeaves) {
  const FPVector3 place{0, 0, -28};
  for (const bool goesIntoCover : {false, true}) {
    SCOPED_TRACE(goesIntoCover);
    Ground ground;
    const auto leaving = ground.Spawn("infantry", place);
    const auto tank = ground.Spawn("tank", {0, 0, -50});
    if (goesIntoCover) {
      // Covers belong to the map and have no name here, so the house is found by its exact
      // position.
      for (const auto [entity, cover, transform] : ground.frame.Filter<Cover, Transform3D>())
        if (transform.position == FPVector3{0, 0, -22}) ground.Order({leaving}, &InCoverCommand::coverEntity, entity);
    } else {
      RetreatCommand retreat;
      retreat.selected = {leaving};
      ground.Send(retreat);
    }
    ground.Order({tank}, &MoveCommand::target, place);
    EXPECT_LT(Distance(ground.SquadOf(tank).activeCommandPosition, place), 0.1_fp);
  }
}

// Laying a mine interrupts a drive. The truck must stay near the spot at first, even if a new
// order comes in, and then follow whichever order was last: the one from before the mine, or the
// one given while it was being laid.
TEST(OrdersTest, ATruckThatLaysAMineFollowsItsLastOrderAfterwards) {
  const FPVector3 goal{0, 0, -20}, elsewhere{30, 0, -60};
  for (const bool isSentElsewhere : {false, true}) {
    Ground ground;
    const auto truck = ground.Spawn("repair_truck", {0, 0, -60});
    ground.Order({truck}, &MoveCommand::target, goal);
    ground.Run(2);
    ActivateSquadSkillCommand mine;
    mine.entityRef = truck;
    ground.Send(mine);
    const auto place = ground.PositionOf(truck);
    if (isSentElsewhere) ground.Order({truck}, &MoveCommand::target, elsewhere);
    ground.Run(2);
    EXPECT_LT(Distance(ground.PositionOf(truck), place), 5);
    ground.Run(15);
    EXPECT_LT(Distance(ground.PositionOf(truck), isSentElsewhere ? elsewhere : goal), 2);
  }
}

// The truck sets out by itself to mend a tank 22 away. Once it is at work and lays a mine, it must
// stay there and not wander off for the next 8 seconds.
TEST(OrdersTest, ATruckThatLaysAMineGoesOnWithItsRepair) {
  Ground ground;
  const auto truck = ground.Spawn("repair_truck", {0, 0, -60});
  const auto tank = ground.Spawn("tank", {0, 0, -38});
  auto place = ground.PositionOf(truck);
  // Called once a tick, it also puts the tank back to 1 health each time, so the repair never
  // comes to an end. It holds place by reference: the new value set below makes the same check
  // measure from the place of work.
  const auto leaves = [&] {
    ground.frame.Get<Damageable>(ground.SquadOf(tank).leader)->health = 1;
    return Distance(ground.PositionOf(truck), place) > 1;
  };
  EXPECT_TRUE(ground.RunUntil(8, leaves));
  ground.Run(4);
  place = ground.PositionOf(truck);
  ActivateSquadSkillCommand mine;
  mine.entityRef = truck;
  ground.Send(mine);
  EXPECT_FALSE(ground.RunUntil(8, leaves));
}

// A deployed squad is told to retreat and half a second later, in some cases, to do something
// else. It must have packed up either way, and the later order wins.
TEST(OrdersTest, DeployedUnitsPackUpToRetreatUnlessANewerOrderComes) {
  const FPVector3 place{0, 0, -40}, elsewhere{20, 0, -40};
  // Makes a command with one field set. Its selected stays empty until the loop fills it in,
  // because the squad doesn't exist yet when the table is built.
  const auto order = [](auto command, auto field, auto value) {
    command.*field = value;
    return std::make_shared<decltype(command)>(std::move(command));
  };
  const struct {
    const char *nation, *kind;
    std::shared_ptr<AbstractUnitsCommand> newer;
    UnitCommand followed;
  } cases[] = {
      {"germany", "scout_car", nullptr, UnitCommand::Retreat},
      {"usa", "anti_tank_gun", nullptr, UnitCommand::Retreat},
      {"usa", "anti_tank_gun", order(MoveCommand(), &MoveCommand::target, elsewhere), UnitCommand::MoveDefensive},
      {"usa", "anti_tank_gun", order(AttackOnArea(), &AttackOnArea::area, elsewhere), UnitCommand::AttackOnArea},
  };
  for (const auto& [nation, kind, newer, followed] : cases) {
    SCOPED_TRACE(Format("{0}_{1}, {2}", nation, kind, static_cast<int>(followed)));
    Ground ground;
    const auto squad = ground.Spawn(kind, place, 0, nation);
    ground.Order({squad}, &SwitchDeploymentModeCommand::deployed, true);
    // ASSERT, because a squad that never deployed would pass the rest without having packed up at
    // all.
    ASSERT_TRUE(ground.RunUntil(9, [&] { return IsSquadDeployed(ground.frame, ground.SquadOf(squad)); }));
    ground.Run(3);
    RetreatCommand retreat;
    retreat.selected = {squad};
    ground.Send(retreat);
    ground.Run(0.5_fp);
    if (newer) {
      newer->selected = {squad};
      ground.Send(*newer);
    }
    ground.Run(7);
    EXPECT_EQ(ground.SquadOf(squad).activeCommand, followed);
    EXPECT_FALSE(IsSquadDeployedOrDeploying(ground.frame, ground.SquadOf(squad)));
  }
}

// Compares the radius before, during and after deployment. The enemy artillery stands 50 away and
// must not detect the unit although it sees farther itself; after the retreat the radius has to be
// exactly the old one, so no bonus may be left behind.
TEST(OrdersTest, DeployedUnitsSeeFartherAndAreSeenFromNoFarther) {
  for (const auto& [nation, kind] : {std::pair("usa", "anti_tank_gun"), std::pair("germany", "scout_car")}) {
    SCOPED_TRACE(kind);
    Ground ground;
    const auto squad = ground.Spawn(kind, {-40, 0, -40}, 0, nation);
    const auto unit = ground.SquadOf(squad).leader;
    const auto sight = GetModifiedRadius(ground.frame, unit);
    ground.Spawn("artillery", {10, 0, -40}, 1);
    ground.Order({squad}, &SwitchDeploymentModeCommand::deployed, true);
    ground.Run(4);
    EXPECT_FALSE(ground.frame.Get<ViewRange>(unit)->IsDetectedBy(2));
    EXPECT_GT(GetModifiedRadius(ground.frame, unit), sight);

    RetreatCommand retreat;
    retreat.selected = {squad};
    ground.Send(retreat);
    ground.Run(5);
    EXPECT_EQ(GetModifiedRadius(ground.frame, unit), sight);
  }
}

// Whoever is in range fires from where he stands, whoever isn't drives up first, and a truck
// without a gun does neither. The tank shows both: at 20 it stays, at 70 it moves.
TEST(OrdersTest, AreasAreShelledFromWithinRange) {
  const FPVector3 start{-55, 0, -55};
  const struct {
    const char* kind;
    FP distance;
    bool moves, fires;
  } cases[] = {{"tank", 20, false, true},
               {"tank", 70, true, true},
               {"anti_tank_gun", 50, true, true},
               {"infantry", 50, true, true},
               {"repair_truck", 50, false, false}};
  for (const auto& [kind, distance, moves, fires] : cases) {
    SCOPED_TRACE(kind + (" at " + ToString(distance)));
    Ground ground;
    const auto squad = ground.Spawn(kind, start);
    const auto area = start + FPVector3{distance, 0, 0};
    ground.Order({squad}, &AttackOnArea::area, area);
    ground.Run(20);
    EXPECT_EQ(ground.HasFiredWithin(9, squad), fires);
    EXPECT_EQ(Distance(ground.PositionOf(squad), start) > 1, moves);
    // Nobody may come closer than needed. The nearest case is the tank that starts at 20 and stays
    // there.
    EXPECT_GT(Distance(ground.PositionOf(squad), area), 19);
    const auto& leader = *ground.frame.Get<Transform3D>(ground.SquadOf(squad).leader);
    if (fires) EXPECT_LT(AngleDegrees(leader.Forward(), area - leader.position), 40);

    // A new order must end the shelling. The span of 0.01 is so short that just a shot of that
    // moment counts, not the last ones fired at the area.
    ground.Order({squad}, &AttackUnit::unitRef, GetPlayerTeam(ground.frame, PlayerRef(1)).state.headquartersRef);
    EXPECT_FALSE(ground.RunUntil(9, [&] { return ground.HasFiredWithin(0.01_fp, squad); })) << "that order is over";
  }
}

// The order names the ground under the enemy and not the enemy, so it doesn't depend on his being
// seen. Damage to him proves that the shells get over the rock.
TEST(OrdersTest, ArtilleryReachesPlacesBehindARock) {
  Ground ground;
  const auto enemy = ground.SquadOf(ground.Spawn("repair_truck", {-22, 0, -8}, 1)).leader;
  const auto squad = ground.Spawn("artillery", {-22, 0, -30});
  ground.Order({squad}, &AttackOnArea::area, ground.PositionOf(enemy));
  EXPECT_TRUE(ground.RunUntil(40, [&] { return IsDamaged(*ground.frame.Get<Damageable>(enemy)); }));
}

// Fired from x = -50 at x = -30, a rocket that is seen beyond -20 has flown more than 10 too far.
TEST(OrdersTest, RocketsComeDownAtThePlaceThatTheyAreAimedAt) {
  Ground ground;
  const auto squad = ground.Spawn("rocket_team", {-50, 0, -50});
  ground.Order({squad}, &AttackOnArea::area, {-30, 0, -50});
  int rockets = 0;
  EXPECT_FALSE(ground.RunUntil(15, [&] {
    for (const auto [entity, projectile, transform] : ground.frame.Filter<Projectile, Transform3D>()) {
      // Counts every rocket again in each tick of its flight, so the number itself means little.
      // It is there to show that something was fired; without a shot the first expectation would
      // hold for nothing.
      ++rockets;
      if (transform.position.x > -20) return true;
    }
    return false;
  }));
  EXPECT_GT(rockets, 0);
}

TEST(OrdersTest, AttacksAreTakenUpAgain) {
  Ground ground;
  const auto squad = ground.Spawn("tank", {-55, 0, -55});
  const auto enemy = ground.SquadOf(ground.Spawn("repair_truck", {10, 0, -20}, 1)).leader;
  ground.Order({squad}, &AttackUnit::unitRef, enemy);
  ground.Run(2);
  EXPECT_TRUE(ground.RestsAt(squad, {-55, 0, -55}, 1)) << "nobody sees him";

  // An own truck 25 away from the enemy now sees him, and the same order that came to nothing
  // before must be carried out to the end.
  ground.Spawn("repair_truck", {10, 0, -45});
  ground.Order({squad}, &AttackUnit::unitRef, enemy);
  EXPECT_TRUE(ground.RunUntil(60, [&] { return !ground.frame.IsValid(enemy); }));

  ground.Spawn("repair_truck", ground.PositionOf(squad) + FPVector3{10, 0, 0}, 1);
  ground.Run(5);
  // Every weapon of the tank has to have fired at some time, not just the main one. The last enemy
  // is put 10 away from it to give them all a chance.
  for (const auto weapon : ground.frame.Resolve(ground.frame.Get<Damager>(ground.SquadOf(squad).leader)->weapons))
    EXPECT_GT(ground.frame.Get<Weapon>(weapon)->lastFireTime, 0);
}

// Repair trucks work only after a quiet moment, but needn't wait for that where they were hit.
TEST(OrdersTest, OnlyRepairTrucksFollowAnOrderToRepairAndTheyDoUnderFire) {
  Ground ground;
  const auto tank = ground.Spawn("tank", {30, 0, -40});
  const auto truck = ground.Spawn("repair_truck", {-10, 0, -40});
  const auto soldiers = ground.Spawn("infantry", {-20, 0, -40});
  // Gives the soldiers an order of their own first, so that the check below can tell whether the
  // order to repair has replaced it.
  ground.Order({soldiers}, &MoveCommand::target, {-50, 0, -40});
  ground.frame.Get<Damageable>(ground.SquadOf(tank).leader)->health /= 2;
  ground.Run(0.1_fp);
  ground.Order({truck, soldiers}, &RepairSquad::targetRef, tank);
  EXPECT_EQ(ground.SquadOf(soldiers).activeCommand, UnitCommand::MoveDefensive);
  EXPECT_TRUE(ground.RunUntil(15, [&] {
    // Renews the time of the last hit in every tick, so the quiet moment never comes. The truck
    // must nevertheless get from 40 away to within 15 of the tank.
    ground.SquadOf(truck).lastDamageTime = ground.frame.GameTime();
    return Distance(ground.PositionOf(truck), ground.PositionOf(tank)) < 15;
  }));
}

// Placed 27.95 from the middle of the headquarters, at the very limit, where a squad could think
// itself near enough while its weapon does not. The target lies in the direction of x, and a
// forward x above 0.8 means facing it to within about 37 degrees.
TEST(OrdersTest, SoldiersAtTheEdgeOfTheirRangeComeNearEnoughAndFaceTheirTarget) {
  Ground ground;
  const auto headquarters = GetPlayerTeam(ground.frame, PlayerRef(1)).state.headquartersRef;
  const auto squad = ground.Spawn("infantry", ground.PositionOf(headquarters) - FPVector3{27.95_fp, 0, 0});
  const auto leader = ground.SquadOf(squad).leader;
  ground.Order({squad}, &AttackUnit::unitRef, headquarters);
  ground.Run(3);
  EXPECT_GT(ground.frame.Get<Weapon>(ground.frame.Get<Damager>(leader)->mainWeaponEntity)->lastFireTime, 0);
  EXPECT_GT(ground.frame.Get<Transform3D>(leader)->Forward().x, 0.8_fp);
}

// The first enemy is 33 from the house: seen, as NobodySeesFromAHouseThatHeHasLeft shows for the
// same two places, but too far to hit. The squad mustn't cling to him when a second one comes
// within reach.
TEST(OrdersTest, SquadsInCoverDoNotWaitForWhatIsOutOfRange) {
  Ground ground;
  const auto squad = ground.Spawn("infantry", {0, 0, -28});
  for (const auto [entity, cover, transform] : ground.frame.Filter<Cover, Transform3D>())
    if (transform.position == FPVector3{0, 0, -22}) ground.Order({squad}, &InCoverCommand::coverEntity, entity);
  ASSERT_TRUE(ground.RunUntil(5, [&] { return ground.IsInCover(squad); }));
  ground.Spawn("repair_truck", {0, 0, 11}, 1);
  ground.Run(3);
  EXPECT_FALSE(ground.HasFiredWithin(9, squad));
  ground.Spawn("repair_truck", {8, 0, -8}, 1);
  EXPECT_TRUE(ground.RunUntil(3, [&] { return ground.HasFiredWithin(1, squad); }));
}

// From the house the enemy 33 away is detected. After the squad has moved to z = -50, some 61 from
// him, that must have ended, so the house may not go on seeing for those who left.
TEST(OrdersTest, NobodySeesFromAHouseThatHeHasLeft) {
  Ground ground;
  const auto squad = ground.Spawn("infantry", {0, 0, -28});
  for (const auto [entity, cover, transform] : ground.frame.Filter<Cover, Transform3D>())
    if (transform.position == FPVector3{0, 0, -22}) ground.Order({squad}, &InCoverCommand::coverEntity, entity);
  ASSERT_TRUE(ground.RunUntil(5, [&] { return ground.IsInCover(squad); }));
  const auto enemy = ground.SquadOf(ground.Spawn("repair_truck", {0, 0, 11}, 1)).leader;
  EXPECT_TRUE(ground.frame.Get<ViewRange>(enemy)->IsDetectedBy(1));
  ground.Order({squad}, &MoveCommand::target, {0, 0, -50});
  ground.Run(15);
  EXPECT_FALSE(ground.frame.Get<ViewRange>(enemy)->IsDetectedBy(1));
}

// Its weapon measures to the middle of the headquarters, which is a little farther away than their foot.
TEST(OrdersTest, GunsDoNotWaitForWhatIsOutOfRange) {
  Ground ground;
  const auto headquarters = GetPlayerTeam(ground.frame, PlayerRef(1)).state.headquartersRef;
  const auto place = ground.PositionOf(headquarters) - FPVector3{29.95_fp, 0, 0};
  const auto gun = ground.Spawn("anti_tank_gun", place);
  ground.Run(3);
  // The gun is less than 9 seconds old, so this means that it has not fired at all.
  EXPECT_FALSE(ground.HasFiredWithin(9, gun));
  // Set 15 to the side and well within reach: the gun must turn to him rather than keep aiming at
  // the headquarters.
  ground.Spawn("repair_truck", place - FPVector3{0, 0, 15}, 1);
  EXPECT_TRUE(ground.RunUntil(9, [&] { return ground.HasFiredWithin(1, gun); }));
}

// One machine gun of each player goes into a house, and both have to fire at the other. It isn't
// enough if just one of them does.
TEST(OrdersTest, SquadsInHousesAnswerThoseInOtherHouses) {
  Ground ground("UrbanOutpost");
  const FPVector3 houses[] = {{20, 0, -12}, {47, 0, -4}};
  EntityRef squads[2];
  for (const std::int32_t player : {0, 1}) {
    squads[player] = ground.Spawn("machine_gun", houses[player] + FPVector3{0, 0, 9}, player);
    InCoverCommand enter;
    enter.selected = {squads[player]};
    for (const auto [entity, cover, transform] : ground.frame.Filter<Cover, Transform3D>())
      if (transform.position == houses[player]) enter.coverEntity = entity;
    // Carried out directly on the frame, because Send speaks for the first player alone and one of
    // the squads is the enemy's.
    enter.Execute(ground.frame, PlayerRef(player));
    ASSERT_TRUE(ground.RunUntil(9, [&] { return ground.IsInCover(squads[player]); }));
  }
  for (const auto squad : squads) EXPECT_TRUE(ground.RunUntil(9, [&] { return ground.HasFiredWithin(1, squad); }));
}

// The order to get in also names the carrier itself and a tank, neither of which can ride. Of the
// two infantry squads there is room for one, and as both start at the same spot, either may be the
// one.
TEST(OrdersTest, CarriersTakeWhatFitsAndLetItOutAnywhere) {
  Ground ground("ThreeBridges");
  const auto carrier = ground.Spawn("carrier", {30, 0, -30});
  const auto vehicle = ground.SquadOf(carrier).leader;
  const auto tank = ground.Spawn("tank", {45, 0, -30});
  const auto first = ground.Spawn("infantry", {30, 0, -36});
  const auto second = ground.Spawn("infantry", {30, 0, -36});
  ground.Order({carrier, tank, first, second}, &InCoverCommand::coverEntity, vehicle);
  ground.Run(5);
  const auto inside = ground.frame.Resolve(ground.frame.Get<Cover>(vehicle)->squad);
  ASSERT_THAT(inside, ::testing::ElementsAre(::testing::AnyOf(first, second))) << "both were at the door at once";
  const auto riders = inside[0];

  MoveCommand toTheBank;  // with its door over the water
  toTheBank.selected = {carrier};
  toTheBank.target = {30, 0, -9};
  toTheBank.lookDirection = {0, 0, -1};
  ground.Send(toTheBank);
  ground.Run(12);
  // The riders have had no order of their own to go there, so resting at the carrier's target
  // means that they were carried along.
  EXPECT_TRUE(ground.RestsAt(riders, toTheBank.target, 2));
  // The door faces the water, so they have to be let out somewhere else to reach a place on land
  // about 32 away.
  ground.Order({riders}, &MoveCommand::target, {0, 0, -20});
  EXPECT_TRUE(ground.RunUntil(15, [&] { return ground.RestsAt(riders, {0, 0, -20}, 5); }));
}

TEST(OrdersTest, ParachutistsObeyOnceTheyHaveLanded) {
  Ground ground;
  TargetedRecruitSquadCommand drop;
  drop.creatorRef = TryGetRecruiterRef(ground.frame, PlayerRef(0));
  drop.squadHash = IdHash("usa_machine_gun");
  drop.target = {85, FP::kMax, -60};  // into the sea
  ground.Send(drop);
  // The ground was cleared at the start, so the one squad there is must be the one just dropped.
  const auto squad = ground.frame.Singleton<Squad>();
  ASSERT_TRUE(squad);
  // Sent in the tick after the drop, before they can obey: the order has to be kept until they are
  // down, and also has to bring them out of a landing place in the sea.
  ground.Order({squad}, &MoveCommand::target, {60, 0, -70});
  EXPECT_TRUE(ground.RunUntil(15, [&] { return ground.RestsAt(squad, {60, 0, -70}, 5); }));
}

// Otherwise whoever lands everybody there wins before anybody has fought.
TEST(OrdersTest, ParachutistsCannotTakeTheHeadquartersBeforeHelpComes) {
  Ground ground;
  const auto headquarters = GetTeam(ground.frame, 2).state.headquartersRef;
  const auto [base, radius] = GetForbiddenZone(ground.frame, PlayerRef(0));
  std::vector<EntityRef> squads;
  // Lined up just 1 outside the zone that the first player may not enter, at steps of 4 across: 4
  // * i - 10 runs from -10 to 10.
  for (std::int32_t i = 0; i < 6; ++i)
    squads.push_back(ground.Spawn("machine_gun", base - FPVector3{radius + 1, 0, 4 * i - 10}));
  ground.Order(squads, &AttackUnit::unitRef, headquarters);
  ground.Run(180);
  // Three minutes later they must all still be firing. Otherwise the headquarters would keep its
  // health merely because nobody attacked it.
  for (const auto squad : squads) EXPECT_TRUE(ground.HasFiredWithin(10, squad));
  EXPECT_GT(HealthRatio(*ground.frame.Get<Damageable>(headquarters)), 0.8_fp);
}

// Orders that name any entities and any numbers.
TEST(OrdersTest, NonsenseLeavesOthersAloneAndEverybodyOnTheMap) {
  Ground ground;
  auto& frame = ground.frame;
  std::vector<EntityRef> own, others;
  // Both sides get the same six kinds in the same order, so others[3] below is the enemy's
  // carrier.
  for (const auto* const kind : {"infantry", "machine_gun", "anti_tank_gun", "carrier", "tank", "repair_truck"}) {
    own.push_back(ground.Spawn(kind, {std::ssize(own) * 8 - 20, 0, -50}));
    others.push_back(ground.Spawn(kind, {std::ssize(others) * 8 + 20, 0, 70}, 1));
  }
  // A fixed seed, so the nonsense is the same in each run and a failure can be repeated.
  Random random(3);
  const auto pick = [&](const auto& all) { return all[random.Next(0, static_cast<std::int32_t>(std::size(all)))]; };
  const FP numbers[] = {0, 30, -45, 100, -101, 40'000, FP::kMax, FP::kMin, FP::kEpsilon};
  auto entities = frame.Entities();
  // Adds refs that no entity answers to: an empty one, a negative index, one far too high, and a
  // real index with the wrong version. The list isn't renewed later, so whatever vanishes during
  // the rounds stays in it as an outdated ref.
  entities.insert(entities.end(), {{}, {-1, 1}, {1 << 30, 1}, {own[0].index, own[0].version + 1}});
  const auto point = [&] { return FPVector3{pick(numbers), pick(numbers), pick(numbers)}; };

  for (int round = 0; round < 40; ++round) {
    const auto send = [&](AbstractUnitsCommand& command) {
      // Mixes three picks of own squads with one of the enemy's and two of anything at all. A
      // braced list is evaluated from left to right, so the draws come in a fixed order, which
      // function arguments would not promise.
      command.selected = {pick(entities), pick(own), pick(others), pick(own), pick(entities), pick(own)};
      ground.Send(command);
      // Nine commands a round at half a second each make 4.5 seconds, and 40 rounds about three
      // minutes of battle.
      ground.Run(0.5_fp);
    };
    MoveCommand move;
    move.target = point();
    move.lookDirection = point();
    send(move);
    AttackOnArea shell;
    shell.area = point();
    send(shell);
    AttackUnit attack;
    attack.unitRef = pick(entities);
    send(attack);
    InCoverCommand enter;
    // Every fourth round tries to get into the enemy's carrier, which chance alone would seldom
    // pick; the check below demands that it stays empty.
    enter.coverEntity = round % 4 == 0 ? ground.SquadOf(others[3]).leader : pick(entities);
    send(enter);
    GatherIntoCarrierCommand gather;
    gather.squadWithCover = pick(round % 2 ? own : others);
    gather.radius = pick(numbers);
    send(gather);
    RepairSquad repair;
    repair.targetRef = pick(entities);
    send(repair);
    SwitchDeploymentModeCommand deploy;
    deploy.deployed = round % 3 == 0;
    send(deploy);
    OutOfCoverCommand leave;
    send(leave);
    RetreatCommand retreat;
    send(retreat);

    // The enemy's squads were selected again and again by a player who doesn't own them. They must
    // still have the command and the z of 70 that they were spawned with, and none may have begun
    // to deploy.
    for (const auto squad : others) {
      ASSERT_EQ(ground.SquadOf(squad).activeCommand, UnitCommand::MoveDefensive);
      ASSERT_EQ(ground.SquadOf(squad).activeCommandPosition.z, 70);
      ASSERT_FALSE(IsSquadDeployedOrDeploying(frame, ground.SquadOf(squad)));
    }
    ASSERT_EQ(frame.Resolve(frame.Get<Cover>(ground.SquadOf(others[3]).leader)->squad).Count(), 0);
    for (const auto [entity, unit, transform] : frame.Filter<Unit, Transform3D>()) {
      // Clamping changes nothing for a point on the map, so equality means that the unit is still
      // there, whatever targets beyond it were named.
      ASSERT_EQ(ClampToMap(frame, transform.position), transform.position);
      // A look direction of zero or of the largest numbers can't simply be normalised; a forward
      // vector that is no longer of length 1 would show that one got through.
      ASSERT_LT(Abs(transform.Forward().Length() - 1), 0.01_fp);
    }
  }
}

}  // namespace
}  // namespace game::simulation
