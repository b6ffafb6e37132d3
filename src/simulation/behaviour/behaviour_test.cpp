/*
 * Plays short battles with the game's own behaviour content and checks where squads end up and
 * which states they pass through. The rules are built once and shared, while each test gets a
 * simulation of its own with two players in it. A test spawns squads, sends commands as serialized
 * input and advances tick by tick until a condition holds or game time runs out. Some tests skip
 * the commands and set components, raise signals or call decisions directly, to reach one
 * situation without playing up to it. Messages above Info are collected, and several tests require
 * that there are none.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>
#include "simulation/covers/cover_systems.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/covers/unit_deployment_systems.h"
#include "simulation/weapons/weapon.h"

#include "platform/device/application.h"
#include "simulation/behaviour/attack_actions.h"
#include "simulation/behaviour/decisions.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/behaviour/unit_ai_systems.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/repairer.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/signals.h"
#include "simulation/flow/players.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/own_place.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad_life.h"
#include "simulation/testing/test_battle.h"
#include "simulation/weapons/custom_hit.h"

namespace game::simulation {
namespace {

using ::testing::IsEmpty;

// The machine that all units run, from the game's content, with the settings of one kind of them.
void LoadBehaviour(AssetDatabase& assets, const std::string& kind) {
  // A missing or broken file makes parse throw, so the test fails here and not later with units
  // that have no machine.
  const auto read = [](const std::string& name) {
    std::ifstream file(Application::ContentFolder() / "Battle/Behaviour" / (name + ".json"));
    return nlohmann::ordered_json::parse(file);
  };
  // Other kinds are the infantry's records with their own file laid over them as a JSON merge
  // patch: objects are merged key by key, arrays are replaced whole, and null removes a key.
  auto records = read("Infantry");
  if (kind != "Infantry") records.merge_patch(read(kind));
  // This key is not a record to load, and the loop below would take it for one.
  records.erase("base");
  // Each kind gets its own folder, so the kinds can be loaded side by side. For "Gun" a reference
  // "./Memory" becomes "Gun/Memory", which is the form that UnitOf uses.
  const auto folder = kind + "/";
  for (const auto& [name, record] : records.items())
    assets.Load(folder + name, test::Replaced(record.dump(), "./", folder));
}

// The components are JSON members without outer braces, and there must be at least one, because
// the text before them ends in a comma. KIND is replaced after they are put in, so it would be
// replaced in them as well. HEALTH is left for the callers to fill.
std::string UnitOf(const std::string& kind, const std::string& components) {
  return test::Replaced(
      R"({"type": "EntityPrototype", "components": {"Transform3D": {}, "MetaInfo": {"idHashcode": "rifles"},
          "PassiveAIInitializer": {"Root": "KIND/Machine", "Config": "KIND/Settings",
              "BlackboardInitializer": "KIND/Memory"},
          "PathFinder": {"config": "Units/Soldier/Agent"}, "Steering": {}, "Unit": {"assetConf": "Units/Soldier"},
          "Movable": {"assetMovable": "Units/Soldier/Movement"}, "ViewRange": {"assetRef": "Eyes"},
          "Damageable": {"assetRef": "HEALTH"},
          "Collider3D": {"shape": {"type": "Box", "extents": [1, 2, 1]}, "layer": 14}, )" +
          components + "}}",
      "KIND", kind);
}

std::string SoldierOf(const std::string& components) {
  return test::Replaced(UnitOf("Infantry", components), "HEALTH", "Units/Soldier/Health");
}

std::string VehicleOf(const std::string& kind, const std::string& components) {
  return test::Replaced(UnitOf(kind, components), "HEALTH", "Steel");
}

std::shared_ptr<const BattleRules> MakeRules() {
  const auto assets = test::LoadAssets();
  for (const auto* const kind : {"Infantry", "RepairVehicle", "Gun"}) LoadBehaviour(*assets, kind);
  // A Damager with a single Rifle, at index 0, on the given turret. Soldiers get Hands, which
  // traverses 30 degrees to either side, and guns get Mount, which sets no limit.
  const auto armed = [](const char* turret) {
    return test::Replaced(R"("Damager": {"weaponSpawns": [{"assetConf": "TURRET", "weaponAssetConf": "Rifle"}]})",
                          "TURRET", turret);
  };
  // The tests rely on these numbers. Eyes reach 40 and the Rifle 15, so an enemy in between is
  // seen but has to be approached. Tools look for work within 25 and repair within 4. Bunker lists
  // the Rifle twice, and the first value is the one expected to count. Aiming names weapon index
  // 1, which a gun with one weapon does not have, next to a valid entry for its only weapon.
  const std::pair<const char*, std::string> all[] = {
      {"Eyes", R"({"type": "ViewRangeData", "radius": 40})"},
      {"Hands", R"({"type": "TurretData", "TurretTurnRate": 360, "BarrelTurnRate": 360, "TargetingAngleErrorMax": 5,
          "LimitTraverse": true, "LeftTraverse": 30, "RightTraverse": 30})"},
      {"Mount", R"({"type": "TurretData", "TurretTurnRate": 360, "BarrelTurnRate": 360, "TargetingAngleErrorMax": 5})"},
      {"Rifle", R"({"type": "RifleData", "Damage": 25, "CriticalDamage": 1, "FireRateMax": 0.5, "ReloadTimeMax": 1,
          "ClipAmmoMax": 4, "FireRangeMax": 15})"},
      {"Stances", R"({"type": "HumanAnimatorData", "standingPoseCanShoot": true, "AimDelay": 0.2})"},
      {"Tools", R"({"type": "RepairerData", "repairEffect": {"type": "RelativeRepairPerSec", "value": 0.2},
          "repairEffectTime": 3, "repairReloadDelay": 1, "repairRadius": 4, "autoRepairRange": 25})"},
      {"Steel", R"({"type": "DamageableData", "maxHealth": 100, "colliderTag": "Vehicle"})"},
      {"House", R"({"type": "CoverData", "defaultDamageAbsorption": 0.5})"},
      {"Bunker", R"({"type": "CoverData", "defaultDamageAbsorption": 0.5, "prohibitedWeapons": ["Rifle"],
          "damageAbsorption": [{"Key": "Rifle", "Value": 0.25}, {"Key": "Rifle", "Value": 1}]})"},
      {"Scope", R"({"type": "RifleData", "ReloadTimeMax": 9, "ClipAmmoMax": 2, "FireRangeMax": 30})"},
      {"Aiming", R"({"type": "UnitDeploymentData", "deploymentTimeSeconds": 1, "deployedMode": {
          "isManualDeployEnabled": true, "instantReloadAfterDeployment": true,
          "weaponsSettings": [{"weaponIndex": 1}, {"weaponDataRef": "Scope", "turretDataRef": "Hands"}]}})"},

      {"Soldier", SoldierOf(R"("HumanAnimator": {"assetRef": "Stances"}, )" + armed("Hands"))},
      {"Soldiers/Data", R"({"type": "SquadData", "UnitType": "Infantry", "Units": ["Soldier", "Soldier", "Soldier"]})"},
      {"Soldiers", R"({"type": "EntityPrototype", "components": {"Transform3D": {}, "Coverable": {},
          "Squad": {"assetConf": "Soldiers/Data"}, "MetaInfo": {"idHashcode": "rifles"}}})"},
      {"Gunner", VehicleOf("Gun", armed("Mount"))},
      {"Guns/Data", R"({"type": "SquadData", "UnitType": "LightVehicle", "Units": ["Gunner"]})"},
      {"Guns", R"({"type": "EntityPrototype", "components": {"Transform3D": {}, "Squad": {"assetConf": "Guns/Data"},
          "MetaInfo": {"idHashcode": "rifles"}}})"},
      {"Engineer", VehicleOf("RepairVehicle", R"("Repairer": {"assetConfig": "Tools"})")},
      {"Engineers/Data", R"({"type": "SquadData", "UnitType": "LightVehicle", "Units": ["Engineer"]})"},
      {"Engineers", R"({"type": "EntityPrototype", "components": {"Transform3D": {}, "MetaInfo":
          {"idHashcode": "rifles"}, "Squad": {"assetConf": "Engineers/Data"}}})"},
  };
  for (const auto& [path, json] : all) assets->Load(path, json);
  return std::make_shared<const BattleRules>(assets);
}

class BehaviourTest : public ::testing::Test {
 protected:
  // The players join through the input of the second tick, after an empty first one, so test
  // bodies start with both of them present.
  BehaviourTest() {
    Advance();
    Advance(1, {test::PlayerDataOf(0, test::MakePlayer(1)), test::PlayerDataOf(1, test::MakePlayer(2))});
  }

  // Built at first use and then shared by the tests of the process. They can share it because it
  // is const: what a test changes lives in its own frame.
  static const std::shared_ptr<const BattleRules>& Rules() {
    static const auto rules = MakeRules();
    return rules;
  }

  // The inputs go with the first tick only. Otherwise a command sent with several ticks would be
  // given again in each of them.
  void Advance(int ticks = 1, const std::vector<Input>& inputs = {}) {
    for (int i = 0; i < ticks; ++i) _simulation.Advance(frame, i == 0 ? inputs : std::vector<Input>());
  }
  // The condition is checked before each tick and once more when the time is up, so one that
  // already holds costs no tick. Tests also put expectations into it that must hold throughout.
  // The limit is in seconds of game time.
  template <class Condition>
  bool AdvanceUntil(Condition condition, FP seconds = 40) {
    for (const auto end = frame.GameTime() + seconds; frame.GameTime() < end; Advance())
      if (condition()) return true;
    return condition();
  }
  // Advances one tick, so the command has gone through the simulation by the time this returns.
  template <class C>
  void Send(std::int32_t player, EntityRef squad, C command) {
    command.selected = {squad};
    Advance(1, {{.player = PlayerRef(player), .bytes = Rules()->commands.Write(command)}});
  }

  // The destination equals the position and no free point is searched for, so squads start where
  // the test says and the distances between them can be worked out from its coordinates.
  EntityRef Spawn(std::int32_t player, FPVector3 position, const char* squad = "Soldiers") {
    return InstantiateUnitSquad(
        frame, {AssetIdOf(squad)},
        {.player = PlayerRef(player), .position = position, .destination = position, .findFreeSpawnPoint = false});
  }
  List<EntityRef> UnitsOf(EntityRef squad) { return frame.Resolve(frame.Get<Squad>(squad)->units); }
  EntityRef LeaderOf(EntityRef squad) { return frame.Get<Squad>(squad)->leader; }
  FPVector3 PositionOf(EntityRef entity) { return frame.Get<Transform3D>(entity)->position; }
  // Height is left out, since it may differ between a squad and the place it was sent to.
  bool IsAt(EntityRef squad, FPVector3 place) { return Distance(PositionOf(squad).XZ(), place.XZ()) < 1.5_fp; }

  // The name of the innermost state that a unit, or a squad's leader, is in.
  std::string StateOf(EntityRef entity) {
    // A squad stands for its present leader, so the answer may come from another unit after the
    // leader's death.
    if (frame.Has<Squad>(entity)) entity = LeaderOf(entity);
    const auto& agent = *frame.Get<StateMachineAgent>(entity);
    const auto* states = &frame.Find(agent.root)->states;
    std::string name;
    // Each number is an index into the child states of the state before it, and a negative one
    // ends the path. With {2, 0, -1} the name is that of the first child of the third root state.
    // A unit in no state gives an empty name.
    for (const auto place : agent.current) {
      if (place < 0) break;
      const auto& state = (*states)[static_cast<std::size_t>(place)];
      name = state.name;
      states = &state.states;
    }
    return name;
  }

  // Declared before the simulation, whose log callback writes to it, so that it exists from the
  // first message on.
  std::vector<std::string> errors;

 private:
  Simulation _simulation{Rules(), {2, ToBytes(test::MakeConfig())}, [this](Severity severity, const auto& text) {
                           if (severity != Severity::Info) errors.push_back(text);
                         }};

 protected:
  // Built from the simulation and therefore declared after it, as members are initialized in the
  // order of their declaration.
  Frame frame{_simulation};
};

TEST_F(BehaviourTest, SquadsNoticeEnemiesFightThemAndGoHome) {
  const FPVector3 post{0, 1, 0};
  const auto squad = Spawn(0, post);
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squad) == "Watch"; }, 3));
  for (const auto unit : UnitsOf(squad))
    EXPECT_TRUE(unit == LeaderOf(squad) || Distance(PositionOf(unit), PositionOf(squad)) > 1) << "a place of its own";

  const auto enemy = Spawn(1, {0, 1, 19}, "Engineers");  // unarmed, out of range, but near enough
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squad) == "Fight"; }, 3));
  EXPECT_TRUE(AdvanceUntil([&] { return !frame.IsValid(enemy); })) << StateOf(squad);
  // The enemy stands 19 away and the Rifle reaches 15, so about 4 have to be covered. The limit of
  // 2 leaves room for the squad's spread.
  EXPECT_GT(Distance(PositionOf(squad), post), 2) << "it had to come nearer";
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squad) == "Watch"; }, 10)) << StateOf(squad);
  EXPECT_TRUE(IsAt(squad, post)) << ToString(PositionOf(squad));
  EXPECT_THAT(errors, IsEmpty());
}

// The way along x = 0 passes the bystander at a distance of 10, within the Rifle's 15. With
// attacks allowed the squad stops to destroy it. Without them it goes on while a single unit at a
// time is in Defend.
TEST_F(BehaviourTest, OrdersToMoveDifferInWhatHappensOnTheWay) {
  const FPVector3 goal{0, 1, 30};
  const struct {
    bool attackAllowed, isKilled;
  } cases[] = {{true, true}, {false, false}};
  for (const auto& [attackAllowed, isKilled] : cases) {
    SCOPED_TRACE(attackAllowed);
    const auto squad = Spawn(0, {0, 1, -30});
    const auto bystander = Spawn(1, {10, 1, 0}, "Engineers");
    // At the Rifle's 25 a hit, 300 takes twelve hits where the usual 100 takes four, so the fire
    // of one defender in passing should not be enough.
    frame.Get<Damageable>(LeaderOf(bystander))->health = frame.Get<Damageable>(LeaderOf(bystander))->maxHealthBase =
        300;
    Advance(10);
    MoveCommand move;
    move.target = goal;
    move.attackAllowed = attackAllowed;
    Send(0, squad, move);
    // Gathered over the whole march, because nobody is in Defend any more by the time the squad
    // has arrived.
    bool hadDefender = false;
    EXPECT_TRUE(AdvanceUntil([&] {
      int defenders = 0;
      for (const auto unit : UnitsOf(squad)) {
        EXPECT_LT(Distance(PositionOf(unit), PositionOf(LeaderOf(squad))), 15) << "they stay together";
        if (StateOf(unit) == "Defend") ++defenders;
      }
      EXPECT_LE(defenders, 1);
      hadDefender = hadDefender || defenders > 0;
      // The place alone is not enough: the squad could be passing through, or still be about to
      // stop.
      return IsAt(squad, goal) && StateOf(squad) == "Watch";
    })) << StateOf(squad)
        << ToString(PositionOf(squad));
    EXPECT_EQ(!frame.IsValid(bystander), isKilled);
    EXPECT_NE(hadDefender, attackAllowed) << "one who covers the others";
    // Clears the field for the next case, which uses the same places. The units go before their
    // squad, because UnitsOf reads the list from the squad's component.
    if (frame.IsValid(bystander)) frame.Destroy(LeaderOf(bystander));
    for (const auto unit : UnitsOf(squad)) frame.Destroy(unit);
    frame.Destroy(squad);
  }
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(BehaviourTest, SquadsFightFromCoversAndLeaveThem) {
  const auto house = frame.Create();
  frame.Set(house, Transform3D{{0, 1, 20}, {}});
  frame.Set(house, PlayerComponent{});
  frame.Set(house, TeamComponent{});
  frame.Set(house, Damageable{.health = 5000, .maxHealthBase = 5000});
  // Room for one squad, so the second one has to be turned away.
  Cover cover{.coverData = {AssetIdOf("House")}, .squadCapacity = 1};
  // The lists are filled while the cover is still a local value; the Set further down hands it
  // over complete. The entry lies at z = 20 - 4 = 16, where the squad that finds no room is later
  // expected to wait.
  frame.Allocate(cover.entryPoints).Add({0, 0, -4});
  // Three windows face forward at z = 21 and three face back at z = 19, enough for all three
  // soldiers on either side.
  for (const FP angle : {0, 0, 0, 180, 180, 180})
    frame.Allocate(cover.slots).Add({.position = {0, 0, angle == 0 ? 1 : -1}, .angle = angle});
  frame.Set(house, cover);

  const auto squad = Spawn(0, {0, 1, 0});
  const auto late = Spawn(0, {10, 1, 0});
  Advance(10);
  InCoverCommand enter;
  enter.coverEntity = house;
  Send(0, squad, enter);
  EXPECT_TRUE(AdvanceUntil([&] { return bool(frame.Get<Coverable>(squad)->isInCover); }, 15)) << StateOf(squad);
  // Sent only once the first squad is inside, so that the only place is certainly taken.
  Send(0, late, enter);
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(late) == "Watch" && IsAt(late, {0, 1, 16}); }, 15)) << StateOf(late);
  EXPECT_FALSE(frame.Get<Coverable>(late)->isInCover) << "there is no room";

  const auto enemy = Spawn(1, {0, 1, 7}, "Engineers");  // behind their backs
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squad) == "FightFromCover"; }, 5)) << StateOf(squad);
  // The enemy at z = 7 is on the side of the back windows. Two ticks after the fight begins the
  // units must be at z = 19, hence below the house's centre at 20.
  Advance(2);
  for (const auto unit : UnitsOf(squad)) EXPECT_LT(PositionOf(unit).z, 20) << "they change to the other windows";
  EXPECT_TRUE(AdvanceUntil([&] { return !frame.IsValid(enemy); }));
  EXPECT_TRUE(frame.Get<Coverable>(squad)->isInCover);

  Send(0, squad, OutOfCoverCommand());
  Advance(5);
  EXPECT_FALSE(frame.Get<Coverable>(squad)->isInCover);
  // Goes in again so that the order to retreat reaches a squad inside. That order alone has to
  // bring it out, without an OutOfCoverCommand.
  Send(0, squad, enter);
  EXPECT_TRUE(AdvanceUntil([&] { return bool(frame.Get<Coverable>(squad)->isInCover); }, 15)) << StateOf(squad);
  Send(0, squad, RetreatCommand());
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squad) == "Retreat"; }, 1));
  EXPECT_FALSE(frame.Get<Coverable>(squad)->isInCover);
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squad) == "Watch"; })) << "at home";
  // Home lies far behind the place at z = 0 where the squad was spawned, so it cannot merely have
  // stopped outside the house.
  EXPECT_LT(PositionOf(squad).z, -45);
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(BehaviourTest, AttackOrdersAreFollowedToTheEnd) {
  // The squad of the first round stays in the battle, so the second gets a lane of its own 50 to
  // the side.
  for (const auto& [kind, x] : {std::pair<const char*, FP>{"Soldiers", 0}, {"Guns", 50}}) {
    SCOPED_TRACE(kind);
    const auto squad = Spawn(0, {x, 1, -30}, kind);
    const auto enemy = Spawn(1, {x, 1, 5}, "Engineers");
    Advance(10);
    AttackUnit attack;
    attack.unitRef = LeaderOf(enemy);
    Send(0, squad, attack);
    EXPECT_TRUE(AdvanceUntil([&] { return !frame.IsValid(enemy); })) << StateOf(squad);
    EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squad) == "Watch"; }, 5)) << StateOf(squad);
    // To hit an enemy at z = 5 from 15 away the squad has to come to about z = -10. Still being
    // past -15 shows that it stays after an ordered attack and does not return to -30, as it would
    // after a fight it began by itself.
    EXPECT_GT(PositionOf(squad).z, -15);
  }
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(BehaviourTest, OnlyThoseWhoAreOrderedToRetreatAreLetGo) {
  const auto squad = Spawn(0, {30, 1, -30}, "Guns");
  const auto enemy = Spawn(1, {30, 1, 5}, "Engineers");
  Advance(10);
  frame.Get<Movable>(LeaderOf(squad))->disabled = true;  // so that it stays beyond its aggro range
  AttackUnit attack;
  attack.unitRef = LeaderOf(enemy);
  Send(0, squad, attack);
  Advance(10);
  // The target is 35 away, out of range, and the gun cannot move, yet the order is not given up
  // for that.
  EXPECT_EQ(StateOf(squad), "Pursue");
  // Only the field is changed and no command is sent, so it is the order to retreat that ends the
  // pursuit, not a growing distance.
  frame.Get<Squad>(enemy)->activeCommand = UnitCommand::Retreat;
  Advance(2);
  EXPECT_NE(StateOf(squad), "Pursue");
}

TEST_F(BehaviourTest, NewLeadersDoNotFollowOldOrdersToAttack) {
  const auto squad = Spawn(0, {0, 1, -30});
  const auto enemy = LeaderOf(Spawn(1, {0, 1, -10}, "Engineers"));
  Advance(10);
  AttackUnit attack;
  attack.unitRef = enemy;
  Send(0, squad, attack);
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squad) == "Pursue"; }, 1)) << StateOf(squad);
  // Some 90 away, well beyond the 40 that Eyes reach, so the squad loses its target and the attack
  // is over before the leader dies.
  frame.Get<Transform3D>(enemy)->position.z = 60;
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squad) == "Watch"; }, 5)) << StateOf(squad);

  const auto post = PositionOf(squad);
  frame.Get<Transform3D>(enemy)->position.z = post.z + 35;  // in sight, and too far to be of interest
  Advance(20);
  auto& health = *frame.Get<Damageable>(LeaderOf(squad));
  // The leader is killed without a shooter, so there is no attack that the squad could react to.
  // Whatever the next leader does then comes from the orders it finds.
  health.health = 0;
  ProcessPostDamageAction(frame, LeaderOf(squad), {}, health);
  Advance(60);
  // StateOf looks the leader up again, so this is about the successor. The old target is in sight
  // at 35, and it must not set out after it.
  EXPECT_EQ(StateOf(squad), "Watch");
  EXPECT_LT(Distance(PositionOf(squad), post), 5) << "they only close up";
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(BehaviourTest, WhoHasDugInFightsWhoeverComesNear) {
  const auto squad = Spawn(0, {30, 1, -30}, "Guns");
  const auto far = Spawn(1, {30, 1, 5}, "Engineers");
  Advance(10);
  // Digging in is set by hand, movement included, because the deployment itself is not under test.
  // The ordered target is 35 away and out of reach for good.
  frame.Set(LeaderOf(squad), UnitDeployment{.deployed = true});
  frame.Get<Movable>(LeaderOf(squad))->disabled = true;
  AttackUnit attack;
  attack.unitRef = LeaderOf(far);
  Send(0, squad, attack);
  // Spawned after the order, at a distance of 10 and so within the Rifle's 15. The gun must turn
  // to it although its order names the other one, which has to survive.
  const auto near = Spawn(1, {30, 1, -20}, "Engineers");
  EXPECT_TRUE(AdvanceUntil([&] { return !frame.IsValid(near); }, 20)) << StateOf(squad);
  EXPECT_TRUE(frame.IsValid(far));
}

TEST_F(BehaviourTest, SquadsRetreatToPlacesOfTheirOwn) {
  const EntityRef squads[] = {Spawn(0, {-10, 1, -20}, "Guns"), Spawn(0, {10, 1, -20}, "Guns")};
  Advance(10);
  for (const auto squad : squads) Send(0, squad, RetreatCommand());
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(squads[0]) == "Watch" && StateOf(squads[1]) == "Watch"; }));
  EXPECT_GT(Distance(PositionOf(squads[0]), PositionOf(squads[1])), 3);

  // The first squad's order now points far away while its unit is dug in where it stands. A search
  // that went by the ordered position would take the place for free.
  frame.Get<Squad>(squads[0])->activeCommandPosition = {40, 1, 40};
  frame.Set(LeaderOf(squads[0]), UnitDeployment{.deployed = true});
  const auto place = PositionOf(squads[0]);
  EXPECT_GT(Distance(FindOwnPlace(frame, squads[1], place), place), 3) << "who has dug in on his way stays there";
}

TEST_F(BehaviourTest, DecisionsMeasureFromTheLeader) {
  const auto squad = Spawn(0, {30, 1, 0});
  Advance(20);
  // An ordinary member, which stands beside the leader. Measured from its own position, the
  // results around 15 would come out differently.
  const auto member = UnitsOf(squad)[1];
  // One sign per distance. Equal is expected to hold at 14 as well, just like LessOrEqual: it
  // means that the distance has been reached, not that it is matched exactly.
  const struct {
    Comparison comparison;
    std::string holds;  // at a distance of 14, 15 and 16
  } cases[] = {{Comparison::Equal, "++-"},
               {Comparison::LessOrEqual, "++-"},
               {Comparison::Less, "+--"},
               {Comparison::Greater, "--+"},
               {Comparison::GreaterOrEqual, "-++"}};
  for (const auto& [comparison, holds] : cases)
    for (std::size_t i = 0; i < holds.size(); ++i) {
      CheckSquadDestinationDistance distance;
      distance.Comparison = comparison;
      distance.Distance = FP(15);
      IsPointInAttackRange range;
      range.Point = distance.Destination = PositionOf(squad) + FPVector3{14 + static_cast<int>(i), 0, 0};
      EXPECT_EQ(distance.Decide(frame, member), holds[i] == '+') << holds << i;
      // The Rifle's 15 is still in range: 14 and 15 hold, 16 does not.
      EXPECT_EQ(range.Decide(frame, member), i <= 1);
    }
}

TEST_F(BehaviourTest, CoversTellWeaponsApart) {
  const auto squad = Spawn(0, {30, 1, 0});
  const auto unarmed = Spawn(0, {40, 1, 0}, "Engineers");
  EXPECT_TRUE(IsWeaponProhibited().Decide(frame, LeaderOf(squad))) << "outside of covers";
  const struct {
    const char* data;
    bool isProhibited;
    FP absorption;
  } cases[] = {{"House", false, 0.5_fp}, {"Bunker", true, 0.25_fp}};
  // The House has no entry for the Rifle and gives its default of 0.5. The Bunker prohibits the
  // Rifle and gives 0.25, the first of its two entries. A shooter without a weapon gets the
  // default in both.
  for (const auto& [data, isProhibited, absorption] : cases) {
    const auto house = frame.Create();
    const Cover cover{.coverData = {AssetIdOf(data)}};
    frame.Set(house, cover);
    *frame.Get<Coverable>(squad) = {house, true};
    EXPECT_EQ(IsWeaponProhibited().Decide(frame, LeaderOf(squad)), isProhibited);
    EXPECT_EQ(GetDamageAbsorption(frame, cover, {.shooterRef = LeaderOf(squad)}), absorption);
    EXPECT_EQ(GetDamageAbsorption(frame, cover, {.shooterRef = LeaderOf(unarmed)}), 0.5_fp);
  }
}

TEST_F(BehaviourTest, ModesBringTheirWeaponsAndLeaveOffWhatTheyDoNotName) {
  const auto squad = Spawn(0, {30, 1, 0}, "Guns");
  const auto gun = LeaderOf(squad);
  frame.Set(gun, UnitDeployment{.settings = {AssetIdOf("Aiming")}});
  auto& weapon = *frame.Get<Weapon>(frame.Get<Damager>(gun)->mainWeaponEntity);
  // An empty clip, so that the 2 rounds found later can only come from the reload that goes with
  // deployment. They are also the clip size of Scope, not the Rifle's 4.
  weapon.data.currentClipAmmo = 0;
  StartSquadDeployment(frame, squad, true);
  // Deployment takes one second. The weapon is still off after 19 ticks and on again after 21, so
  // the change falls in between.
  Advance(19);
  EXPECT_TRUE(weapon.disabled);
  Advance(2);
  EXPECT_FALSE(weapon.disabled);
  EXPECT_EQ(weapon.GetFireRange(frame), 30);
  EXPECT_EQ(weapon.data.currentClipAmmo, 2);
  EXPECT_EQ(frame.Get<Turret>(weapon.entity)->assetConf, AssetRef<TurretData>{AssetIdOf("Hands")});
  EXPECT_TRUE(frame.Get<Movable>(gun)->disabled);
  // The entry with index 1 is reported and skipped. It must not keep the valid entry after it from
  // being applied, which the checks above show.
  EXPECT_THAT(errors, ::testing::ElementsAre(::testing::StartsWith("Weapon index is more than weapon count")));
}

// Repairs twice, first on the engineers' own initiative and then by order. The first goes through
// Mend and ends at the post, the second goes through LeadRepair and ends near the guns.
TEST_F(BehaviourTest, RepairersGoToTheDamagedAndBack) {
  const FPVector3 post{0, 1, 0};
  const auto engineers = Spawn(0, post, "Engineers");
  const auto guns = Spawn(0, {20, 1, 0}, "Guns");
  Advance(10);
  auto& damageable = *frame.Get<Damageable>(LeaderOf(guns));
  // The guns are 20 away, within the 25 in which Tools look for work but beyond the 4 in which
  // they repair, so the engineers have to drive there.
  damageable.health = MaxHealth(damageable) / 2;
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(engineers) == "Mend"; }, 3));
  EXPECT_TRUE(AdvanceUntil([&] { return !IsDamaged(damageable); })) << StateOf(engineers);
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(engineers) == "Watch" && IsAt(engineers, post); }, 10))
      << StateOf(engineers);

  damageable.health = MaxHealth(damageable) / 2;
  RepairSquad repair;
  repair.targetRef = LeaderOf(guns);
  Send(0, engineers, repair);
  EXPECT_TRUE(AdvanceUntil([&] { return StateOf(engineers) == "LeadRepair"; }, 1)) << StateOf(engineers);
  EXPECT_TRUE(AdvanceUntil([&] { return !IsDamaged(damageable) && StateOf(engineers) == "Watch"; }))
      << StateOf(engineers);
  EXPECT_FALSE(IsAt(engineers, post)) << "it was ordered there";
  EXPECT_THAT(errors, IsEmpty());
}

TEST_F(BehaviourTest, TasksOfBotsEnd) {
  const auto squad = Spawn(0, {0, 1, 0});
  const auto point = frame.Create();
  frame.Set(point, CapturePoint{.state = CaptureState::Captured, .lastConquerState = ConquerState::Conquering});
  // Among tasks to hold a position, a timer of 60 ends the task within the ticks played, one of 50
  // does not, and ignoreTaskTimer keeps it going. A task to capture ends when its own target is
  // held by the squad's player, 0 here; a point held by player 1, or a task without a target,
  // leaves it open.
  const struct {
    UnitAI ai;
    std::int32_t holder;
    bool isTold, ends;
  } cases[] = {
      {{.task = {.type = AITaskType::HoldPosition}, .taskTimer = 50}, 0, false, false},
      {{.task = {.type = AITaskType::HoldPosition}, .taskTimer = 60}, 0, false, true},
      {{.task = {.type = AITaskType::HoldPosition, .ignoreTaskTimer = true}, .taskTimer = 60}, 0, false, false},
      {{.task = {.target = point, .type = AITaskType::CapturePoint}}, 0, true, true},
      {{.task = {.target = point, .type = AITaskType::CapturePoint}}, 1, true, false},
      {{.task = {.type = AITaskType::CapturePoint}}, 0, true, false},
  };
  for (const auto& [ai, holder, isTold, ends] : cases) {
    frame.Set(squad, ai);
    frame.Set(point, PlayerComponent{PlayerRef(holder)});
    // Cases about capturing raise the signal by hand and play no tick, so the timer has no part in
    // them. The others need time to pass instead.
    if (isTold)
      frame.Signal(&ISignalOnCapturePointStatusChanged::OnCapturePointStatusChanged, point);
    else
      Advance(60);
    EXPECT_EQ(frame.Get<UnitAI>(squad)->task.type == AITaskType::None, ends) << &ai - &cases[0].ai;
  }
}

}  // namespace
}  // namespace game::simulation
