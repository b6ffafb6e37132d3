/*
 * Checks buffs, card triggers, modifiers and skills in a small battle of two players. One set of
 * rules with assets written as JSON is shared by the tests, while each battle has its own
 * simulation, frame and list of logged errors. Tests either advance whole ticks, with commands as
 * a device would send them, or run single systems to keep other influences out, or call the skill
 * functions directly. Many are tables whose rows hold the input and the expected number. A tick
 * lasts 0.05 seconds, which explains most of the counts of ticks.
 */
#include <gmock/gmock.h>

#include "platform/core/json.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buffs/buff_systems.h"
#include "simulation/buffs/trigger_systems.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/void_zone.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/movement/forbidden_zone.h"
#include "simulation/movement/movable.h"
#include "simulation/skills/commands.h"
#include "simulation/skills/skill_effects.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"
#include "simulation/testing/test_battle.h"
#include "simulation/weapons/custom_hit.h"
#include "simulation/weapons/hits.h"

namespace game::simulation {
namespace {

using test::Named;
using ::testing::Each;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;

// Built on first use and then kept for the whole process, so no test may rely on changing an
// asset. Things that differ between tests belong in the player's data or in the frame.
const std::shared_ptr<const BattleRules>& RulesWithSkills() {
  static const auto rules = [] {
    const auto assets = test::LoadAssets();
    // Pairs of a path and its JSON. An entry may name one that comes later, as Fire names
    // Fire/Entity. A skill must also be listed in All to be found by its id; Call is not, since a
    // squad holds its reference directly.
    const std::pair<const char*, const char*> all[] = {
        {"States", R"({"type": "ConditionalBuffsData", "Buffs": [
            {"Type": "Retreat", "Effects": [{"type": "MaxSpeed", "value": 2}]},
            {"Type": "MoveAndAttack", "Effects": [{"type": "Spread", "value": 3}]},
            {"Type": "Cover", "Effects": [{"type": "IncomingDamage", "value": 0.5}]}]})"},
        {"Medic", R"({"type": "BuffZoneData", "radius": 5, "timeForLastDamageOrFire": 0.5, "Effects": [
            {"type": "RelativeHealPerSec", "value": 0.5}, {"type": "FireRate", "value": 1, "targetType": "Team"},
            {"type": "FireRate", "value": 5, "targetType": "Enemy"}]})"},
        {"Chains", R"({"type": "ProjectileBuffData", "affectedTargetTypes": "Infantry", "duration": 1,
            "rebuffImmunityDuration": 2, "effects": [{"type": "Lockdown"}]})"},
        {"Chains/Torn", R"({"type": "ProjectileBuffData", "affectedTargetTypes": "Infantry",
            "effects": [{"type": "Lockdown"}]})"},
        {"Chains/Heavy", R"({"type": "ProjectileBuffData", "affectedTargetTypes": "Vehicle, Building", "duration": 1,
            "effects": [{"type": "Lockdown"}]})"},
        {"Bomb", R"({"type": "EntityPrototype", "components": {"Projectile": {}}})"},
        {"Supplies", R"({"type": "SkillData", "skillType": "FixedInstantTierBasedSupplies", "id": {"id": "supplies"},
            "cost": 10, "duration": 1, "cooldown": 2, "values": [50]})"},
        {"Carpet", R"({"type": "SkillData", "skillType": "DivineWind", "id": {"id": "carpet"}, "duration": 10,
            "cooldown": 100, "period": 2, "targetType": "CarpetBombing", "projectileInfo": {"projectile": "Bomb"},
            "Zone": {"Field": "RECTANGLE", "Rectangle": {"width": 5, "length": 100}}})"},
        {"Missiles", R"({"type": "SkillData", "skillType": "MissileStrike", "id": {"id": "missiles"}, "duration": 10,
            "period": 2, "value": 3, "targetType": "None", "projectileInfo": {"projectile": "Bomb"},
            "Zone": {"Field": "CIRCLE", "Circle": {"radius": 10}}})"},
        {"Rain", R"({"type": "SkillData", "skillType": "DivineWind", "id": {"id": "rain"}, "duration": 100,
            "period": 0.05, "targetType": "Aim", "Zone": {"Field": "CIRCLE", "Circle": {"radius": 10}},
            "projectileInfo": {"projectile": "Bomb", "damage": 10, "Velocity": 2}})"},
        {"Hail", R"({"type": "SkillData", "skillType": "DivineWind", "id": {"id": "hail"}, "duration": 100,
            "period": 0.05, "targetType": "Aim", "Zone": {"Field": "RECTANGLE", "Rectangle": {"width": 4, "length": 40}},
            "projectileInfo": {"projectile": "Bomb", "damage": 10, "Velocity": 2, "DropHeight": 8}})"},
        {"Slant", R"({"type": "SkillData", "skillType": "DivineWind", "id": {"id": "slant"}, "duration": 100,
            "period": 0.05, "targetType": "Aim", "Zone": {"Field": "CIRCLE", "Circle": {"radius": 10}},
            "projectileInfo": {"projectile": "Bomb", "damage": 10, "Velocity": 2, "DropHeight": 8, "Angle": 0.7854}})"},
        {"Shelling", R"({"type": "SkillData", "skillType": "CapturePointShelling", "id": {"id": "shelling"},
            "duration": 100, "period": 1, "targetType": "CapturePointsSelectableAll",
            "projectileInfo": {"projectile": "Bomb"}})"},
        {"Cry",
         R"({"type": "SkillData", "skillType": "BuffsApply", "id": {"id": "cry"}, "duration": 2, "cooldown": 1})"},
        {"March", R"({"type": "SkillData", "skillType": "IncreaseSpeedAndPower", "id": {"id": "march"}, "duration": 9,
            "multiplier": 0.5})"},
        {"Crowd", R"({"type": "SkillPassiveData", "skillType": "GeneralIncreaseByTeampointsHeld", "id": {"id": "crowd"},
            "TeamPointsCap": 8, "effects": [{"type": "DamageIncrease", "value": 3}]})"},
        {"Health", R"({"type": "SkillPassiveData", "skillType": "IncreaseHealth", "id": {"id": "health"},
            "effects": [{"type": "DamageIncrease", "value": 3}, {"type": "HpIncrease", "value": 0.5}]})"},
        {"Call", R"({"type": "SkillData", "skillType": "SpawnEntityAtCasterPosition", "cooldown": 5, "CastSeconds": 2,
            "EntityPrototypeRefToSpawn": "Squads/Rifles"})"},
        {"Speed", R"({"type": "SkillPassiveData", "skillType": "GeneralIncreaseMoveSpeed", "id": {"id": "speed"},
            "effects": [{"type": "MaxSpeed", "value": 7}]})"},
        {"Fire", R"({"type": "DamagingVoidZoneData", "voidZonePrototype": "Fire/Entity", "radius": 5, "lifetime": 2})"},
        {"Fire/Entity", R"({"type": "EntityPrototype", "components": {"VoidZone": {}, "Transform3D": {},
            "PlayerComponent": {}, "TeamComponent": {}}})"},
        {"All", R"({"type": "SkillsContainer", "info": [
            {"skillConnector": {"id": "supplies"}, "refSkillData": "Supplies"},
            {"skillConnector": {"id": "carpet"}, "refSkillData": "Carpet"},
            {"skillConnector": {"id": "missiles"}, "refSkillData": "Missiles"},
            {"skillConnector": {"id": "cry"}, "refSkillData": "Cry"},
            {"skillConnector": {"id": "march"}, "refSkillData": "March"},
            {"skillConnector": {"id": "rain"}, "refSkillData": "Rain"},
            {"skillConnector": {"id": "hail"}, "refSkillData": "Hail"},
            {"skillConnector": {"id": "shelling"}, "refSkillData": "Shelling"},
            {"skillConnector": {"id": "slant"}, "refSkillData": "Slant"}],
            "passiveSkillInfo": [{"skillConnector": {"id": "speed"}, "refSkillData": "Speed"},
                                 {"skillConnector": {"id": "crowd"}, "refSkillData": "Crowd"},
                                 {"skillConnector": {"id": "health"}, "refSkillData": "Health"}]})"},
    };
    for (const auto& [path, json] : all) assets->Load(path, json);
    return std::make_shared<const BattleRules>(assets);
  }();
  return rules;
}

// Without the container each lookup of a skill by its hash would give null.
RuntimeConfig ConfigWithSkills() {
  auto config = test::MakeConfig();
  config.conditionalBuffData = Named<ConditionalBuffsData>("States");
  config.skillsContainer = Named<SkillsContainer>("All");
  return config;
}

RuntimePlayer PlayerWithSkills(std::uint8_t team) {
  auto player = test::MakePlayer(team);
  player.general.skillIds = {IdHash("supplies"), IdHash("carpet"), IdHash("missiles")};
  // Leaves no card skills but those that a test adds, whose buffs would otherwise mix with the
  // expected ones.
  player.cards[0].skills.clear();
  return player;
}

// Owns a battle between player 0 of team 1 and player 1 of team 2. The frame is open to tests,
// which may change components between ticks.
class BattleWithSkills {
 public:
  explicit BattleWithSkills(const RuntimePlayer& first = PlayerWithSkills(1)) {
    // The data of both players goes in with the first tick; then empty ticks pass until the battle
    // has begun, so tests start with the game time already running.
    Advance({test::PlayerDataOf(0, first), test::PlayerDataOf(1, PlayerWithSkills(2))});
    while (frame.Globals<Globals>().gameState != GameState::Battle) Advance();
  }

  void Advance(const std::vector<Input>& inputs = {}) { _simulation.Advance(frame, inputs); }
  // Stops at the first tick that isn't before the time, so it may overshoot by less than a tick. A
  // time already reached costs no tick.
  void AdvanceTo(FP time) {
    while (frame.GameTime() < time) Advance();
  }
  // Writes the command to bytes and takes one tick, so it passes through the same reading and
  // checks as a real input.
  void Send(std::int32_t player, const Command& command) {
    Advance({{.player = PlayerRef(player), .bytes = RulesWithSkills()->commands.Write(command)}});
  }
  // Only these, as if nothing else happened in the tick.
  template <class... T>
  void Run(int times = 1) {
    while (times-- > 0) (frame.FindSystem<T>()->Update(frame), ...);
  }

  EntityRef PlaceSquad(std::int32_t player, FPVector3 position) {
    // The destination is the place itself and no free spot is searched for, so the squad is where
    // the test's distances assume it.
    return InstantiateUnitSquad(
        frame, Named<EntityPrototype>("Squads/Rifles"),
        {.player = PlayerRef(player), .position = position, .destination = position, .findFreeSpawnPoint = false});
  }
  EntityRef UnitOf(EntityRef squad, std::int32_t index = 0) {
    // The position in the squad's list, counted from 0; the tests here use up to 2.
    return frame.Resolve(frame.Get<Squad>(squad)->units)[index];
  }
  // The entity must have a BuffList, since the pointer isn't checked.
  FP ValueOf(EntityRef entity, EffectType type) { return frame.Get<BuffList>(entity)->GetEffectValue(frame, type); }
  PlayerState& StateOf(std::int32_t player) { return *TryGetPlayerState(frame, PlayerRef(player)); }
  template <class T>
  int Count() {
    int count = 0;
    // Matches that are no longer valid add 0.
    for (const auto match : frame.Filter<T>()) count += frame.IsValid(match.entity);
    return count;
  }

 private:
  // Must stay above the frame, which is built from it: members are initialized in the order of
  // their declaration.
  Simulation _simulation{
      RulesWithSkills(), {2, ToBytes(ConfigWithSkills())}, [this](Severity severity, const auto& text) {
        // Lesser messages are dropped, so a test can compare the list with exactly the errors it
        // expects.
        if (severity == Severity::Error) errors.push_back(text);
      }};

 public:
  Frame frame{_simulation};
  std::vector<std::string> errors;
};

// Each type has its own rule for joining several values. Products start at 1: 1.5 * 0.5 * 0.25 =
// 0.1875. Sums start at 0: 1.5 + 0.5 + 0.25 = 2.25. Other types pick one of the values or have
// none to give.
TEST(BuffTest, EffectsOfOneTypeBecomeOneValue) {
  using enum EffectType;
  struct Case {
    EffectType type;
    const char* without;
    const char* with;      // 1.5 and 0.5 for a time, 0.25 in this tick, and one to come
    // One sign for each amount, in this order: "--+" means that only 1.5 does the entity good, as
    // for a factor where less than 1 weakens.
    const char* positive;  // at -0.5, 0.5 and 1.5
  };
  const Case cases[] = {
      {None, "error", "error", "error"},
      {MaxSpeed, "1", "0.1875", "--+"},
      {IncomingDamage, "1", "0.1875", "-+-"},
      {RotationMaxSpeed, "1", "0.1875", "--+"},
      {RelativeHealPerSec, "0", "2.25", "-++"},
      {RelativeRepairPerSec, "0", "2.25", "-++"},
      {Spread, "1", "0.1875", "-+-"},
      {ViewRange, "1", "0.1875", "--+"},
      {FireRange, "1", "0.1875", "--+"},
      {HpIncrease, "0", "2.25", "-++"},
      {DamageIncrease, "0", "2.25", "-++"},
      {Immortality, "-1", "1.5", "-++"},
      {IncreasedSupplyIncome, "1", "0.1875", "--+"},
      {ReducedRecruitCooldown, "-1", "0.5", "+++"},
      {Invisibility, "0", "0", "---"},
      {DecreaseGreaterViewRange, "-1", "0.5", "---"},
      {InvisibilityDetection, "0", "0", "---"},
      {FireRate, "0", "2.25", "-++"},
      {FireReloadTime, "-1", "0.5", "-++"},
      {InsideCarrier, "error", "error", "error"},
      {InstantHeal, "0", "2.25", "-++"},
      {Lockdown, "0", "0", "---"},
      {AOERadiusIncrease, "1", "0.1875", "--+"},
      {ArmorIncrease, "1", "0.1875", "--+"},
      {PenetrationIncrease, "1", "0.1875", "--+"},
      {Uncapturable, "0", "0", "---"},
      {ResetToNeutralCapturePoint, "0", "0", "---"},
      {ImmediatelyDestroyInfrastructure, "0", "0", "---"},
      {LockHealAndRepair, "0", "0", "---"},
      {BlackMark, "0", "0", "---"},
      {ThermiteMixture, "error", "error", "---"},
      {VictoryHighway, "0", "0", "+++"},
      {SwitchDeployment, "0", "0", "+++"},
      {EffectType(33), "error", "error", "error"},
  };
  // Puts a thrown ArgumentOutOfRangeException into the same text as a result, so that a row can
  // expect either.
  const auto textOf = [](const auto& get) -> std::string {
    try {
      return get();
    } catch (const ArgumentOutOfRangeException&) {
      return "error";
    }
  };
  BattleWithSkills battle;
  auto& frame = battle.frame;
  for (const auto& [type, without, with, positive] : cases) {
    SCOPED_TRACE(static_cast<int>(type));
    // A new entity for each row, or the buffs of earlier rows would stay in the list.
    const auto entity = frame.Create();
    frame.Set(entity, BuffList{});
    const auto& buffs = *frame.Get<BuffList>(entity);
    // A function rather than a value, because it is asked before and after the buffs are added.
    const auto value = [&] { return textOf([&] { return ToString(buffs.GetEffectValue(frame, type)); }); };
    EXPECT_EQ(value(), without);
    const auto add = [&](ListRef<Buff> list, FP amount, FP timeStart = 0) {
      AddWithCheck(frame, list, {.effects = {{{.value = amount, .type = type}}}, .timeStart = timeStart});
    };
    add(buffs.timedBuffs, 1.5_fp);
    add(buffs.timedBuffs, 0.5_fp);
    // Begins a second from now, so it mustn't change the result: the product would otherwise be a
    // further eight times smaller.
    add(buffs.timedBuffs, 0.125_fp, frame.GameTime() + 1);
    // Goes into the other list, which shows that both are read for one value.
    add(buffs.conditionalBuffs, 0.25_fp);
    EXPECT_EQ(value(), with);
    EXPECT_EQ(textOf([&] {
                std::string signs;
                for (const auto amount : {-0.5_fp, 0.5_fp, 1.5_fp})
                  signs += Effect{.value = amount, .type = type}.IsEffectPositive() ? '+' : '-';
                return signs;
              }),
              positive);
  }
}

// A buff has five places for effects. Rows give the effects and the duration asked for, then what
// is found afterwards and how much time it has.
TEST(BuffTest, HoldsFiveEffectsForItsTime) {
  using enum EffectType;
  BattleWithSkills battle;
  auto& frame = battle.frame;
  struct Case {
    const char* name;
    std::vector<EffectType> effects;
    FP duration;
    std::vector<EffectType> added;
    FP timeLeft;  // 0 in the list of this tick
    const char* error = nullptr;
  };
  // A duration of 0 puts the buff in the list of this tick. Healing at once cuts the time of the
  // whole buff, here from 10 seconds to just under two ticks, so MaxSpeed beside it ends early
  // too. Of six effects the first five stay and an error is logged; of none but empty ones no buff
  // comes at all.
  const Case cases[] = {
      {"gaps close", {RelativeHealPerSec, None, DamageIncrease}, 3, {RelativeHealPerSec, DamageIncrease}, 3},
      {"for this tick", {MaxSpeed}, 0, {MaxSpeed}, 0},
      {"healing at once", {MaxSpeed, InstantHeal}, 10, {MaxSpeed, InstantHeal}, frame.DeltaTime() * 2 - 0.01_fp},
      {"too many",
       {MaxSpeed, Spread, FireRate, Lockdown, BlackMark, HpIncrease},
       1,
       {MaxSpeed, Spread, FireRate, Lockdown, BlackMark},
       1,
       "Not all effects were copied. Count 6 Index 5"},
      {"nothing", {None}, 1, {}, 0, "Attempt to add buff with all empty effects."},
  };
  for (const auto& [name, types, duration, added, timeLeft, error] : cases) {
    SCOPED_TRACE(name);
    // The battle is shared by the rows, so errors of an earlier one must go first.
    battle.errors.clear();
    const auto entity = frame.Create();
    frame.Set(entity, BuffList{});
    const auto& buffs = *frame.Get<BuffList>(entity);
    std::vector<Effect> effects;
    for (const auto type : types) effects.push_back({.type = type});
    // The answer tells whether the buff went to the timed list; for this tick only, or not added,
    // it is false.
    EXPECT_EQ(AddBuff(frame, buffs, effects, duration, 0), timeLeft > 0);

    std::vector<EffectType> found;
    // Looks only in the list where the row expects its buff.
    for (const auto& buff : frame.Resolve(timeLeft > 0 ? buffs.timedBuffs : buffs.conditionalBuffs)) {
      EXPECT_EQ(buff.timeLeft, timeLeft);
      for (const auto& effect : buff.effects)
        if (effect.type != None) found.push_back(effect.type);
    }
    EXPECT_EQ(found, added);
    EXPECT_EQ(battle.errors, error ? std::vector<std::string>{error} : std::vector<std::string>());
  }

  const auto entity = frame.Create();
  frame.Set(entity, BuffList{});
  const auto list = frame.Get<BuffList>(entity)->timedBuffs;
  battle.errors.clear();
  // Unlike AddBuff, this call takes buffs without effects, which is enough to fill a list.
  for (int i = 0; i < 300; ++i) AddWithCheck(frame, list, {});
  // Of 300 buffs the last 45 are refused.
  EXPECT_EQ(frame.Resolve(list).Count(), 255);
  // Each also holds for an empty list, which is what remains when an earlier test in this process
  // has already caused the message.
  EXPECT_THAT(battle.errors, Each(HasSubstr("Count 255 Capacity 256 NewCapacity 512 StrSize 144")));
  EXPECT_LE(battle.errors.size(), 1u);  // one for the whole process
}

TEST(BuffTest, ComeFromStatesZonesAndPassiveSkills) {
  auto player = PlayerWithSkills(1);
  // The zone's healing of 0.5 becomes 0.5 * 1.5 = 0.75.
  player.modifiers[0].repairValue.Multiplier = 0.5_fp;
  // The zone's radius grows from 5 to 15, which is what lets it reach the two squads 12 away.
  player.modifiers[0].repairRange.Additive = 10;
  // The first id is a bare number that the container doesn't list, and it mustn't keep the second
  // skill from working.
  player.general.passiveSkills = {{{7, 1}, {IdHash("speed"), 0.5_fp}}};
  BattleWithSkills battle(player);
  auto& frame = battle.frame;
  const auto squad = battle.PlaceSquad(0, {0, 0, 0});
  const auto near = battle.PlaceSquad(0, {12, 0, 0});
  const auto enemy = battle.PlaceSquad(1, {0, 0, 12});
  const auto medic = battle.UnitOf(squad);
  const auto patient = battle.UnitOf(squad, 1);
  frame.Set(medic, BuffZone{.assetConf = Named<BuffZoneData>("Medic")});
  // Longer than the half second in the zone's timeForLastDamageOrFire.
  battle.AdvanceTo(frame.GameTime() + 1);

  // The medic doesn't heal himself, though he gets the fire rate that his zone gives to the team.
  EXPECT_EQ(battle.ValueOf(medic, EffectType::RelativeHealPerSec), 0);
  EXPECT_EQ(battle.ValueOf(patient, EffectType::RelativeHealPerSec), 0.75_fp);
  EXPECT_EQ(battle.ValueOf(battle.UnitOf(near), EffectType::RelativeHealPerSec), 0.75_fp);
  EXPECT_EQ(battle.ValueOf(medic, EffectType::FireRate), 1);
  // The enemy takes only the effect meant for enemies, 5, and not the 1 of the team.
  EXPECT_EQ(battle.ValueOf(battle.UnitOf(enemy), EffectType::FireRate), 5);
  EXPECT_EQ(battle.ValueOf(medic, EffectType::MaxSpeed), 1.5_fp);
  EXPECT_EQ(battle.ValueOf(battle.UnitOf(enemy), EffectType::MaxSpeed), 1);

  frame.Get<Unit>(patient)->state = UnitState::Retreat;
  // Only the states give buffs in this run. The retreating patient gets their 2, while the medic
  // falls back to 1, because the system of passive skills doesn't renew his 1.5.
  battle.Run<BuffListUpdateSystem>();
  EXPECT_EQ(battle.ValueOf(patient, EffectType::MaxSpeed), 2);
  EXPECT_EQ(battle.ValueOf(medic, EffectType::MaxSpeed), 1);
  frame.Get<Unit>(patient)->state = UnitState::Attack;
  // MoveAndAttack needs both, an attacking unit and a movement under way. The speed from the
  // retreat is gone with the next run.
  frame.Get<Movable>(patient)->stats.state = State::Moving;
  battle.Run<BuffListUpdateSystem>();
  EXPECT_EQ(battle.ValueOf(patient, EffectType::MaxSpeed), 1);
  EXPECT_EQ(battle.ValueOf(patient, EffectType::Spread), 3);
}

// Only the first skill that a general has counts; rows with two show that the second adds nothing,
// and swapping them swaps the result.
TEST(BuffTest, TheFirstPassiveSkillDecidesAlone) {
  const GeneralPassiveSkill speed{IdHash("speed")};
  const GeneralPassiveSkill crowd{IdHash("crowd"), 0.25_fp};
  const struct {
    std::array<GeneralPassiveSkill, 2> skills;
    std::int32_t teamPoints;
    // The health is 100 unless a row says otherwise, so only the health skill has to name it.
    FP maxSpeed, damage, health = 100;
  } cases[] = {
      {{speed, crowd}, 4, 7, 0},
      {{crowd, speed}, 4, 1, 1},
      {{crowd}, 20, 1, 2},
      {{{{IdHash("speed"), 2}}}, 4, 2, 0},
      {{{{IdHash("health")}, speed}}, 4, 1, 0, 150},
      {{{{IdHash("health"), 0.25_fp}, speed}}, 4, 1, 0, 125},
  };
  for (const auto& [skills, teamPoints, maxSpeed, damage, health] : cases) {
    auto player = PlayerWithSkills(1);
    player.general.passiveSkills = skills;
    BattleWithSkills battle(player);
    const auto unit = battle.UnitOf(battle.PlaceSquad(0, {}));
    battle.StateOf(0).teamPoints = teamPoints;
    // Two rounds, to show that the effects are given anew each time and don't pile up.
    battle.Run<BuffListUpdateSystem, PassiveSkillBuffSystem>(2);
    EXPECT_EQ(std::pair(battle.ValueOf(unit, EffectType::MaxSpeed), battle.ValueOf(unit, EffectType::DamageIncrease)),
              std::pair(maxSpeed, damage));
    EXPECT_EQ(MaxHealth(*battle.frame.Get<Damageable>(unit)), health);
  }
}

// A lock lasts 1 second, or 20 ticks, and the immunity against the next one 2 seconds, or 40
// ticks, both from the first hit.
TEST(BuffTest, ProjectilesLockTheirVictimsOnceInAWhile) {
  BattleWithSkills battle;
  auto& frame = battle.frame;
  const auto unit = battle.UnitOf(battle.PlaceSquad(1, {}));
  // Tells whether the unit is locked after the hit, be it by this one or by one before.
  const auto hit = [&](const char* data) {
    frame.Signal(&ISignalOnProjectileBuffTriggered::OnProjectileBuffTriggered, Named<ProjectileBuffData>(data), unit);
    return frame.Get<Movable>(unit)->isFrozen == FrozenBy::LockdownDeBuff;
  };
  // Meant for vehicles and buildings only, so it passes the unit by.
  EXPECT_FALSE(hit("Chains/Heavy"));
  EXPECT_FALSE(hit("Chains/Torn"));  // nothing would ever free it
  EXPECT_TRUE(hit("Chains"));
  // After 0.95 seconds the first lock still holds.
  battle.Run<BuffListUpdateSystem, BuffImmunityProcessingSystem>(19);
  EXPECT_TRUE(hit("Chains"));
  // The twentieth tick ends the lock, and the new hit meets the immunity.
  battle.Run<BuffListUpdateSystem, BuffImmunityProcessingSystem>();
  EXPECT_FALSE(hit("Chains"));
  // Makes 40 ticks since the first hit. The hits in between have not prolonged the immunity.
  battle.Run<BuffListUpdateSystem, BuffImmunityProcessingSystem>(20);
  EXPECT_TRUE(hit("Chains"));
}

TEST(BuffTest, HealthFollowsItsMaximum) {
  BattleWithSkills battle;
  auto& frame = battle.frame;
  const auto squad = battle.PlaceSquad(0, {});
  const auto unit = battle.UnitOf(squad, 2);
  const auto buffs = frame.Get<BuffList>(unit)->timedBuffs;
  const Effect effect{.value = 0.25_fp, .type = EffectType::HpIncrease};
  // A skill's buff raises health together with its maximum: 100 * 1.25 = 125. The squad's maximum
  // follows with 125 + 100 + 100 = 325.
  AddNewBuff(frame, buffs, {&effect, 1}, {.timeLeft = 1, .IsSkill = true});
  battle.Run<HealthBuffCalculationSystem>();
  EXPECT_EQ(frame.Get<Damageable>(unit)->health, 125);
  EXPECT_EQ(frame.Get<Squad>(squad)->maxHealth, 325);
  frame.Resolve(buffs).Clear();
  battle.Run<HealthBuffCalculationSystem>();
  // When the buff ends, the health that came with it goes too.
  EXPECT_EQ(frame.Get<Damageable>(unit)->health, 100);
  EXPECT_EQ(frame.Get<Squad>(squad)->maxHealth, 300);

  AddNewBuff(frame, buffs, {&effect, 1}, {.timeLeft = 1});
  battle.Run<HealthBuffCalculationSystem>();
  frame.Get<Damageable>(unit)->health = 125;  // healed meanwhile
  AddNewBuff(frame, buffs, {&effect, 1}, {.timeLeft = 1, .IsSkill = true});
  battle.Run<HealthBuffCalculationSystem>();
  // Index 1 is the skill's buff, added last. The maximum falls from 150 to the 125 of the buff
  // that stays, and the unit must still be whole.
  frame.Resolve(buffs).RemoveAt(1);
  battle.Run<HealthBuffCalculationSystem>();
  EXPECT_EQ(frame.Get<Damageable>(unit)->health, 125) << "a skill's buff on top of another one";
  frame.Resolve(buffs).Clear();
  battle.Run<HealthBuffCalculationSystem>();
  EXPECT_EQ(frame.Get<Damageable>(unit)->health, 100) << "never more than the maximum";

  auto& damageable = *frame.Get<Damageable>(unit);
  // A value that binary fractions can't hold exactly. Raising and lowering it must bring back the
  // same number, without a loss from rounding.
  damageable.health = damageable.maxHealthBase = 107.3_fp;
  AddNewBuff(frame, buffs, {&effect, 1}, {.timeLeft = 1, .IsSkill = true});
  battle.Run<HealthBuffCalculationSystem>();
  frame.Resolve(buffs).Clear();
  battle.Run<HealthBuffCalculationSystem>();
  EXPECT_EQ(damageable.health, 107.3_fp) << "who was whole is so again";
}

// Two buffs lie on one point. Each system has to remove the buffs with its own effect and leave
// the other one alone.
TEST(BuffTest, CapturePointsFallAndLoseTheirBuildings) {
  BattleWithSkills battle;
  auto& frame = battle.frame;
  const auto point = frame.Singleton<CapturePoint>();
  const auto id = frame.Get<CapturePoint>(point)->idForFirstPlayer;
  // The first player holds the point while the second is about to take it, so the reset has both
  // an owner and a rival to clear.
  frame.Get<PlayerComponent>(point)->value = PlayerRef(0);
  frame.Get<CapturePoint>(point)->state = CaptureState::Captured;
  frame.Get<CapturePoint>(point)->timer = 1;
  frame.Get<CapturePoint>(point)->capturingPlayer = PlayerRef(1);
  const auto tower = frame.Create();
  frame.Set(tower, Building{});
  frame.Set(tower, PlayerComponent{PlayerRef(0)});
  frame.Set(tower, Damageable{.health = 10, .maxHealthBase = 10});
  const auto site = frame.Create();
  // Ties the tower to the point through the point's id for the first player, its owner here; there
  // is no direct reference between the two.
  frame.Set(site,
            ConstructionPoint{
                .construction = tower, .constructionsFilter = ConstructionType::Infrastructure, .capturePointId = id});

  const Effect effects[] = {{.type = EffectType::ImmediatelyDestroyInfrastructure},
                            {.value = 2, .type = EffectType::ResetToNeutralCapturePoint}};
  const auto& buffs = *frame.GetOrAdd<BuffList>(point);
  // The first buff takes only the first effect, the second takes both.
  AddBuff(frame, buffs, {effects, 1}, 10, 0);
  AddBuff(frame, buffs, effects, 10, 0);
  // The timer stands at 1 and the effect's value is 2, so with 2 * 0.05 a tick it runs out on the
  // tenth tick, not on the ninth.
  battle.Run<BuffResetToNeutralCapturePointSystem>(9);
  EXPECT_EQ(frame.Get<CapturePoint>(point)->state, CaptureState::Captured);
  battle.Run<BuffResetToNeutralCapturePointSystem>();
  EXPECT_EQ(frame.Get<CapturePoint>(point)->state, CaptureState::Neutral);
  EXPECT_FALSE(frame.Get<PlayerComponent>(point)->value);
  EXPECT_FALSE(frame.Get<CapturePoint>(point)->capturingPlayer) << "his idle squads would leave the point alone";
  // The buff with the reset is gone as a whole; the one with only the destruction is left for the
  // next system.
  EXPECT_EQ(frame.Resolve(buffs.timedBuffs).Count(), 1);

  battle.Run<BuffImmediatelyDestroyInfrastructureSystem>();
  EXPECT_EQ(frame.Resolve(buffs.timedBuffs).Count(), 0);
  // The tower falls in a full tick, not in the system's own run, and may by then be dead or
  // already removed.
  battle.Advance();
  EXPECT_TRUE(!frame.IsValid(tower) || !IsAlive(*frame.Get<Damageable>(tower)));
}

// Each condition has a skill, whose mark is the condition's number.
TEST(TriggerTest, SkillsOfCardsFollowTheirConditions) {
  auto player = PlayerWithSkills(1);
  // The numbers 1 to 9 serve as trigger types and as marks, so the marks found tell which
  // conditions have fired. The empty effect and the repair without a value must not turn up in the
  // buffs.
  for (int i = 1; i <= 9; ++i)
    player.cards[0].skills.push_back(
        {.Duration = 3,
         .TriggerType = static_cast<CardSkillTriggerType>(i),
         .Effects = {{}, {.value = i, .type = EffectType::BlackMark}, {.type = EffectType::RelativeRepairPerSec}}});
  BattleWithSkills battle(player);
  auto& frame = battle.frame;
  battle.Advance({test::PlayerDataOf(0, player)});  // again: nothing doubles

  const auto squad = battle.PlaceSquad(0, {});
  const auto enemy = battle.PlaceSquad(1, {});
  const auto unit = battle.UnitOf(squad, 1);
  // Runs the update and then the systems that watch lasting conditions, and returns the marks of
  // timed buffs first and of this tick's after them. The expected orders depend on that.
  const auto marks = [&](EntityRef of) {
    battle.Run<BuffListUpdateSystem, AlwaysTriggerHandleSystemMainThread,
               WhileCapturingStrategicPointTriggerHandleSystemMainThread,
               WhileHpLessThenPercentTriggerHandleSystemMainThread, WhileRetreatingTriggerHandleSystemMainThread>();
    std::vector<int> found;
    const auto& buffs = *frame.Get<BuffList>(of);
    for (const auto list : {buffs.timedBuffs, buffs.conditionalBuffs})
      for (const auto& buff : frame.Resolve(list)) {
        EXPECT_TRUE(buff.IsSkill);
        EXPECT_FALSE(buff.Find(EffectType::RelativeRepairPerSec));
        found.push_back(buff.Find(EffectType::BlackMark)->value.ToInt());
      }
    return found;
  };
  // Mark 1 came once as a timed buff; 7 and 8 are given anew in each run, which is why they
  // survive the resets below.
  EXPECT_THAT(marks(unit), ElementsAre(1, 7, 8));
  EXPECT_THAT(marks(battle.UnitOf(enemy)), IsEmpty());

  // Takes away the timed marks, so that each step shows only what it has caused itself.
  const auto reset = [&] { frame.Resolve(frame.Get<BuffList>(unit)->timedBuffs).Clear(); };
  reset();
  // The enemy squad falls to another unit of the squad, and this unit is rewarded as well.
  frame.Signal(&ISignalOnSquadDead::OnSquadDead, enemy, battle.UnitOf(squad));
  EXPECT_THAT(marks(unit), ElementsAre(4, 7, 8));

  reset();
  const auto point = frame.Create();
  frame.Set(point, CapturePoint{.state = CaptureState::Captured});
  frame.Set(point, TeamComponent{1});
  // Three changes in a row: a common point gives 3, the same one as a strategy point gives 2, and
  // once it belongs to the other team it gives nothing more.
  frame.Signal(&ISignalOnCapturePointStatusChanged::OnCapturePointStatusChanged, point);
  frame.Set(point, StrategyPoint{});
  frame.Signal(&ISignalOnCapturePointStatusChanged::OnCapturePointStatusChanged, point);
  frame.Set(point, TeamComponent{2});
  frame.Signal(&ISignalOnCapturePointStatusChanged::OnCapturePointStatusChanged, point);
  EXPECT_THAT(marks(unit), ElementsAre(3, 2, 7, 8));

  reset();
  frame.Get<CapturePoint>(point)->state = CaptureState::Capturing;
  // The condition of capturing is read from the squad and its point, that of retreat from the
  // leader, yet the mark reaches each unit's own list, as seen on this one.
  frame.Set(squad, Conqueror{.capturePoint = point});
  frame.Get<Squad>(squad)->health = frame.Get<Squad>(squad)->maxHealth * FP::FromRaw(19650);
  frame.Get<Unit>(frame.Get<Squad>(squad)->leader)->state = UnitState::Retreat;
  battle.Run<BuffListUpdateSystem>();
  frame.Get<Unit>(frame.Get<Squad>(squad)->leader)->state = UnitState::Retreat;
  // The last three follow the order in which the systems run in marks.
  EXPECT_THAT(marks(unit), ElementsAre(7, 8, 5, 6, 9));

  // After the battle nothing clears the buffs, so no more may come.
  battle.Send(0, SurrenderCommand());
  // Buffs of the last tick may still be there, so the count is compared with itself and not with
  // 0.
  const auto buffs = frame.Resolve(frame.Get<BuffList>(unit)->conditionalBuffs);
  const auto count = buffs.Count();
  battle.Advance();
  EXPECT_EQ(buffs.Count(), count);

  // One link for each of the nine skills goes with the unit; those of its comrades stay. A number
  // above nine would mean that sending the player's data twice had doubled them.
  const auto links = battle.Count<TriggerLink>();
  frame.Destroy(unit);
  frame.Commit();
  EXPECT_EQ(battle.Count<TriggerLink>(), links - 9);
}

// Units take the modifiers of their owner's card, buildings those that the owner has for
// buildings.
TEST(ModifiersTest, ComeFromTheDeckOrTheBuildings) {
  auto player = PlayerWithSkills(1);
  player.modifiers[0].health = 3;
  // Covers and buildings without an owner take the mean of both players, (5 + 2) / 2 = 3.5.
  player.buildingsModifiers.modifier = 5;  // and 2 of the other one
  BattleWithSkills battle(player);
  auto& frame = battle.frame;
  const auto make = [&](const auto&... components) {
    const auto entity = frame.Create();
    (frame.Set(entity, components), ...);
    return entity;
  };
  const PlayerComponent owner{PlayerRef(0)};
  const MetaInfo rifles{{IdHash("rifles")}};
  const MetaInfo other{{1}};
  // The explicit MetaModifiersIdHash goes before the unit's own id. Another player's rifles, a
  // unit without owner, an unknown player and an empty reference all fall back to 1.
  const std::pair<EntityRef, FP> cases[] = {
      {make(owner, rifles), 3},
      {make(owner, other), 1},
      {make(owner, other, MetaModifiersIdHash{rifles.idHashcode}), 3},
      {make(PlayerComponent{PlayerRef(1)}, rifles), 1},
      {make(rifles), 1},
      {make(owner, Building{}), 5},
      {make(owner, Building{}, Cover{}), 3.5_fp},
      {make(Building{}), 3.5_fp},
      {make(PlayerComponent{PlayerRef(3)}, Building{}), 1},
      {EntityRef(), 1},
  };
  for (const auto& [entity, health] : cases)
    EXPECT_EQ(GetModifiers(frame, entity).health, health) << &health - &cases[0].second;

  ParamModifier modifier{.Multiplier = 0.25_fp};
  // Multipliers add up and don't multiply: 0.25 + 0.25 = 0.5. So 10 becomes 10 * 1.5 + 2 = 17, and
  // the divisor is 1 + 0.5, without the additive part.
  modifier.Sum({.Multiplier = 0.25_fp, .Additive = 2});
  EXPECT_EQ(modifier.GetModifiedBase(10), 17);
  EXPECT_EQ(modifier.GetModifiedDivisor(), 1.5_fp);
}

TEST(SkillTest, ZonesBeginWhereTheyAreAimed) {
  const SkillZone rectangle{.Field = SkillZone::RECTANGLE, .Rectangle = {.width = 10, .length = 20}};
  const SkillZone circle{.Field = SkillZone::CIRCLE, .Circle = {5}};
  const SkillZone everywhere{.Field = SkillZone::CIRCLE, .Circle = {-1}};
  // The length of 2 is deliberate input for the rectangle, whose distances must not change with
  // it.
  const SkillInput input{.position = {10, 0, 10}, .direction = {2, 0}};
  // The rectangle ignores the height of 50, but refuses points 21 ahead, 1 behind and 6 aside. The
  // circle measures in space, and a zone without a shape contains nothing, not even its own
  // centre.
  const std::tuple<SkillZone, FPVector3, bool> cases[] = {
      {rectangle, {30, 50, 15}, true}, {rectangle, {31, 0, 10}, false},   {rectangle, {9, 0, 10}, false},
      {rectangle, {15, 0, 4}, false},  {circle, {10, 0, 15}, true},       {circle, {10, 1, 15}, false},
      {everywhere, {99, 0, 99}, true}, {SkillZone(), {10, 0, 10}, false},
  };
  for (const auto& [zone, point, isInside] : cases) EXPECT_EQ(zone.IsInside(input, point), isInside) << ToString(point);
}

TEST(SkillTest, CostsPointsAndTime) {
  BattleWithSkills battle;
  auto& frame = battle.frame;
  const PlayerRef player(0);
  const auto id = IdHash("supplies");
  const auto state = [&] { return GetSkillState(frame, player, id); };
  ActivateSkillCommand command;
  command.skillHashCode = id;

  // The asset has one value, which belongs to the first tier.
  battle.StateOf(0).tier = 1;
  // Just below the cost of 10, so the command changes nothing.
  battle.StateOf(0).battlePoints = 9.99_fp;
  battle.Send(0, command);
  EXPECT_EQ(state(), SkillStateType::NotActivate);
  EXPECT_FALSE(IsSkillActive(frame, player, id) || IsSkillOnCooldown(frame, player, id));

  battle.StateOf(0).battlePoints = 25;
  EXPECT_EQ(state(), SkillStateType::ReadyToUse);
  const auto supply = battle.StateOf(0).supply;
  battle.Send(0, command);
  // The second command meets an active skill: it is neither paid for nor carried out, which leaves
  // 25 - 10 = 15 points and a single 50 of supply.
  battle.Send(0, command);
  EXPECT_EQ(state(), SkillStateType::Active);
  EXPECT_EQ(battle.StateOf(0).battlePoints, 15);
  // Cutting off the fraction leaves out the small income of the ticks in between.
  EXPECT_EQ((battle.StateOf(0).supply - supply).ToInt(), 50);
  EXPECT_TRUE(IsSkillActive(frame, player, SkillType::FixedInstantTierBasedSupplies));

  // Active for 1 second, then cooling until 2 seconds after the activation, not after the end. The
  // second wait passes that, and 15 points are enough for another use.
  battle.AdvanceTo(frame.GameTime() + 1.1_fp);
  EXPECT_EQ(state(), SkillStateType::OnCooldown);
  battle.AdvanceTo(frame.GameTime() + 1);
  EXPECT_EQ(state(), SkillStateType::ReadyToUse);

  command.skillHashCode = IdHash("barrage");  // which he hasn't got
  battle.Send(0, command);
  EXPECT_EQ(battle.StateOf(0).battlePoints, 15);
}

TEST(SkillTest, NeverUsedIsNeitherActiveNorCooling) {
  auto player = PlayerWithSkills(1);
  player.general.skillIds = {IdHash("cry")};
  // Turns the duration of 2 into -2, because a BuffsApply skill grows with its modifier. Added to
  // the mark of a skill that was never used, it must not wrap around and look like time left.
  player.skillModifiers = {{IdHash("cry"), -1}};  // as a peer might send it
  BattleWithSkills battle(player);
  battle.AdvanceTo(3);
  EXPECT_FALSE(IsSkillActive(battle.frame, PlayerRef(0), IdHash("cry")));
  EXPECT_FALSE(IsSkillOnCooldown(battle.frame, PlayerRef(0), IdHash("cry")));
  EXPECT_EQ(GetSkillState(battle.frame, PlayerRef(0), IdHash("cry")), SkillStateType::ReadyToUse);
}

TEST(SkillTest, StrikesOnceInEachPeriod) {
  BattleWithSkills battle;
  auto& frame = battle.frame;
  // Places are rounded to whole units, so small errors of fixed-point numbers don't matter.
  const auto targets = [&] {
    std::vector<std::pair<int, int>> found;
    for (const auto [entity, projectile, transform] : frame.Filter<Projectile, Transform3D>())
      found.emplace_back(Round(transform.position.x).ToInt(), Round(transform.position.z).ToInt());
    return found;
  };
  battle.AdvanceTo(2.5_fp);
  ActivateSkillCommand command;
  command.skillHashCode = IdHash("carpet");
  // Aims along z with a direction that isn't of length 1; the spacing of the strikes must not
  // depend on it.
  command.skillInput = {.position = {3, 0, -50}, .direction = {0, 4}};
  battle.Send(0, command);
  // The first strike comes in the tick of the command, without waiting for the next period.
  EXPECT_EQ(targets().size(), 1u);
  battle.AdvanceTo(13);
  using Place = std::pair<int, int>;
  // In 10 seconds with a period of 2 there are five strikes, spread over a length of 100. Each
  // falls in the middle of its fifth: from -50 the first is at -40, and the next ones follow 20
  // apart.
  EXPECT_THAT(targets(), ElementsAre(Place(3, -40), Place(3, -20), Place(3, 0), Place(3, 20), Place(3, 40)));

  // At an enemy near to a point of the player, when there is one.
  for (const auto [entity, projectile] : frame.Filter<Projectile>()) frame.Destroy(entity);
  // Gives the first point found to the player and sets an enemy 2 beside it; the strikes choose
  // their target, so the command needs no new aim.
  for (const auto [entity, point, owner, transform] : frame.Filter<CapturePoint, PlayerComponent, Transform3D>()) {
    owner.value = PlayerRef(0);
    battle.PlaceSquad(1, transform.position + FPVector3{2, 0, 0});
    break;
  }
  command.skillHashCode = IdHash("missiles");
  const auto start = frame.GameTime();
  battle.Send(0, command);
  // The asset's value is 3, and the first missile is there one tick after 3 seconds, not before.
  battle.AdvanceTo(start + 3);
  EXPECT_EQ(targets().size(), 0u);
  battle.Advance();
  EXPECT_EQ(targets().size(), 1u);
}

// Whatever another device sends.
TEST(SkillTest, IsAimedWhereAScreenAllowsIt) {
  const auto player = [] {
    auto made = PlayerWithSkills(1);
    made.general.skillIds = {IdHash("rain"), IdHash("carpet"), IdHash("shelling")};
    return made;
  }();
  // The base lies at z = 50 with a radius of 30. A place far outside is pulled back to the map's
  // edge at 64. The base refuses places by their distance on the ground, so a height of 50 doesn't
  // help, and 29.6 away still counts as its edge. A carpet is refused when its length of 100 runs
  // into the base; at x = -33 its near side stays at -30.5 and passes.
  const struct {
    const char* name;
    const char* skill;
    SkillInput input;
    std::optional<FPVector3> place;  // nothing where it is refused
  } cases[] = {
      {"beyond the map", "rain", {.position = {65'536, 0, 5}}, FPVector3{64, 0, 5}},
      {"in the enemy's base", "rain", {.position = {0, 0, 31}}, {}},
      {"high above it", "rain", {.position = {0, 50, 50}}, {}},
      {"at its edge", "rain", {.position = {0, 0, 20.4_fp}}, FPVector3{0, 0, 20.4_fp}},
      {"into the base", "carpet", {.position = {0, 0, -40}, .direction = {0, 1}}, {}},
      {"past the base", "carpet", {.position = {-33, 0, -40}, .direction = {0, 1}}, FPVector3{-33, 0, -40}},
      {"without a direction", "carpet", {.position = {0, 0, 0}}, {}},
      {"at no flag", "shelling", {.position = {0, 0, 0}}, {}},
  };
  for (const auto& [name, skill, input, place] : cases) {
    SCOPED_TRACE(name);
    BattleWithSkills battle(player);
    auto& frame = battle.frame;
    const auto base = frame.Create();
    frame.Set(base, Transform3D{.position = {0, 0, 50}});
    frame.Set(base, ForbiddenZone{.radius = 30});
    // The caster is of team 1, so this zone is the enemy's.
    frame.Set(base, TeamComponent{.index = 2});
    ActivateSkillCommand command;
    command.skillHashCode = IdHash(skill);
    command.skillInput = input;
    battle.Send(0, command);
    const auto* const state = TryGetSkillInfo(frame, PlayerRef(0), command.skillHashCode).state;
    // The state exists also where the aim is refused; only the activation is missing.
    ASSERT_TRUE(state);
    EXPECT_EQ(IsSkillActive(frame, PlayerRef(0), command.skillHashCode).has_value(), place.has_value());
    // What is stored is the corrected place, not the one sent.
    if (place) EXPECT_EQ(state->skillInput.position, *place);
  }

  // The flag decides where its shells fall.
  BattleWithSkills battle(player);
  auto& frame = battle.frame;
  EntityRef flag;
  for (const auto [entity, point] : frame.Filter<CapturePoint>()) flag = entity;
  ActivateSkillCommand command;
  command.skillHashCode = IdHash("shelling");
  // The position is one the flag isn't expected to be at, so a match with the flag's place shows
  // that the sent one was replaced.
  command.skillInput = {.position = {7, 0, 7}, .targetRef = flag};
  battle.Send(0, command);
  EXPECT_EQ(TryGetSkillInfo(frame, PlayerRef(0), command.skillHashCode).state->skillInput.position,
            frame.Get<Transform3D>(flag)->position);
}

// Looks at many single strikes and checks where each would land, how fast it falls from which
// height, and how far the landings spread together.
TEST(SkillTest, StrikesScatterOverTheirZone) {
  const struct {
    const char* skill;
    FPVector2 reach;  // of the impacts, from the aimed place
    FP height;
    // Rain names no height and gets the default of 30; the others set 8. Slant falls at 45
    // degrees, 0.7854 in radians, so it runs as far over the ground as it falls, while the other
    // two come straight down.
    FP run;  // over the ground, from where a projectile begins to its impact
  } cases[] = {{"rain", {10, 8.5_fp}, 30, 0}, {"hail", {2, 20}, 8, 0}, {"slant", {10, 8.5_fp}, 8, 8}};
  for (const auto& [skill, reach, height, run] : cases) {
    SCOPED_TRACE(skill);
    auto player = PlayerWithSkills(1);
    player.general.skillIds = {IdHash(skill)};
    // Raises the damage from 10 to the 15 expected below.
    player.skillModifiers = {{IdHash(skill), 1.5_fp}};
    BattleWithSkills battle(player);
    auto& frame = battle.frame;
    const FPVector3 aim{20, 0, 5};
    const auto entities = frame.Entities().size();
    // Called directly and not by a command, so the tick loop below starts with a skill that has
    // not yet struck.
    ASSERT_TRUE(TryActivateSkill(frame, PlayerRef(0), {}, IdHash(skill), {.position = aim, .direction = {1, 0}}));

    FPVector2 least, most;
    // The period of 0.05 is one tick, so each tick brings one projectile. Destroying the last one
    // first keeps it the only one, and the duration of 100 seconds far outlasts the 300 ticks.
    for (int i = 0; i < 300; ++i) {
      for (const auto [entity, projectile] : frame.Filter<Projectile>()) frame.Destroy(entity);
      battle.Advance();
      const auto entity = frame.Singleton<Projectile>();
      ASSERT_TRUE(entity);
      const auto& projectile = *frame.Get<Projectile>(entity);
      const auto start = frame.Get<Transform3D>(entity)->position;
      // The fall takes the height divided by the downward speed; the velocity over that time leads
      // to the ground.
      const auto way = projectile.startVelocity * (start.y / -projectile.startVelocity.y);
      ASSERT_EQ(std::pair(start.y, projectile.damage), std::pair(height, FP(15)));
      ASSERT_LT(Abs(way.XZ().Length() - run), 0.1_fp);
      const auto impact = (start + way - aim).XZ();
      // The outermost landings so far, relative to the aim. Both corners start at 0.
      least = {Min(least.x, impact.x), Min(least.y, impact.y)};
      most = {Max(most.x, impact.x), Max(most.y, impact.y)};
    }
    // The spread must come near the zone's edges on all four sides, at least 80 percent, and may
    // pass them only by a rounding error.
    for (const auto share : {most.x / reach.x, most.y / reach.y, -least.x / reach.x, -least.y / reach.y})
      EXPECT_TRUE(0.8_fp < share && share < 1.02_fp) << ToString(share);
    // The one more is the last projectile, which nobody has destroyed yet.
    EXPECT_EQ(frame.Entities().size(), entities + 1) << "strikes leave nothing behind";
  }
}

// The modifier of 1.5 goes into the time or into the value of a buff, depending on the skill. The
// skill lasts 8 seconds and the effect has the value 2.
TEST(SkillTest, LevelsLengthenOrStrengthenItsBuffs) {
  const struct {
    const char* skill;
    const char* buff;
    FP timeLeft, value, delay = 0;
    bool isGeneralSkill = true;
  } cases[] = {
      {R"("skillType": "ImmortalityZoned")", R"("type": "Units")", 8, 2},
      {R"("skillType": "ImmortalityZoned")", R"("type": "Units", "duration": 4)", 4, 2},
      {R"("skillType": "ImmortalityZoned", "durationModifableByLevel": true)", R"("type": "Units")", 12, 2},
      {R"("skillType": "ImmortalityGlobal")", R"("type": "Units", "duration": 4)", 6, 2},
      {R"("skillType": "BuffsApply")", R"("type": "OnlyCaster", "delay": 2)", 12, 2, 2, false},
      {R"("skillType": "IncreaseVisibility")", R"("type": "Units", "delay": 2)", 8, 3, 2},
  };
  auto player = PlayerWithSkills(1);
  player.skillModifiers = {{IdHash("trained"), 1.5_fp}};
  for (const auto& [skill, buff, timeLeft, value, delay, isGeneralSkill] : cases) {
    SCOPED_TRACE(std::string(skill) + buff);
    BattleWithSkills battle(player);
    auto& frame = battle.frame;
    const auto squad = battle.PlaceSquad(0, {});
    // The data is built here and isn't in the container; the modifier is still found, since it
    // goes by the id alone. The empty effect in front must be skipped, or the value read below
    // would be 0.
    const auto data =
        FromJson<SkillData>(std::string("{") + skill + R"(, "id": {"id": "trained"}, "duration": 8, "buffs": [{)" +
                            buff + R"(, "target": "Player", "effects": [{}, {"type": "Spread", "value": 2}]}]})");
    // Without a tick afterwards the buffs still have their full time.
    ActivateSkillInstantly(frame, data, {.player = PlayerRef(0), .caster = squad, .activateTime = 5}, 1);
    const auto buffs = frame.Resolve(frame.Get<BuffList>(battle.UnitOf(squad))->timedBuffs);
    ASSERT_EQ(buffs.Count(), 1);
    EXPECT_EQ(
        std::tuple(buffs[0].timeLeft, buffs[0].effects[0].value, buffs[0].timeStart, bool(buffs[0].IsGeneralSkill)),
        std::tuple(timeLeft, value, 5 + delay, isGeneralSkill));
  }
}

TEST(SkillTest, AMarchMakesEveryHitStronger) {
  auto player = PlayerWithSkills(1);
  player.general.skillIds = {IdHash("march")};
  BattleWithSkills battle(player);
  auto& frame = battle.frame;
  const auto shooter = battle.UnitOf(battle.PlaceSquad(0, {}));
  const auto victim = battle.UnitOf(battle.PlaceSquad(1, {90, 0, 90}));
  // The hit is an entity that the next tick resolves, so the damage is the difference in health
  // across that tick.
  const auto hit = [&] {
    const auto before = frame.Get<Damageable>(victim)->health;
    CreateHitEntity(frame, {.shooterRef = shooter, .victimRef = victim, .initialDamage = 12});
    battle.Advance();
    return before - frame.Get<Damageable>(victim)->health;
  };
  // Measured before the march begins, as the base for the comparison; it must be above 0, or the
  // ratio would prove nothing.
  const auto usual = hit();
  ActivateSkillCommand command;
  command.skillHashCode = IdHash("march");
  battle.Send(0, command);
  EXPECT_GT(usual, 0);
  // The skill's multiplier of 0.5 is added to 1.
  EXPECT_EQ(hit(), usual * 1.5_fp);
}

TEST(SkillTest, SquadsCallOthers) {
  BattleWithSkills battle;
  auto& frame = battle.frame;
  const auto squad = battle.PlaceSquad(0, {5, 0, 5});
  // Holds the asset directly, with no cooldown to wait for.
  frame.Set(squad, SquadSkillApplier{.skillDataRef = Named<SkillData>("Call")});
  const auto count = battle.Count<Squad>();
  ActivateSquadSkillCommand command;
  command.entityRef = squad;
  // The squad belongs to player 0, so the other player can't use its skill.
  battle.Send(1, command);
  EXPECT_EQ(battle.Count<DelayedSpawnSkill>(), 0);
  battle.Send(0, command);
  // The second command falls into the cooldown and must not start the cast again, or the squad
  // would come later than counted below.
  battle.Send(0, command);
  // With the two commands this makes 39 ticks, or 1.95 seconds of the 2 that the cast takes. The
  // next tick completes it.
  for (int i = 0; i < 37; ++i) battle.Advance();
  EXPECT_EQ(battle.Count<Squad>(), count);
  battle.Advance();
  EXPECT_EQ(battle.Count<Squad>(), count + 1);
  EXPECT_EQ(battle.Count<DelayedSpawnSkill>(), 0);

  // The cooldown of 5 seconds isn't over yet, so it is cleared by hand.
  frame.Get<SquadSkillApplier>(squad)->cooldown = 0;
  battle.Send(0, command);
  frame.Signal(&ISignalOnSquadRetreat::OnSquadRetreat, squad);
  // Longer than the cast, so a spawn that survived the retreat would show.
  battle.AdvanceTo(frame.GameTime() + 3);
  EXPECT_EQ(battle.Count<Squad>(), count + 1);
}

// Each row runs one skill in a fresh battle and measures one number before and after it, without a
// tick between, so income or movement can't blur the change.
TEST(SkillTest, DoesAtOnceWhatItsTypeSays) {
  using Measure = FP (*)(BattleWithSkills& battle);
  const Measure supply = [](BattleWithSkills& battle) { return battle.StateOf(0).supply; };
  const Measure squads = [](BattleWithSkills& battle) { return FP(battle.Count<Squad>()); };
  const Measure zones = [](BattleWithSkills& battle) { return FP(battle.Count<VoidZone>()); };
  // Reads the marks from the buffs themselves, because GetEffectValue gives 0 for this type
  // whatever is in the list. Each marked entity adds 1, so the sum counts those who got the buff.
  const Measure marks = [](BattleWithSkills& battle) {
    FP sum;
    for (const auto [entity, buffs] : battle.frame.Filter<BuffList>())
      for (const auto& buff : battle.frame.Resolve(buffs.timedBuffs))
        if (const auto* const mark = buff.Find(EffectType::BlackMark)) sum += mark->value;
    return sum;
  };
  // The value is a factor that rests at 1, so a view of 3 shows as a change of 2.
  const Measure views = [](BattleWithSkills& battle) {
    FP sum;
    for (const auto [entity, point, buffs] : battle.frame.Filter<CapturePoint, BuffList>())
      sum += buffs.GetEffectValue(battle.frame, EffectType::ViewRange);
    return sum;
  };
  struct Case {
    const char* name;
    const char* skill;  // BUFF stands for a mark
    Measure measure;
    // A squad has three units, so marks come in threes: one squad in the circle gives 3, the enemy
    // beside it makes 6, and the own squad 20 away stays out. Two seconds' worth of value times 10
    // seconds times an income of 2 gives 40. An id that nobody has adds no squad and doesn't stop
    // the two others.
    FP change;
  };
  // One squad of the first player stands where the skill is aimed and one 20 behind it; an enemy is near.
  const Case cases[] = {
      {"squads", R"({"skillType": "SpawnSquads", "units": [{"metaConnector": {"id": "rifles"}, "amount": 2},
          {"metaConnector": {"id": "nobody"}, "amount": 1}]})",
       squads, 2},
      {"income ahead", R"({"skillType": "InstantResources", "value": 2, "duration": 10})", supply, 40},
      {"supply", R"({"skillType": "FixedInstantTierBasedSupplies", "values": [30]})", supply, 30},
      {"supply of another tier", R"({"skillType": "FixedInstantTierBasedSupplies"})", supply, 0},
      {"fire", R"({"skillType": "SpawnVoidZone", "duration": 5, "voidZoneDataRef": "Fire"})", zones, 1},
      {"a better view", R"({"skillType": "IncreaseVisibility", "value": 3, "duration": 5})", views, 2},
      {"own in a circle", R"({"skillType": "ImmortalityZoned", "Zone": {"Field": "CIRCLE", "Circle": {"radius": 9}},
          "buffs": [{"type": "Units", "target": "Player", BUFF}]})",
       marks, 3},
      {"all in a circle", R"({"skillType": "ImmortalityZoned", "Zone": {"Field": "CIRCLE", "Circle": {"radius": 9}},
          "buffs": [{"type": "Units", "target": "All", BUFF}]})",
       marks, 6},
      {"enemies anywhere", R"({"skillType": "BuffsApply", "buffs": [{"type": "Units", "target": "Enemy", BUFF}]})",
       marks, 3},
      {"the caster", R"({"skillType": "CarrierAbility", "buffs": [{"type": "OnlyCaster", BUFF}]})", marks, 3},
      {"recruiters of a team", R"({"skillType": "BuffsApply", "buffs": [{"type": "Recruiter", "target": "Team", BUFF},
          {"type": "ResourceGenerators", "target": "Team", BUFF}]})",
       marks, 2},
      {"the aimed point", R"({"skillType": "BuffsApply", "buffs": [{"type": "CapturePointTarget", BUFF}]})", marks, 1},
  };
  for (const auto& [name, skill, measure, change] : cases) {
    SCOPED_TRACE(name);
    BattleWithSkills battle;
    auto& frame = battle.frame;
    for (const auto [entity, squad] : frame.Filter<Squad>()) {
      // The squads from the start of the battle would count in the marks and in the number of
      // squads, so they go with their units.
      for (const auto unit : frame.Resolve(squad.units)) frame.Destroy(unit);
      frame.Destroy(entity);
    }
    // Carries out the removals before the new squads are placed.
    frame.Commit();
    const auto caster = battle.PlaceSquad(0, {10, 0, 10});
    battle.PlaceSquad(0, {10, 0, -10});
    battle.PlaceSquad(1, {12, 0, 10});
    battle.StateOf(0).tier = 1;
    const auto point = frame.Singleton<CapturePoint>();
    frame.Get<PlayerComponent>(point)->value = PlayerRef(0);
    // The skill for a better view finds only points with a view range and an owner, and the
    // measure only those with a list of buffs.
    frame.Set(point, ViewRange{});
    frame.Set(point, BuffList{});

    // Puts the same buff of 5 seconds and value 1 wherever a row says BUFF.
    const auto data = FromJson<SkillData>(
        test::Replaced(skill, "BUFF", R"("duration": 5, "effects": [{"type": "BlackMark", "value": 1}])"));
    const auto before = measure(battle);
    ActivateSkillInstantly(frame, data,
                           {.player = PlayerRef(0),
                            .caster = caster,
                            .input = {.position = {10, 0, 10}, .targetRef = point},
                            .activateTime = frame.GameTime()},
                           1);
    EXPECT_EQ(measure(battle) - before, change);
  }
}

}  // namespace
}  // namespace game::simulation
