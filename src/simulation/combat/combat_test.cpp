#include <gmock/gmock.h>

#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/building.h"
#include "simulation/combat/damage_systems.h"
#include "simulation/combat/death.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/hits.h"
#include "simulation/combat/signals.h"
#include "simulation/combat/targets.h"
#include "simulation/combat/test_firing_range.h"
#include "simulation/combat/weapon_data.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/players.h"
#include "simulation/flow/statistics.h"

namespace game::simulation {
namespace {

using test::FiringRange;
using test::Named;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

void AddBuff(Frame& frame, EntityRef entity, EffectType type, FP value) {
  const Effect effect{.value = value, .type = type};
  AddBuff(frame, *frame.GetOrAdd<BuffList>(entity), {&effect, 1}, 100, 0);
}

TEST(DamageTest, TakesWhatArmourAndOthersLeaveOver) {
  struct Case {
    const char* name;
    FP initialDamage, penetration;
    HitSide side;
    FP health;  // afterwards, of 100
    void (*prepare)(Frame& frame, EntityRef victim, CustomHit& hit) = nullptr;
  };
  const Case cases[] = {
      {"armour stops all", 80, 50, HitSide::Front, 100},
      {"armour stops a half", 80, 100, HitSide::Front, 60},
      {"penetration", 80, 150, HitSide::Front, 20},
      {"the sides are as the back", 80, 10, HitSide::Side, 60},
      {"from above", 80, 30, HitSide::Top, 20},
      {"one shot", 1, 0, HitSide::Front, -1, [](Frame&, EntityRef, CustomHit& hit) { hit.isOneShotHit = true; }},
      {"one shot at an immortal", 1, 0, HitSide::Front, 25,
       [](Frame& frame, EntityRef victim, CustomHit& hit) {
         hit.isOneShotHit = true;
         AddBuff(frame, victim, EffectType::Immortality, 0.25_fp);
       }},
      {"buffs of both", 20, 30, HitSide::Top, 70,
       [](Frame& frame, EntityRef victim, CustomHit& hit) {
         AddBuff(frame, hit.shooterRef, EffectType::DamageIncrease, 2);
         AddBuff(frame, victim, EffectType::IncomingDamage, 0.5_fp);
       }},
      {"invulnerable from a half on", 80, 30, HitSide::Top, 50,
       [](Frame& frame, EntityRef victim, CustomHit&) {
         frame.Get<Damageable>(victim)->hpThresholdWhenBecomeInvulnerable = 0.5_fp;
       }},
      {"invulnerable below it", 10, 30, HitSide::Top, 40,
       [](Frame& frame, EntityRef victim, CustomHit&) {
         frame.Get<Damageable>(victim)->hpThresholdWhenBecomeInvulnerable = 0.5_fp;
         frame.Get<Damageable>(victim)->health = 40;
       }},
      {"only for others", 80, 30, HitSide::Top, 100,
       [](Frame& frame, EntityRef victim, CustomHit&) {
         frame.Get<Damageable>(victim)->canBeDamagedBy = QString30("heroes");
       }},
      {"friends", 80, 30, HitSide::Top, 100,
       [](Frame& frame, EntityRef victim, CustomHit&) { frame.Get<TeamComponent>(victim)->index = 1; }},
      {"a shooter of no team", 80, 30, HitSide::Top, 100,
       [](Frame& frame, EntityRef, CustomHit& hit) { frame.Remove<TeamComponent>(hit.shooterRef); }},
      {"nobody's hit", 80, 30, HitSide::Top, 20, [](Frame&, EntityRef, CustomHit& hit) { hit.shooterRef = {}; }},
  };
  FiringRange range;
  for (const auto& [name, initialDamage, penetration, side, health, prepare] : cases) {
    SCOPED_TRACE(name);
    const auto victim = range.Place(1, "Fight/Steel", {});
    CustomHit hit{.shooterRef = range.Place(0, "Fight/Steel", {}),
                  .victimRef = victim,
                  .initialDamage = initialDamage,
                  .penetration = penetration,
                  .hitSide = side};
    if (prepare) prepare(range.frame, victim, hit);
    CreateHitEntity(range.frame, hit);
    range.Advance();
    EXPECT_EQ(range.HealthOf(victim), health);
  }
  EXPECT_THAT(range.errors, IsEmpty());
}

TEST(DamageTest, SquadsShareItAndCoversKeepItOff) {
  FiringRange range;
  auto& frame = range.frame;
  const auto squad = range.PlaceSquad(1, {50, 0, 50});
  frame.Get<Damageable>(range.Units(squad)[2])->maxHealthBase = 200;
  frame.Get<Squad>(squad)->maxHealth = 400;
  const auto healthOfUnits = [&] {
    std::vector<FP> all;
    for (const auto unit : range.Units(squad)) all.push_back(range.HealthOf(unit));
    return all;
  };
  CreateHitEntity(frame, {.victimRef = range.Units(squad)[0], .initialDamage = 80});
  range.Advance();
  EXPECT_THAT(healthOfUnits(), ElementsAre(80, 80, 60));

  const auto house = range.Place(1, "Fight/Flesh", {50, 0, 50});
  Cover cover{.coverData = Named<CoverData>("Fight/House")};
  frame.Allocate(cover.squad).Add(squad);
  frame.Set(house, cover);
  *frame.Get<Coverable>(squad) = {.cover = house, .isInCover = true};
  CreateHitEntity(frame, {.victimRef = range.Units(squad)[0], .initialDamage = 80});
  CreateHitEntity(frame, {.victimRef = house, .initialDamage = 320});
  range.Advance();
  EXPECT_EQ(range.HealthOf(house), 20);
  EXPECT_THAT(healthOfUnits(), ElementsAre(60, 60, 20));
}

TEST(TargetTest, SuitsPrioritiesAndRanges) {
  struct Candidate {
    const char* building;  // a tower or something else
    std::int32_t distance;
  };
  struct Case {
    const char* name;
    std::vector<Candidate> candidates;
    std::vector<std::int32_t> priorities;  // of towers and of other buildings
    std::size_t expected;
  };
  constexpr auto kTower = "Fight/Tower";
  constexpr auto kBase = "Buildings/Base";
  const Case cases[] = {
      {"the nearest, also out of range", {{kTower, 30}, {kBase, 25}}, {}, 1},
      {"the first of equals", {{kBase, 10}, {kBase, 10}}, {}, 0},
      {"the top priority again", {{kTower, 10}, {kTower, 15}, {kTower, 5}}, {9}, 1},
      {"a priority in range", {{kBase, 5}, {kTower, 15}}, {9, 1}, 1},
      {"a priority out of range", {{kBase, 5}, {kTower, 25}}, {9, 1}, 0},
      {"no priority, but alone", {{kBase, 5}}, {9}, 0},
      {"no priority", {{kBase, 5}, {kTower, 15}}, {9}, 1},
      {"beyond all ranges", {{kBase, 50}, {kTower, 39}}, {}, 1},
  };
  for (const auto& [name, candidates, priorities, expected] : cases) {
    SCOPED_TRACE(name);
    FiringRange range;
    auto& frame = range.frame;
    const auto self = range.Place(0, "Fight/Flesh", {-60, 0, 20});
    std::vector<EntityRef> targets;
    for (const auto& [building, distance] : candidates) {
      targets.push_back(range.Place(1, "Fight/Flesh", {distance - 60, 0, 20}));
      frame.Set(targets.back(), Building{.assetConf = Named<BuildingData>(building)});
      frame.Set(targets.back(), ViewRange{.detected = {1, 1}});
    }
    std::vector<TargetPriorityData::PriorityData> list;
    for (const auto priority : priorities)
      list.push_back({list.empty() ? TargetPriorityData::TargetType::Pillbox : TargetPriorityData::TargetType::Building,
                      priority});
    const AttackTargetSearchParams params{.Range = 20, .RangeMax = 40, .Transform = *frame.Get<Transform3D>(self)};
    EXPECT_EQ(SearchTarget(frame, self, params, list), targets[expected]);
  }
}

TEST(TurretTest, StopsAtItsLimits) {
  struct Case {
    std::int32_t idle, left, right, target, end;  // degrees to the right
    bool isOnTarget;
  };
  for (const auto& [idle, left, right, target, end, isOnTarget] : {Case{0, 180, 180, 90, 90, true},
                                                                   {0, 60, 60, 90, 60, false},
                                                                   {0, 30, 60, -90, -30, false},
                                                                   {0, 30, 60, 45, 45, true},
                                                                   {180, 90, 30, 120, 150, false}}) {
    SCOPED_TRACE(idle * 1000 + target);
    FiringRange range;
    TurretData data;
    data.TurretTurnRate = 180;
    data.LimitTraverse = true;
    data.LeftTraverse = left;
    data.RightTraverse = right;
    data.TargetingAngleErrorMax = 1;
    const auto rotation = FPQuaternion::Yaw(idle);
    Turret turret{.identityLocalRotation = rotation, .localTransform3D = {{}, rotation}};
    const auto aim = FPQuaternion::Yaw(target) * FPVector3::Forward() * 10;
    TurretData::Aim result{};
    for (int i = 0; i < 200; ++i) result = data.RotateToTarget(range.frame, turret, aim, 20, false);
    EXPECT_LT(AngleDegrees(turret.localTransform3D.rotation, FPQuaternion::Yaw(end)), 1);
    EXPECT_EQ(result.isOnTarget, isOnTarget);
  }
}

TEST(WeaponTest, SpreadNarrowsWithTheShotsAtATarget) {
  FiringRange range;
  const auto& data = *range.frame.Find(Named<WeaponData>("Fight/Spread"));
  const FP expected[] = {10, 8, 6, 4, 2, 2};
  for (std::int32_t shots = 0; shots < 6; ++shots) {
    SCOPED_TRACE(shots);
    FP widest;
    for (int i = 0; i < 500; ++i) {
      const auto shot = data.DeviatedFiringDirection(range.frame, {.sightedShots = shots}, {0, 0, 100});
      widest = Max(widest, Abs(shot.x) * 100 / shot.z);
      EXPECT_LT(Abs(shot.y), 0.1_fp);
    }
    EXPECT_LT(widest, expected[shots] + 0.1_fp);
    EXPECT_GT(widest, expected[shots] * 0.9_fp);
  }
}

// Something to shoot at.
EntityRef PlaceTarget(FiringRange& range, FPVector3 position) {
  const auto target = range.Place(1, "Fight/Flesh", position);
  range.frame.Set(target, Building{});
  range.frame.Set(target, ViewRange{});
  range.frame.Set(target, Collider3D{.shape = Shape3D::Box({1, 1, 1})});
  return target;
}

TurretSpawn MakeSpawn(std::string_view weapon) {
  return {.assetConf = Named<TurretData>("Fight/Turret"),
          .weaponAssetConf = Named<WeaponData>(weapon),
          .localPosition = {0, 1, 0},
          .turretLength = 1};
}

EntityRef PlaceGun(FiringRange& range, FPVector3 position, std::span<const TurretSpawn> spawns, bool automatic = true) {
  const auto gun = range.Place(0, "Fight/Flesh", position);
  range.frame.Set(gun, ViewRange{.assetRef = Named<ViewRangeData>("Fight/Eyes")});
  Damager damager{.enabled = true, .automatic = automatic};
  damager.ReplaceWeaponSpawns(range.frame, spawns);
  range.frame.Set(gun, damager);
  return gun;
}

TEST(WeaponTest, EachKindHurtsInItsWay) {
  struct Case {
    const char* weapon;
    std::int32_t distance;
    bool isBehindWall = false;  // once it has been seen
  };
  for (const auto& [weapon, distance, isBehindWall] :
       {Case{"Fight/Rifle", 30}, Case{"Fight/Flamethrower", 8}, Case{"Fight/Cannon", 30}, Case{"Fight/Artillery", 30},
        Case{"Fight/Artillery", 30, true}, Case{"Fight/Mortar", 30}, Case{"Fight/Rockets", 30}}) {
    SCOPED_TRACE(weapon);
    FiringRange range;
    auto& frame = range.frame;
    const auto target = PlaceTarget(range, {20, 0, distance - 15});
    const auto spawn = MakeSpawn(weapon);
    const auto gun = PlaceGun(range, {isBehindWall ? 0 : 20, 0, -15}, {&spawn, 1});
    if (isBehindWall) {
      ASSERT_TRUE(range.AdvanceUntil([&] { return bool(frame.Get<Damager>(gun)->target); }));
      frame.Get<Transform3D>(target)->position.x = 0;
    }
    EXPECT_TRUE(range.AdvanceUntil([&] { return range.HealthOf(target) < 100; }));
    EXPECT_THAT(range.errors, IsEmpty());
  }
}

TEST(WeaponTest, ShootsAtPlacesToo) {
  FiringRange range;
  const auto target = PlaceTarget(range, {20, 0, 15});
  const auto spawn = MakeSpawn("Fight/Cannon");
  const auto gun = PlaceGun(range, {20, 0, -10}, {&spawn, 1}, false);
  EXPECT_FALSE(range.AdvanceUntil([&] { return range.HealthOf(target) < 100; }, 5));
  auto& damager = *range.frame.Get<Damager>(gun);
  damager.SetTarget(FPVector3{20, 0, 15});
  damager.UpdateWeaponsTarget(range.frame, false);
  EXPECT_TRUE(range.AdvanceUntil([&] { return range.HealthOf(target) < 100; }, 5));
}

TEST(WeaponTest, SubWeaponsFindTheirOwnTargets) {
  FiringRange range;
  const EntityRef targets[] = {PlaceTarget(range, {20, 0, 10}), PlaceTarget(range, {20, 0, -20})};
  TurretSpawn spawns[] = {MakeSpawn("Fight/Rifle"), MakeSpawn("Fight/Rifle")};
  spawns[1].assetConf = Named<TurretData>("Fight/Turret/Rear");
  spawns[1].yAxisRotation = 180;
  PlaceGun(range, {20, 0, 0}, spawns);
  EXPECT_TRUE(range.AdvanceUntil(
      [&] {
        return range.HealthOf(targets[0]) < 100 && range.HealthOf(targets[0]) > 0 && range.HealthOf(targets[1]) < 100;
      },
      5));
}

TEST(WeaponTest, KeepsItsTimes) {
  FiringRange range;
  for (const auto& [weaponData, shots] :
       {std::pair{"Fight/Rifle", 16}, {"Fight/Mortar", 5}, {"Fight/Flamethrower", 16}}) {
    SCOPED_TRACE(weaponData);
    const auto& data = *range.frame.Find(Named<WeaponData>(weaponData));
    Weapon weapon;
    data.OnInit(weapon);
    int fired = 0;
    for (FP time; time < 10; time += range.frame.DeltaTime()) fired += data.Update(range.frame, weapon, true);
    EXPECT_EQ(fired, shots);
  }
}

TEST(DetectionTest, LastsAWhileAndMissesTheInvisible) {
  FiringRange range;
  auto& frame = range.frame;
  frame.Set(range.Place(0, "Fight/Flesh", {}), ViewRange{.assetRef = Named<ViewRangeData>("Fight/Eyes")});
  const auto target = range.Place(1, "Fight/Flesh", {55, 0, 0});
  frame.Set(target, ViewRange{});
  const auto isSeen = [&] { return frame.Get<ViewRange>(target)->IsDetectedBy(1); };
  EXPECT_TRUE(range.AdvanceUntil(isSeen, 1));
  frame.Get<Transform3D>(target)->position.z = 60;
  EXPECT_FALSE(range.AdvanceUntil([&] { return !isSeen(); }, 1.5_fp));
  EXPECT_TRUE(range.AdvanceUntil([&] { return !isSeen(); }, 1));
  frame.Get<Transform3D>(target)->position.z = 0;
  AddBuff(frame, target, EffectType::Invisibility, 0);
  EXPECT_FALSE(range.AdvanceUntil(isSeen, 1));
}

TEST(DeathTest, ExplosionsHurtEnemiesAround) {
  FiringRange range;
  auto& frame = range.frame;
  const auto own = range.Place(0, "Fight/Flesh", {5, 0, 0});
  const auto near = range.Place(1, "Fight/Flesh", {10, 0, 0});
  const auto far = range.Place(1, "Fight/Flesh", {11, 0, 0});
  CreateHitEntity(frame, {.victimRef = range.Place(0, "Fight/Bomb", {}), .initialDamage = 1});
  range.AdvanceUntil([] { return false; }, 1);
  EXPECT_EQ(range.HealthOf(near), 70);
  EXPECT_EQ(range.HealthOf(far), 100);
  EXPECT_EQ(range.HealthOf(own), 100);

  const auto mine = range.PlaceSquad(0, {40, 0, 40});
  for (const auto unit : range.Units(mine)) {
    frame.Get<Damager>(unit)->enabled = false;
    frame.Set(unit, SelfExplosive{.ExplosiveData = Named<ExplosiveData>("Fight/Mine"), .explodeOnDisband = true});
  }
  const auto enemy = range.PlaceSquad(1, {45, 0, 40});
  for (const auto unit : range.Units(enemy)) frame.Get<Damager>(unit)->enabled = false;
  EXPECT_FALSE(range.AdvanceUntil([&] { return !frame.IsValid(mine); }, 0.9_fp));
  EXPECT_TRUE(range.AdvanceUntil([&] { return !frame.IsValid(mine); }, 0.5_fp));
  range.Advance();
  EXPECT_LT(range.HealthOf(range.Units(enemy)[0]), 100);
}

TEST(VoidZoneTest, HurtsOnceAPeriodUntilItEnds) {
  FiringRange range;
  const auto victim = range.Place(1, "Fight/Flesh", {5, 0, 0});
  const auto friendly = range.Place(0, "Fight/Flesh", {});
  for (int i = 0; i < 2; ++i)  // the second one would lie on the first one
    range.frame.Signal(&ISignalSpawnVoidZone::SpawnVoidZone, PlayerRef(0), EntityRef(),
                       Named<VoidZoneData>("Fight/Fire"), FPVector3(), FP(2), FP());
  range.AdvanceUntil([] { return false; }, 5);
  EXPECT_EQ(range.HealthOf(victim), 70);
  EXPECT_EQ(range.HealthOf(friendly), 100);
}

TEST(FightTest, SquadsFightToTheLastUnit) {
  FiringRange range;
  auto& frame = range.frame;
  const EntityRef squads[] = {range.PlaceSquad(0, {20, 0, -15}), range.PlaceSquad(1, {20, 0, 15})};
  ASSERT_TRUE(range.AdvanceUntil([&] { return frame.IsValid(squads[0]) != frame.IsValid(squads[1]); }));
  const std::int32_t winner = frame.IsValid(squads[0]) ? 0 : 1;
  const auto& statistics = *TryGetStatistics(frame, PlayerRef(winner));
  EXPECT_EQ(statistics.unitsKilled, 3);
  EXPECT_EQ(statistics.killedSquadsAmount, 1);
  EXPECT_THAT(range.errors, IsEmpty());
}

}  // namespace
}  // namespace game::simulation
