/*
 * Tests weapons from the turret's turn to the shell's burst, partly by calling the data classes
 * directly and partly by running a whole FiringRange. The latter tests place a gun and a target,
 * let time pass, and then read health and recorded events. MakeSpawn and PlaceGun build the guns,
 * and Launch builds a shell that needs no gun. Event lists are references that fill up during the
 * run, so most are fetched before it.
 */
#include <gmock/gmock.h>

#include "simulation/combat/events.h"
#include "simulation/combat/void_zone.h"
#include "simulation/covers/cover.h"
#include "simulation/testing/test_firing_range.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/targets.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

using test::FiringRange;
using test::GiveBuff;
using test::Named;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::SizeIs;

// The limits count from the idle rotation. With 30 to the left, a target at -90 leaves the turret
// at -30 and off target. The one that idles at 180 faces backwards, and there the right limit of
// 30 holds it at 150 on its way to 120, although left is 90.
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

// The muzzle lies 1 above the gun and 1 ahead of it: a gun at (20, 0, 0) fires from (20, 1, 1),
// which a test below relies on.
TurretSpawn MakeSpawn(std::string_view weapon) {
  return {.assetConf = Named<TurretData>("Fight/Turret"),
          .weaponAssetConf = Named<WeaponData>(weapon),
          .localPosition = {0, 1, 0},
          .turretLength = 1};
}

// A gun that isn't automatic picks no target itself, so a test can give the orders. The weapon is
// reached through the damager's mainWeaponEntity.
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
    const auto target = range.PlaceTarget({20, 0, distance - 15});
    const auto spawn = MakeSpawn(weapon);
    const auto gun = PlaceGun(range, {isBehindWall ? 0 : 20, 0, -15}, {&spawn, 1});
    // The gun must take its target while it can see it. Moving the target to x 0 earlier would
    // hide it from the start, and the artillery would have nothing to fire at.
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
  const auto target = range.PlaceTarget({20, 0, 15});
  const auto spawn = MakeSpawn("Fight/Cannon");
  const auto gun = PlaceGun(range, {20, 0, -10}, {&spawn, 1}, false);
  EXPECT_FALSE(range.AdvanceUntil([&] { return range.HealthOf(target) < 100; }, 5));
  auto& damager = *range.frame.Get<Damager>(gun);
  damager.SetTarget(FPVector3{20, 0, 15});
  damager.UpdateWeaponsTarget(range.frame, false);
  EXPECT_TRUE(range.AdvanceUntil([&] { return range.HealthOf(target) < 100; }, 5));
  // Fetched after the shots above, for the list has to be empty at the end: it is to hold what is
  // fired from here on, once the target is taken away.
  const auto& fired = range.events.Of<EventOnWeaponFire>();
  damager.SetTarget(range.frame, EntityRef());
  range.Run(3);
  EXPECT_THAT(fired, IsEmpty()) << "the order is over";
}

// The house keeps its detection throughout. What changes the answer is the list in its cover: with
// a squad in it the gun sees the house, with none it doesn't.
TEST(WeaponTest, LeavesAnEmptyHouseAlone) {
  FiringRange range;
  auto& frame = range.frame;
  const auto gun = range.Place(0, "Fight/Flesh", {});
  const auto house = range.PlaceTarget({0, 0, 20});
  frame.Set(house, Cover{});
  frame.Get<ViewRange>(house)->AddDetection(1, 2);
  frame.Allocate(frame.Get<Cover>(house)->squad).Add(range.PlaceSquad(1, {0, 0, 20}));
  EXPECT_TRUE(IsInViewRange(frame, gun, house));
  frame.Resolve(frame.Get<Cover>(house)->squad).Clear();
  EXPECT_FALSE(IsInViewRange(frame, gun, house));
}

TEST(WeaponTest, SubWeaponsFindTheirOwnTargets) {
  FiringRange range;
  const EntityRef targets[] = {range.PlaceTarget({20, 0, 10}), range.PlaceTarget({20, 0, -20})};
  TurretSpawn spawns[] = {MakeSpawn("Fight/Rifle"), MakeSpawn("Fight/Rifle")};
  spawns[1].assetConf = Named<TurretData>("Fight/Turret/Rear");
  spawns[1].yAxisRotation = 180;
  PlaceGun(range, {20, 0, 0}, spawns);
  EXPECT_TRUE(range.AdvanceUntil(
      [&] {
        // The first target has to be alive still. Otherwise a rear gun that waited for it to die
        // would pass as well.
        return range.HealthOf(targets[0]) < 100 && range.HealthOf(targets[0]) > 0 && range.HealthOf(targets[1]) < 100;
      },
      5));
}

// Calls the data's Update by hand, tick by tick, without a turret. The rifle fires every 11 ticks,
// and after its fourth shot, at 33, the reload puts the fifth at 54. The mortar starts unloaded,
// hence 40 for its first shot and 31 more for the next. The flamethrower gets six shots, 10 ticks
// apart, before heat stops it from 50 to 81.
TEST(WeaponTest, KeepsItsTimes) {
  const struct {
    const char* name;
    const char* weapon;
    std::vector<int> shots;  // ticks
    int aimedUntil = 100;
    std::optional<WeaponStats> start;
  } cases[] = {
      {"fires in the tick in which it has reloaded", "Fight/Rifle", {0, 11, 22, 33, 54, 65, 76}},
      {"aims first", "Fight/Rifle", {7, 18}, 20, WeaponStats{.afterAimDelay = 0.3_fp, .currentClipAmmo = 4}},
      {"gives up a shadow reload",
       "Fight/Rifle",
       {0, 11, 32},
       40,
       WeaponStats{.currentReloadTime = 1, .currentClipAmmo = 2, .shadowReloading = true}},
      {"loads first and prepares each shot", "Fight/Mortar", {40, 71}},
      {"grows too hot", "Fight/Flamethrower", {0, 10, 20, 30, 40, 50, 81}},
      {"ends its burst", "Fight/Flamethrower", {0, 10, 20}, 10},
  };
  FiringRange range;
  const auto target = range.frame.Create();
  for (const auto& [name, weaponData, shots, aimedUntil, start] : cases) {
    const auto& data = *range.frame.Find(Named<WeaponData>(weaponData));
    Weapon weapon{.target = target};
    data.OnInit(weapon);
    // Comes after OnInit, so that the case's values stay. The delay of 0.3 moves the rifle's first
    // shot from 0 to 7. The shadow reload is dropped at once: the two rounds left go at 0 and 11,
    // and a full reload puts the third shot at 32.
    if (start) weapon.data = *start;
    std::vector<int> fired;
    // A burst outlasts its aim. With permission ending at tick 10, the flamethrower still fires at
    // 10 and 20.
    for (int tick = 0; tick < 85; ++tick)
      if (data.Update(range.frame, weapon, tick < aimedUntil)) fired.push_back(tick);
    EXPECT_EQ(fired, shots) << name;
  }
}

TEST(WeaponTest, GainsByCardRankAndBuffs) {
  FiringRange range;
  auto& frame = range.frame;
  const auto squad = range.PlaceSquad(0, {});
  const auto owner = range.Units(squad)[0];
  frame.Set(squad, RankExperience{.assetConf = Named<RankExperienceData>("Fight/Ranks"), .rank = 1});
  // Multipliers are added to one. Damage becomes 10 * (1 + 2) = 30, the critical one 30 * (3 + 1)
  // = 120, and the range 40 * 1.5 + 4 = 64. Rates divide: the pause is 6 / (1 + 1) = 3. The reload
  // is 48 / (1 + 3) = 12, halved again by the rate of fire to 6.
  auto& card = range.CardOf(0);
  card.totalDamage = 2;
  card.fireRange = {.Multiplier = 0.5_fp, .Additive = 4};
  card.armorPierce = {.Additive = 10};
  card.fireRate = {.Multiplier = 1};
  card.fireReloadTime = {.Multiplier = 3};
  card.criticalDamage = {.Additive = 1};
  card.criticalChance = {.Multiplier = 1};
  card.damageRadius = {.Additive = 3};
  CannonData data;
  data.Damage = 10;
  data.DamageArmorPierce = 20;
  data.CriticalDamage = 3;
  // Stays at 99 in both rounds: neither the card's 10 nor the buff reaches the armour pierce of a
  // critical hit.
  data.CriticalArmorPierce = 99;
  data.CriticalChance = 0.25_fp;
  data.FireRateMax = 6;
  data.ReloadTimeMax = 48;
  data.FireRangeMax = 40;
  data.ProjectileData.damageRadius = 2;
  const auto numbers = [&] {
    const auto normal = data.GetDamageAndArmorPenetration(frame, owner);
    const auto critical = data.GetCriticalDamageAndArmorPenetration(frame, owner);
    return std::vector{normal.damage,
                       normal.penetration,
                       critical.damage,
                       critical.penetration,
                       data.GetCriticalChance(frame, owner),
                       data.GetNextShootDelay(frame, owner),
                       data.GetReloadTimeModified(frame, owner),
                       data.GetFireRange(frame, owner),
                       data.GetProjectileData().GetDamageRadiusWithModifier(frame, owner)};
  };
  frame.GetOrAdd<BuffList>(owner);
  EXPECT_THAT(numbers(), ElementsAre(30, 30, 120, 99, 0.5_fp, 3, 6, 64, 5));
  // A buff of 2 doubles penetration, range and radius, but counts as 1 + 2 for the rate of fire:
  // the pause falls from 3 to 1. With 1 + 1 from the reload buff below, the reload falls from 6 to
  // 6 / 3 / 2 = 1.
  for (const auto type :
       {EffectType::PenetrationIncrease, EffectType::FireRate, EffectType::FireRange, EffectType::AOERadiusIncrease})
    GiveBuff(frame, owner, type, 2);
  GiveBuff(frame, owner, EffectType::FireReloadTime, 1);
  EXPECT_THAT(numbers(), ElementsAre(30, 60, 120, 99, 0.5_fp, 1, 1, 128, 10));
  // With a clip of 5 the rate of fire drops out. What is left is 48 / 4 from the card and / 2 from
  // the buff, which gives 6.
  data.ClipAmmoMax = 5;
  EXPECT_EQ(data.GetReloadTimeModified(frame, owner), 6) << "the rate of fire shortens only the pauses within the clip";
}

TEST(WeaponTest, SpreadsByItsShotsRankAndGameMode) {
  // Each sighted shot takes 2 off the spread of 10 until it stays at 2 from the fourth on. Rank 1
  // doubles it to 20. The game mode's 0.5 turns 10 into 5, and under the sighting key the 8 after
  // one shot into 4. The mortar keeps its 10.
  const struct {
    std::int32_t shots;
    FP widest;
    std::int32_t rank = 0;
    NumericModifierKey gameMode = NumericModifierKey::None;  // halves it
    bool isMortar = false;
  } cases[] = {{0, 10},
               {1, 8},
               {2, 6},
               {3, 4},
               {4, 2},
               {5, 2},
               {0, 20, 1},
               {0, 5, 0, NumericModifierKey::GlobalSpreadModifier},
               {1, 4, 0, NumericModifierKey::GlobalSightingModifier},
               {0, 10, 0, NumericModifierKey::GlobalSpreadModifier, true}};
  for (const auto& [shots, expected, rank, gameMode, isMortar] : cases) {
    SCOPED_TRACE(ToString(expected));
    auto config = test::MakeConfig();
    config.GlobalBattleModifiers.NumericModifiers = {{gameMode, 0, 0.5_fp}};
    FiringRange range(config);
    const auto squad = range.PlaceSquad(0, {});
    range.frame.Set(squad, RankExperience{.assetConf = Named<RankExperienceData>("Fight/Ranks"), .rank = rank});
    MortarData mortar;
    mortar.horizontalSpread = 10;
    const auto& data = isMortar ? mortar : *range.frame.Find(Named<WeaponData>("Fight/Spread"));
    const Weapon weapon{.owner = range.Units(squad)[0], .sightedShots = shots};
    FP widest;
    for (int i = 0; i < 500; ++i) {
      const auto shot = data.DeviatedFiringDirection(range.frame, weapon, {0, 0, 100});
      widest = Max(widest, Abs(shot.x) * 100 / shot.z);
      ASSERT_LT(Abs(shot.y), 0.1_fp);
      ASSERT_LT(Abs(shot.Length() - 100), 0.1_fp);
    }
    // The bounds work as a pair: the upper one catches shots that stray too far, the lower one a
    // spread that is too narrow. For 10 the widest must lie between 9 and 10.1.
    EXPECT_LT(widest, expected + 0.1_fp);
    EXPECT_GT(widest, expected * 0.9_fp);
  }
}

TEST(WeaponTest, ShotsPassFriendsAndAreTold) {
  FiringRange range;
  const auto& fired = range.events.Of<EventOnWeaponFire>();
  const auto& hits = range.events.Of<EventOnSmallArmsHit>();
  const auto& begun = range.events.Of<EventOnWeaponReloadStart>();
  const auto& finished = range.events.Of<EventOnWeaponReloadFinish>();
  const auto target = range.PlaceTarget({20, 1, 15});
  const auto friendly = range.Place(0, "Fight/Flesh", {20, 1, 5});
  range.frame.Set(friendly, Collider3D{.shape = Shape3D::Box({1, 1, 1}), .layer = 14});
  const auto spawn = MakeSpawn("Fight/Rifle");
  const auto weapon = range.frame.Get<Damager>(PlaceGun(range, {20, 0, 0}, {&spawn, 1}))->mainWeaponEntity;
  // The target shares layer 14 with the friend in front of it, so the layer can't be why shots
  // pass the friend.
  range.frame.Get<Collider3D>(target)->layer = 14;
  ASSERT_TRUE(range.AdvanceUntil([&] { return !finished.empty(); }, 10));
  // Four shots empty the clip, and the fifth falls in the very tick that ends the reload, where
  // the wait stops.
  ASSERT_THAT(hits, SizeIs(5));
  ASSERT_THAT(fired, SizeIs(5));
  ASSERT_THAT(begun, SizeIs(1));
  EXPECT_EQ(begun[0].tick, fired[3].tick + 1);
  EXPECT_EQ(fired[0].weapon, weapon);
  EXPECT_EQ(fired[0].firePointPosition, FPVector3(20, 1, 1));
  EXPECT_EQ(hits[0].entityCollision, target);
  EXPECT_EQ(hits[0].tag, ColliderTag::Human);
  EXPECT_LT(Distance(hits[0].hitPoint, {20, 1, 14}), 0.1_fp);
  EXPECT_EQ(range.HealthOf(friendly), 100);
}

TEST(WeaponTest, RocketsLeaveTheTubesFromTheLastOneOn) {
  FiringRange range;
  const auto& fired = range.events.Of<EventOnWeaponFire>();
  range.PlaceTarget({20, 0, 30}, "Fight/Fortress");
  const auto spawn = MakeSpawn("Fight/Rockets");
  PlaceGun(range, {20, 0, 0}, {&spawn, 1});
  ASSERT_TRUE(range.AdvanceUntil([&] { return fired.size() == 5; }, 10));
  std::vector<FP> tubes;
  for (const auto& shot : fired) tubes.push_back(Round(shot.firePointPosition.x - 20));
  // The four tubes lie at 3, 2, 1 and 0 from the gun's x. After the one at 0 the order starts
  // over, hence the fifth shot from 3.
  EXPECT_THAT(tubes, ElementsAre(3, 2, 1, 0, 3));
}

TEST(WeaponTest, ABurstWithoutATargetGoesStraightOn) {
  FiringRange range;
  const auto ahead = range.PlaceTarget({30, 0, 8});
  const auto spawn = MakeSpawn("Fight/Flamethrower");
  const auto& damager = *range.frame.Get<Damager>(PlaceGun(range, {30, 0, 0}, {&spawn, 1}, false));
  // Stands for a burst under way. The gun isn't automatic and has no order, so the 20 lost in one
  // tick come from the burst alone.
  range.frame.Get<Weapon>(damager.mainWeaponEntity)->data.fireTime = 1;
  range.Advance();
  EXPECT_EQ(range.HealthOf(ahead), 80);
}

TEST(WeaponTest, ReloadsInQuietTimesUntilItHitsAgain) {
  FiringRange range;
  const auto unit = range.Units(range.PlaceSquad(0, {20, 0, 0}))[0];
  auto& stats = range.frame.Get<Weapon>(range.frame.Get<Damager>(unit)->mainWeaponEntity)->data;
  stats.currentClipAmmo = 2;
  ASSERT_TRUE(range.AdvanceUntil([&] { return bool(stats.shadowReloading); }, 10));
  EXPECT_EQ(Round(range.frame.GameTime()), 8);
  range.Run(0.75_fp);
  // The hit comes 0.75 after the reload began and sends it back to the start. At 1.25 an
  // undisturbed reload would be over, yet the clip still holds 2. Only 1.25 after the hit does it
  // hold 4.
  CreateHitEntity(range.frame, {.shooterRef = unit, .victimRef = range.Place(1, "Fight/Flesh", {})});
  range.Run(0.5_fp);
  EXPECT_EQ(stats.currentClipAmmo, 2) << "it had to begin anew";
  range.Run(0.75_fp);
  EXPECT_EQ(stats.currentClipAmmo, 4);
}

TEST(WeaponTest, PlacesBeyondAllMapsDoNoHarm) {
  for (const auto* const weapon : {"Fight/Rifle", "Fight/Flamethrower", "Fight/Artillery", "Fight/Mortar"})
    for (const auto far : {FP::kMax, FP::kMin, FP::kUsableMax * 2, FP(1 << 30)}) {
      // A fresh range for each weapon and place keeps the errors of one pair from showing up under
      // another.
      FiringRange range;
      const auto spawn = MakeSpawn(weapon);
      auto& damager = *range.frame.Get<Damager>(PlaceGun(range, {20, 0, 0}, {&spawn, 1}, false));
      damager.SetTarget(FPVector3{far, far, -far});
      damager.UpdateWeaponsTarget(range.frame, false);
      range.Run(4);
      EXPECT_THAT(range.errors, IsEmpty()) << weapon;
    }
}

TEST(HitSideTest, IsTheOneThatFacesTheHit) {
  FiringRange range;
  // Turned by 90, the box faces along x. So an offset of 10 in x and 9 in z is at the front, and 9
  // and 10 at the side: the greater part decides.
  const Transform3D place{{10, 5, 10}, FPQuaternion::Yaw(90)};
  const auto box = range.Set(place, Collider3D{.shape = Shape3D::Box({1, 1, 1})});
  const auto ball = range.Set(place, Collider3D{.shape = Shape3D::Sphere(1)});
  // The least height that counts as the top of this box: one kEpsilon lower, the same place is at
  // the front. The ball gives no top even at 9.
  const auto top = FP::FromRaw(117966);
  const struct {
    EntityRef target;
    FPVector3 offset;
    HitSide side;
  } cases[] = {{box, {10, 0, 9}, HitSide::Front},  {box, {9, 0, 10}, HitSide::Side},
               {box, {-9, 0, -10}, HitSide::Side}, {box, {-10, 0, 9}, HitSide::Back},
               {box, {1, top, 0}, HitSide::Top},   {box, {1, top - FP::kEpsilon, 0}, HitSide::Front},
               {ball, {-1, 9, 0}, HitSide::Back}};
  for (const auto& [target, offset, side] : cases)
    EXPECT_EQ(FindHitSide(range.frame, target, place.position + offset), side) << ToString(offset);
}

TEST(BallisticsTest, BothArcsLeadToTheTarget) {
  const FP gravity = 10;
  const FPVector3 start{1, 2, 3};
  for (const auto& [way, speed] : {std::pair<FPVector3, FP>{{30, 0, 40}, 30},
                                   {{0, 10, -40}, 30},
                                   {{-20, -5, 0}, 15},
                                   {{500, 0, 0}, 200},
                                   {{500, 0, 0}, 250}})
    for (const bool lowAngle : {true, false}) {
      SCOPED_TRACE(ToString(way) + ToString(speed));
      const auto velocity = GetProjectileVelocity(start, start + way, speed, gravity, lowAngle);
      // The level speed doesn't change in flight, so it gives the time, and gravity then takes
      // half of gravity * time * time off the height. This needs a way with a level part, as each
      // one here has.
      const auto time = way.XZ().Length() / velocity.XZ().Length();
      const auto arrival = velocity * time - FPVector3::Up() * (gravity * time * time / 2);
      EXPECT_LT(Distance(arrival, way), way.Length() / 100);
      EXPECT_EQ(velocity.y < velocity.XZ().Length(), lowAngle);
    }
  // At speed 30 and gravity 10 a shot reaches 30 * 30 / 10 = 90 on level ground, so 100 ahead and
  // 5 up is too far, and the plain forward vector comes back.
  EXPECT_EQ(GetProjectileVelocity({}, {0, 5, 100}, 30, gravity, true), FPVector3::Forward()) << "out of reach";
}

// A shell of the first player that flies level, along z.
Projectile& Launch(FiringRange& range, FPVector3 from) {
  // Its shooter is a real unit at the launch place, as a shell whose shooter is gone does no harm.
  // The returned reference lets a test change the shell before the first tick.
  const Projectile shell{.unit = range.Place(0, "Fight/Flesh", from),
                         .kinematicBody = {.Velocity = {0, 0, 100}},
                         .damageRadius = 8,
                         .damage = 40,
                         .criticalDamage = 90};
  return *range.frame.Get<Projectile>(range.Set(shell, Transform3D{from, {}}));
}

TEST(ProjectileTest, HurtsWhatItMeetsAndLessWhatIsAround) {
  // A plain hit takes 40 of 100 and leaves 60. The neighbour, 4 from the burst with a radius of 8,
  // loses half as much and keeps 80. A critical hit takes 90 from the target, but the neighbour
  // still loses 20. With damage 120 they end at -20 and 40.
  const struct {
    const char* name;
    const char* target;
    FP health, ofNeighbour;  // who stands at half the radius
    void (*prepare)(Frame& frame, Projectile& shell);
    std::size_t misses = 0;
    std::size_t zones = 0;
  } cases[] = {
      {"plainly", "Fight/Flesh", 60, 80, [](Frame&, Projectile&) {}},
      {"without a radius", "Fight/Flesh", 60, 100, [](Frame&, Projectile& shell) { shell.damageRadius = 0; }},
      {"critically", "Fight/Flesh", 10, 80, [](Frame&, Projectile& shell) { shell.criticalChance = 1; }},
      {"one who is immune", "Fight/Nimble", 60, 80, [](Frame&, Projectile& shell) { shell.criticalChance = 1; }},
      {"one who evades", "Fight/Nimble", 100, 100, [](Frame&, Projectile& shell) { shell.mayMiss = true; }, 1},
      {"of a shooter who is gone", "Fight/Flesh", 100, 100,
       [](Frame& frame, Projectile& shell) { frame.Destroy(shell.unit); }},
      {"of a friend", "Fight/Flesh", 100, 100,
       [](Frame& frame, Projectile& shell) { frame.Get<TeamComponent>(shell.unit)->index = 2; }},
      {"with fire", "Fight/Flesh", 60, 80,
       [](Frame&, Projectile& shell) { shell.data.onHitVoidZoneRef = Named<VoidZoneData>("Fight/Terror"); }, 0, 1},
      {"with fire for the dead", "Fight/Flesh", 60, 80,
       [](Frame&, Projectile& shell) {
         // The target survives with 60, so no zone appears. The next case has the same data and
         // kills.
         shell.data = {.onHitVoidZoneRef = Named<VoidZoneData>("Fight/Terror"), .spawnVoidZoneOnlyOnTargetDeath = true};
       }},
      {"with fire for the dead, killing", "Fight/Flesh", -20, 40,
       [](Frame&, Projectile& shell) {
         shell.data = {.onHitVoidZoneRef = Named<VoidZoneData>("Fight/Terror"), .spawnVoidZoneOnlyOnTargetDeath = true};
         shell.damage = 120;
       },
       0, 1},
  };
  for (const auto& [name, data, health, ofNeighbour, prepare, misses, zones] : cases) {
    SCOPED_TRACE(name);
    FiringRange range;
    auto& frame = range.frame;
    const auto& collisions = range.events.Of<EventOnProjectileCollision>();
    const auto& missed = range.events.Of<EventOnProjectileMiss>();
    const auto& lost = range.events.Of<EventOnProjectileDestroyed>();
    const auto target = range.PlaceTarget({20, 1, 11}, data);
    frame.Remove<Building>(target);  // stays when it is dead
    // The shell flies along x 20 and bursts at the target's near side, z 10. That is 4 from the
    // neighbour and 1 from the friend, who must stay unhurt.
    const auto neighbour = range.Place(1, "Fight/Flesh", {24, 1, 10});
    const auto friendly = range.Place(0, "Fight/Flesh", {19, 1, 10});
    prepare(frame, Launch(range, {20, 1, -2}));
    range.Run(0.5_fp);
    EXPECT_EQ(range.HealthOf(target), health);
    EXPECT_EQ(Round(range.HealthOf(neighbour)), ofNeighbour);
    EXPECT_EQ(range.HealthOf(friendly), 100);
    EXPECT_THAT(missed, SizeIs(misses));
    EXPECT_EQ(frame.Singleton<VoidZone>() ? 1U : 0U, zones);
    // A shell that has hurt nobody flies on, and the long run gives it time to reach the end of
    // the world.
    range.Run(10);
    EXPECT_THAT(lost, SizeIs(health < 100 ? 0 : 1)) << "what meets nothing leaves the world";
    ASSERT_THAT(collisions, SizeIs(health < 100 ? 1 : 0));
    if (health < 100) EXPECT_EQ(collisions[0].entityCollision, target);
  }
}

TEST(ProjectileTest, LeavesTheWorldOnEverySide) {
  FiringRange range;
  const auto& lost = range.events.Of<EventOnProjectileDestroyed>();
  const FPVector3 velocities[] = {{100, 0, 0}, {-100, 0, 0}, {0, 100, 0}, {0, 0, 100}, {0, 0, -100}};
  for (const auto& velocity : velocities) Launch(range, {0, 1, 0}).kinematicBody.Velocity = velocity;
  // At speed 100 this is a flight of up to 1100, enough to pass the border on five sides. None is
  // sent down.
  range.Run(11);
  EXPECT_THAT(lost, SizeIs(std::size(velocities)));
}

TEST(ProjectileTest, FellsPropsAlsoWhereItsWeaponMayNot) {
  auto config = test::MakeConfig();
  config.blockedWeaponsData = Named<BlockedWeaponsToDamagePropsData>("Fight/Blocked");
  FiringRange range(config);
  const auto& props = range.events.Of<EventOnHitProp>();
  const auto& collisions = range.events.Of<EventOnProjectileCollision>();
  range.PlaceSquad(0, {-3, 0, -7});
  const auto target = range.PlaceTarget({0, 0, 12}, "Fight/Fortress");
  // The squad has to fail first, which shows that the fence stands in its way before a shell
  // comes.
  range.Run(3);
  EXPECT_EQ(range.HealthOf(target), 100000) << "the fence hides it";
  const auto entity = range.Set(Weapon{.assetConfId = Named<WeaponData>("Fight/Mortar")});
  Launch(range, {0, 0.5_fp, -7}).weaponEntity = entity;
  range.Run(0.5_fp);
  EXPECT_THAT(props, SizeIs(1));
  // Flies lower than the first, at 0.25, through the place where the fence stood, and so meets the
  // target.
  Launch(range, {0, 0.25_fp, -7});
  range.Run(0.5_fp);
  ASSERT_THAT(collisions, SizeIs(2));
  EXPECT_EQ(collisions[1].entityCollision, target) << "nor does a fallen one stop shells";
  range.Run(3);
  EXPECT_LT(range.HealthOf(target), 100000) << "a fallen one doesn't";
}

}  // namespace
}  // namespace game::simulation
