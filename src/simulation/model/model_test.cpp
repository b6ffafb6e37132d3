/*
 * Checks the battle's model from data to running state: JSON becomes assets, prototypes become
 * entities, and a saved frame loads back the same. The ModelTest fixture holds one set of rules, a
 * simulation and a frame; a test loads JSON into the rules' database, then creates entities from
 * it or follows references to it through the frame. Wrong data has to be refused with a message
 * that names its place. The tests at the end need no fixture and check plain helpers for angles,
 * bits, rows and short texts.
 */
#include <gmock/gmock.h>

#include "platform/core/errors.h"
#include "platform/lockstep/dump.h"
#include "platform/lockstep/links.h"
#include "platform/lockstep/simulation.h"
#include "simulation/behaviour/idle_actions.h"
#include "simulation/bot/bot_data.h"
#include "simulation/combat/detection.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/player_statistics.h"
#include "simulation/flow/players.h"
#include "simulation/model/bits.h"
#include "simulation/model/entity_prewarm_config.h"
#include "simulation/model/map.h"
#include "simulation/model/math.h"
#include "simulation/model/registry.h"
#include "simulation/scenario/events.h"
#include "simulation/scenario/tags.h"
#include "simulation/skills/skill_data.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

using ::testing::ElementsAre;

// Just enough rules for a frame: the real component, event and asset types, but no systems, so a
// frame changes only by what a test does to it. The constructor makes the component types first,
// because the prototype store is built from them.
struct ModelRules : Rules {
  ModelRules() {
    components = MakeComponentTypes();
    events = MakeEventTypes();
    SetGlobals<Globals>();
    AddAssetTypes(*database, std::make_shared<PrototypeStore>(components));
    // Both pointers share one database, so what a test loads later through `database` is also what
    // the frame finds by reference.
    assets = database;
  }
  Systems CreateSystems(const BattleSetup&) const override { return {}; }
  std::unique_ptr<BattleSetup> ReadSetup(std::span<const std::uint8_t>) const override {
    return std::make_unique<BattleSetup>();
  }
  std::unique_ptr<PlayerSetup> ReadPlayer(const Frame&, PlayerRef, std::span<const std::uint8_t>) const override {
    return nullptr;
  }

  // Made before the constructor's body runs, which already adds asset types to it.
  std::shared_ptr<AssetDatabase> database = std::make_shared<AssetDatabase>();
};

class ModelTest : public ::testing::Test {
 protected:
  // Loads one asset and returns it as T. The cast is to a reference, so JSON whose "type" names
  // another class raises std::bad_cast here instead of giving a null to check.
  template <class T>
  const T& Load(const std::string& path, const std::string& json) {
    return dynamic_cast<const T&>(_rules->database->Load(path, json));
  }

  // Members are built in the order they are declared: the simulation takes the rules and the frame
  // takes the simulation, so these three lines can't trade places.
  const std::shared_ptr<ModelRules> _rules = std::make_shared<ModelRules>();
  Simulation _simulation{_rules, {}};
  Frame _frame{_simulation};
};

// One prototype covers the forms that a component's data may take: vectors as lists or objects,
// rotations as text, names of enum values, nested lists and dictionaries. The squad names units
// that this test never loads, which is fine as long as nobody looks them up.
TEST_F(ModelTest, PrototypesBecomeEntities) {
  Load<SquadData>("Squads/Rifles", R"({"type": "SquadData", "UnitType": "AntiPersonnelInfantry", "TeamPointsCost": 4,
      "Units": ["Units/Rifleman", "Units/Rifleman"], "metaConnector": {"id": "abc"}})");
  Load<EntityPrototype>("Units/Bunker", R"({"type": "EntityPrototype", "components": {
      "Transform3D": {"position": [3, 0, -2.5], "rotation": "0, 90, 0"},
      "MetaInfo": {"idHashcode": "abc"},
      "TeamComponent": {"index": 2},
      "PlayerComponent": {"value": 1},
      "TutorialStringTag": {"tag": "Übung №1"},
      "Selectable": {},
      "Cover": {"squadCapacity": 1, "slots": [{"position": {"z": 1}, "angle": 45}], "entryPoints": []},
      "Damager": {"weaponSpawns": [{"weaponAssetConf": "Weapons/Rifle", "parentedTo": "MainTurret"}]},
      "Turret": {"identityLocalRotation": "0, 90, 0"},
      "PlayerStatistics": {"createdUnitsByTags": {"Medic, Fast": 3}, "killedSquadsByType": {"NoType": 1}}}})");

  const auto entity = _frame.Create(AssetRef<EntityPrototype>::Parse("Units/Bunker"));
  // Data names the id "abc" and the component holds its hash. The squad's metaConnector below must
  // come to the same number, or the two could not be matched in battle.
  EXPECT_EQ(_frame.Get<MetaInfo>(entity)->idHashcode, 1099313834);
  EXPECT_EQ(_frame.Get<TeamComponent>(entity)->index, 2);
  // Data counts players from 1 here, so the value 1 is PlayerRef(0).
  EXPECT_EQ(_frame.Get<PlayerComponent>(entity)->value, PlayerRef(0));
  EXPECT_EQ(_frame.Get<TutorialStringTag>(entity)->tag, "Übung №1");
  EXPECT_TRUE(_frame.Has<Selectable>(entity));
  EXPECT_EQ(_frame.Get<Turret>(entity)->identityLocalRotation, FPQuaternion::Euler({0, 90, 0}));

  const auto& cover = *_frame.Get<Cover>(entity);
  EXPECT_EQ(_frame.Resolve(cover.slots)[0].angle, 45);
  EXPECT_FALSE(_frame.Resolve(cover.entryPoints)) << "empty lists aren't made";
  EXPECT_EQ(_frame.Resolve(_frame.Get<Damager>(entity)->weaponSpawns)[0].parentedTo, ParentedTo::MainTurret);

  const auto& statistics = *_frame.Get<PlayerStatistics>(entity);
  // "Medic, Fast" is a single key with both flags set, not two entries.
  EXPECT_EQ(*_frame.Resolve(statistics.createdUnitsByTags).Find(EntityTag::Medic | EntityTag::Fast), 3);
  EXPECT_EQ(*_frame.Resolve(statistics.killedSquadsByType).Find(UnitType::NoType), 1);
  EXPECT_TRUE(_frame.Resolve(statistics.damageById)) << "the component brings those that data doesn't name";

  const auto* const squad = _frame.Find(AssetRef<SquadData>::Parse("Squads/Rifles"));
  EXPECT_EQ(squad->Units.size(), 2u);
  EXPECT_EQ(squad->UnitType, UnitType::AntiPersonnelInfantry);
  EXPECT_EQ(squad->metaConnector.idHashcode, 1099313834);
}

// Puts nearly every component on one entity, so that a type whose state gets lost in a snapshot
// shows up without a test of its own.
TEST_F(ModelTest, EveryComponentSurvivesASnapshot) {
  std::string components;
  // Builds a list such as "A": {}, "B": {} from the registered types, without the first entry and
  // those whose names begin with Unused. A newly registered component is thus covered at once.
  for (const auto& type : _rules->components.All().subspan(1))
    if (const auto name = type.type.Name(); !name.starts_with("Unused"))
      components += (components.empty() ? "\"" : ", \"") + name + "\": {}";
  const auto& prototype =
      Load<EntityPrototype>("All", R"({"type": "EntityPrototype", "components": {)" + components + "}}");
  const auto entity = _frame.Create(prototype);
  // A second entity is created and destroyed, so the snapshot is also taken of a frame in which
  // something has been removed.
  _frame.Destroy(_frame.Create(prototype));
  // A dictionary entry and a global value are changed from their defaults; with defaults alone, a
  // restore that skipped them could pass unnoticed.
  _frame.Resolve(_frame.Get<PlayerStatistics>(entity)->damageById).Add(7, 1.5_fp);
  _frame.Globals<Globals>().teams[1].state.victoryPoints = 300;
  _frame.Commit();

  // The second simulation shares only the rules with the first, so whatever the restored frame
  // knows of the entity must come from the saved bytes.
  Simulation other(_rules, {});
  Frame restored(other);
  other.Load(restored, _simulation.Save(_frame));
  EXPECT_EQ(restored.CalculateChecksum(), _frame.CalculateChecksum());
  // The checksum only tells that something differs, while the comparison of dumps gives the
  // difference as text, empty if there is none. The last check makes sure that the dump really
  // shows the entry added above.
  EXPECT_EQ(CompareDumps(DumpFrame(_frame), DumpFrame(restored)), "");
  EXPECT_THAT(DumpFrame(restored), ::testing::HasSubstr(R"("damageById":{"7":"1.5"})"));
}

// Follows values down through nested records, lists and references between assets.
TEST_F(ModelTest, ConfigurationIsReadAtEveryDepth) {
  const auto& rocket = Load<RocketLauncherData>("Weapons/Rocket", R"({"type": "RocketLauncherData", "Damage": 12.5,
      "firePointPositions": [[0, 1, 0], {"x": 2}],
      "ProjectileData": {"damageRadius": 3, "voidZoneSpawnTargets": "Infantry, Building"}})");
  EXPECT_EQ(rocket.Damage, 12.5_fp);
  EXPECT_EQ(rocket.ShadowReloadTime, 8) << "what data leaves out keeps its value";
  // A vector may be a list or an object, and coordinates left out of the object are zero: {"x": 2}
  // gives (2, 0, 0).
  EXPECT_THAT(rocket.firePointPositions, ElementsAre(FPVector3{0, 1, 0}, FPVector3{2, 0, 0}));
  EXPECT_EQ(rocket.ProjectileData.voidZoneSpawnTargets, VoidZoneSpawnTarget::Infantry | VoidZoneSpawnTarget::Building);

  const auto& personality = Load<AIPData>("Bots/Calm", R"({"type": "AIPData", "personalities": [{"threatPriority": 0.3,
      "needsAnd": [{"needType": "CheckBattleTime", "not": true, "comparison": "Less", "value": 60}]}]})")
                                .personalities[0];
  EXPECT_EQ(personality.threatPriority, 0.3_fp);
  EXPECT_EQ(personality.needsAnd[0].needType, NeedType::CheckBattleTime);
  // The field is called "not" in data, but that is a reserved word in C++, so the member has
  // another name.
  EXPECT_TRUE(personality.needsAnd[0].isNot);

  const auto& skill = Load<SkillData>("Skills/Barrage", R"({"type": "SkillData", "skillType": "MissileStrike",
      "Zone": {"Field": "CIRCLE", "Circle": {"radius": 8}}, "buffs": [{"effects": [{"type": "FireRate", "value": 0.2}]}]})");
  EXPECT_EQ(skill.type, SkillType::MissileStrike);
  EXPECT_EQ(skill.buffs[0].effects[0].type, EffectType::FireRate);

  Load<EntityViewAsset>("Views/Rifleman", R"({"type": "EntityViewAsset", "address": "Units/Rifleman"})");
  Load<EntityPrewarmConfig>("Prewarm", R"({"type": "EntityPrewarmConfig", "_squadPrototypes": [
      {"_viewCount": 6, "_squadViewAssetId": "Views/Squad", "_unitViewGuids": ["Views/Rifleman"]}]})");
  const auto& map = Load<Map>("Camp", R"({"type": "Map", "_additionalEntityPrewarmConfig": "Prewarm"})");
  // Goes from the map to the prewarm config and from there to a view, each by its own lookup in
  // the frame. The members go without the leading underscore that the names in data have.
  const auto& prewarm = _frame.Find(map.AdditionalEntityPrewarmConfig)->SquadPrototypes[0];
  EXPECT_EQ(prewarm.ViewCount, 6);
  EXPECT_EQ(_frame.Find(prewarm.UnitViewGuids[0])->address, "Units/Rifleman");
}

// The state machine is loaded before the action that it names: a reference holds only the path's
// identity until Find looks it up.
TEST_F(ModelTest, BehaviourIsData) {
  const auto& machine = Load<StateMachine>("AI/Rifleman", R"({"type": "StateMachine", "states": [
      {"name": "Idle", "onUpdate": ["AI/LookAround"], "transitions": [{"event": "AttackTargetFound", "target": "Idle"}]}]})");
  const auto action = machine.states[0].onUpdate[0];
  Load<AIAction>("AI/LookAround", R"({"type": "PassiveAIAction_IdleDamager", "DamageAgroRangeAdd": 5,
      "TargetSearchRange": {"config": "SearchRange"}})");
  // The reference is to an AIAction, but "type" in the JSON picks the class that is made.
  // ASSERT_TRUE ends the test on a wrong class, before the null pointer is used.
  const auto* const idle = dynamic_cast<const PassiveAIAction_IdleDamager*>(_frame.Find(action));
  ASSERT_TRUE(idle);
  EXPECT_EQ(idle->DamageAgroRangeAdd, 5);
  EXPECT_EQ(idle->TargetSearchRange.config, "SearchRange");
}

// Each message leads from the asset's path through fields and list indexes to the fault. In the
// TierData case the second entry of the list is wrong, hence "data: 1: supplyPerSecond".
TEST_F(ModelTest, WrongDataIsRefusedByItsPlace) {
  const std::pair<const char*, const char*> cases[] = {
      {R"({"type": "Dragon"})", R"(X: There is no type "Dragon".)"},
      {R"({"type": "SquadData", "Unitz": []})", "X: There is no field Unitz."},
      {R"({"type": "SquadData", "TeamPointsCost": 1.5})", "X: TeamPointsCost: The number 1.5 doesn't fit its field."},
      {R"({"type": "TierData", "data": [{}, {"supplyPerSecond": "much"}]})",
       R"(X: data: 1: supplyPerSecond: "much" is no fixed-point number.)"},
      {R"({"type": "EntityPrototype", "components": {"TaggedSpawnPoint": {"tag": "fifteen letters"}}})",
       "X: components: TaggedSpawnPoint: tag: String is too long."},
      {R"({"type": "EntityPrototype", "components": {"ViewRange": {"detected": [1, 2, 3]}}})",
       "X: components: ViewRange: detected: There is room for 2 values, but found 3."},
      {R"({"type": "EntityPrototype", "components": {"Spaceship": {}}})",
       "X: components: There is no field Spaceship."},
  };
  for (const auto& [json, message] : cases) {
    try {
      _rules->database->Load("X", json);
      // Reached only if the load raised nothing, which is a failure too. Without this line,
      // wrongly accepted data would pass.
      ADD_FAILURE() << json;
    } catch (const FormatException& error) {
      EXPECT_EQ(error.Message(), message);
    }
  }
}

// Devices agree on the numbers of types because they all have the same list.
TEST_F(ModelTest, TypesHaveTheirNumbers) {
  // Takes the full names of the game's own types, leaving out the platform's and the generic ones,
  // whose names end in `1. A component registered out of alphabetical order fails here.
  std::vector<std::string> names;
  for (const auto& type : _rules->components.All())
    if (const auto name = type.type.FullName(); name.starts_with("game::simulation::") && !name.ends_with("`1"))
      names.push_back(name);
  EXPECT_TRUE(std::ranges::is_sorted(names));

  const auto& events = _rules->events;
  EXPECT_EQ(events.TypeOf(events.ParentOf(14)), Type::Of<SimGameEvent>());
  // A fixed number pins the list of events: if the types before it shift, another name stands at
  // 103.
  EXPECT_EQ(events.TypeOf(103).Name(), "EventOnWeaponReloadStart");
}

// Rotating (0, 1) by d degrees gives (sin d, cos d), so (1, 0) needs 90 degrees and (0.6, 0.8)
// about 36.87. Fixed-point sines round, hence the small tolerance.
TEST(MathTest, TurnsBackByTheAngleBetween) {
  const FPVector2 forward{0, 1};
  for (const FPVector2 way : {FPVector2{1, 0}, FPVector2{-1, 0}, FPVector2{0, -1}, FPVector2{0.6_fp, 0.8_fp}}) {
    const auto turned = RotateOnAngle(forward, AngleSigned(way, forward));
    EXPECT_LE(Distance(turned, way), 0.001_fp) << ToString(way) << " " << ToString(turned);
  }
  // Current, target, greatest step and result. From 0 to 10 by 3 gives 3; from 9 only 1 is left,
  // so it lands on 10 without overshooting; from 10 down to 0 the sign turns the step, giving 7.
  const std::array<FP, 4> moves[] = {{0, 10, 3, 3}, {9, 10, 3, 10}, {10, 0, 3, 7}};
  for (const auto& [current, target, delta, expected] : moves) EXPECT_EQ(MoveTowards(current, target, delta), expected);
}

TEST(BitsTest, AreSetClearedAndMasked) {
  BitSet128 set;
  set.Set(3);
  set.Set(127);
  set.Clear(3);
  // Bit 127 lies in the second 64-bit word, at 127 - 64 = 63.
  EXPECT_THAT(set.bits, ElementsAre(0, std::uint64_t{1} << 63));
  EXPECT_TRUE(set.IsSet(127));
  EXPECT_FALSE(set.IsSet(3));
  EXPECT_THROW(BitSet4().Set(4), ArgumentOutOfRangeException);

  std::uint8_t flags = 1;
  EXPECT_EQ(SetBit(flags, 2, true), 5);
  // SetBit changes the flags in place as well as returning them: 1 became 5 above, and clearing
  // bit 0 of 5 leaves 4.
  EXPECT_EQ(SetBit(flags, 0, false), 4);
  EXPECT_TRUE(IsBitSet(flags, 2));

  // Layers 0 and 3 give 1 + 8 = 9, and the negative layer adds nothing. Below, 33 wraps around at
  // 32 to bit 1, next to bit 4 for Water.
  EXPECT_EQ(LayerMask(0, 3, -1), 9);
  EXPECT_EQ(LayerMask(EngineLayers::Water, 33), 0b10010);
}

// The second row has no third number, so the 3 stays as it is.
TEST(MathTest, RowsAddUpAsFarAsTheShorterOneGoes) {
  std::array<FP, 3> numbers = {1, 2, 3};
  Additive(numbers, std::array<FP, 2>{10, 20});
  EXPECT_THAT(numbers, ElementsAre(11, 22, 3));
}

TEST(QString30Test, HoldsFourteenUnits) {
  // The limit counts UTF-16 units, not bytes: fourteen Cyrillic letters take 28 bytes and still
  // fit, and the emoji counts as two units, 12 + 2 = 14.
  for (const auto* const text : {"", "fourteen chars", "ёёёёёёёёёёёёёё", "123456789012😀"})
    EXPECT_EQ(std::string_view(QString30(text)), text);
  // One unit too many in each case; for the last, 13 + 2 = 15.
  for (const auto* const text : {"fifteen letters", "ёёёёёёёёёёёёёёё", "1234567890123😀"})
    EXPECT_THROW(QString30{text}, ArgumentException);
}

}  // namespace
}  // namespace game::simulation
