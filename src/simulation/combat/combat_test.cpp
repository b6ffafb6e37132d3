/*
 * Checks the rules of a fight on a small simulated battlefield: damage, healing, target choice,
 * detection, explosions, void zones and the statistics of both sides. A test places entities on a
 * FiringRange, changes their components or gives them buffs, then creates hits or sends signals.
 * These take effect only as the range advances, so checks of health, events and counts come after
 * Advance, Run or AdvanceUntil. Players are numbered 0 and 1, while their team indices are 1 and
 * 2; index 0 belongs to neither. The assets under "Fight/" supply the base values behind the
 * expected numbers.
 */
#include <gmock/gmock.h>

#include "platform/lockstep/transform.h"
#include "simulation/bot/bot.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/damage_area.h"
#include "simulation/combat/death.h"
#include "simulation/combat/detection_systems.h"
#include "simulation/combat/entity_filter_checker.h"
#include "simulation/combat/events.h"
#include "simulation/combat/signals.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/players.h"
#include "simulation/flow/statistics.h"
#include "simulation/model/markers.h"
#include "simulation/scenario/events.h"
#include "simulation/squads/unit.h"
#include "simulation/testing/test_firing_range.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/targets.h"

namespace game::simulation {
namespace {

using test::FiringRange;
using test::GiveBuff;
using test::Named;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::SizeIs;

TEST(DamageTest, TakesWhatArmourAndOthersLeaveOver) {
  struct Case {
    const char* name;
    FP initialDamage, penetration;
    HitSide side;
    FP health;  // afterwards, of 100
    void (*prepare)(Frame& frame, EntityRef victim, CustomHit& hit) = nullptr;
  };
  // Each victim starts with 100 health unless its case changes that. From the front, a hit of 80
  // does nothing at a penetration of 50, 40 at 100 and the full 80 at 150, so armour takes off a
  // share that shrinks as penetration grows. From the side a penetration of 10 is enough for 40,
  // and from above 30 is enough for all 80.
  const Case cases[] = {
      {"armour stops all", 80, 50, HitSide::Front, 100},
      {"armour stops a half", 80, 100, HitSide::Front, 60},
      {"penetration", 80, 150, HitSide::Front, 20},
      {"the sides are as the back", 80, 10, HitSide::Side, 60},
      {"from above", 80, 30, HitSide::Top, 20},
      {"one shot", 1, 0, HitSide::Front, -1, [](Frame&, EntityRef, CustomHit& hit) { hit.isOneShotHit = true; }},
      {"one shot at an immortal", 1, 0, HitSide::Front, 25,
       [](Frame& frame, EntityRef victim, CustomHit& hit) {
         // Immortality sets a floor as a share of the maximum: 0.25 of 100 leaves 25, even against
         // a hit that otherwise ends at -1.
         hit.isOneShotHit = true;
         GiveBuff(frame, victim, EffectType::Immortality, 0.25_fp);
       }},
      {"buffs of both", 20, 30, HitSide::Top, 70,
       [](Frame& frame, EntityRef victim, CustomHit& hit) {
         // The buffs are read from different entities, the increase from the shooter and the
         // incoming share from the victim. Together they turn 20 into 30.
         GiveBuff(frame, hit.shooterRef, EffectType::DamageIncrease, 2);
         GiveBuff(frame, victim, EffectType::IncomingDamage, 0.5_fp);
       }},
      {"stronger armour", 80, 10, HitSide::Top, 60,
       [](Frame& frame, EntityRef victim, CustomHit&) { GiveBuff(frame, victim, EffectType::ArmorIncrease, 2); }},
      {"of a bot", 80, 30, HitSide::Top, 80,
       [](Frame& frame, EntityRef, CustomHit& hit) { frame.Set(hit.shooterRef, Bot{.damageScale = 0.25_fp}); }},
      {"invulnerable from a half on", 80, 30, HitSide::Top, 50,
       [](Frame& frame, EntityRef victim, CustomHit&) {
         // The threshold cuts a hit short instead of refusing it: 80 would leave 20, but the
         // health stops at 50.
         frame.Get<Damageable>(victim)->hpThresholdWhenBecomeInvulnerable = 0.5_fp;
       }},
      {"invulnerable below it", 10, 30, HitSide::Top, 40,
       [](Frame& frame, EntityRef victim, CustomHit&) {
         // Already under the threshold of 50, the victim loses nothing more and isn't lifted back
         // up to it either.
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
  for (const auto& [name, initialDamage, penetration, side, health, prepare] : cases) {
    SCOPED_TRACE(name);
    FiringRange range;
    const auto victim = range.Place(1, "Fight/Steel", {});
    // The shooter belongs to player 0 and so to team 1. That is why the case of friends puts 1
    // into the victim's TeamComponent.
    CustomHit hit{.shooterRef = range.Place(0, "Fight/Steel", {}),
                  .victimRef = victim,
                  .initialDamage = initialDamage,
                  .penetration = penetration,
                  .hitSide = side};
    // Runs after both entities exist and before the hit is created, so a case can change the
    // victim, the shooter or the hit itself.
    if (prepare) prepare(range.frame, victim, hit);
    CreateHitEntity(range.frame, hit);
    range.Advance();
    EXPECT_EQ(range.HealthOf(victim), health);
    EXPECT_THAT(range.errors, IsEmpty());
  }
}

TEST(DamageTest, SquadsShareItAndCoversKeepItOff) {
  FiringRange range;
  auto& frame = range.frame;
  const auto squad = range.PlaceSquad(1, {50, 0, 50});
  // The maximum grows but the health stays at 100. The squad's own total has to be raised to 400
  // as well, since damage is shared by each unit's part of it.
  frame.Get<Damageable>(range.Units(squad)[2])->maxHealthBase = 200;
  frame.Get<Squad>(squad)->maxHealth = 400;
  const auto healthOfUnits = [&] {
    std::vector<FP> all;
    for (const auto unit : range.Units(squad)) all.push_back(range.HealthOf(unit));
    return all;
  };
  // The 80 aimed at the first unit are split by maximum health, 100, 100 and 200 of 400: 20, 20
  // and 40. From 100 each that leaves 80, 80 and 60.
  CreateHitEntity(frame, {.victimRef = range.Units(squad)[0], .initialDamage = 80});
  range.Advance();
  EXPECT_THAT(healthOfUnits(), ElementsAre(80, 80, 60));

  const auto house = range.Place(1, "Fight/Flesh", {50, 0, 50});
  Cover cover{.coverData = Named<CoverData>("Fight/House")};
  const auto inside = frame.Allocate(cover.squad);
  // Both directions of the link are set by hand: the house lists its squads, and each squad names
  // the house and is marked as inside.
  for (const auto one : {squad, range.PlaceSquad(1, {50, 0, 50})}) {
    inside.Add(one);
    *frame.Get<Coverable>(one) = {.cover = house, .isInCover = true};
  }
  frame.Set(house, cover);
  // The floor of 75 lies just under the second unit's 80, so that it cuts into the next share.
  GiveBuff(frame, range.Units(squad)[1], EffectType::Immortality, 0.75_fp);
  CreateHitEntity(frame, {.victimRef = range.Units(squad)[0], .initialDamage = 80});
  CreateHitEntity(frame, {.victimRef = house, .initialDamage = 320});
  range.Advance();
  EXPECT_EQ(range.HealthOf(house), 20);
  // Of the two hits together 40 reach this squad, in shares of 10, 10 and 20. The second unit
  // would fall to 70 but stops at its floor of 75.
  EXPECT_THAT(healthOfUnits(), ElementsAre(70, 75, 40)) << "the other squad takes the other half";
}

TEST(DamageTest, IsCountedForBothSides) {
  FiringRange range;
  auto& frame = range.frame;
  // These references are taken before the hits and read at the end, when they hold what was raised
  // in between.
  const auto& needs = range.events.Of<EventOnNeedEventSent>();
  const auto& alarms = range.events.Of<EventOnHeadquartersDamage>();
  const auto squad = range.PlaceSquad(1, {50, 0, 50});
  // All hits come from the first unit of player 1's squad and are carried out one at a time, so
  // the state set between two calls applies only to the later ones.
  const auto hit = [&](EntityRef victim, FP damage) {
    CreateHitEntity(frame, {.shooterRef = range.Units(squad)[0], .victimRef = victim, .initialDamage = damage});
    range.Advance();
  };
  const auto placeTower = [&] {
    const auto tower = range.Place(0, "Fight/Flesh", {-60, 0, -60});
    frame.Set(tower, Building{.assetConf = Named<BuildingData>("Fight/Tower"), .isBuilt = true});
    // The hash is the key under which the victim's statistics file the damage. The tank below gets
    // another one, so that taken and blocked damage can be told apart.
    frame.Set(tower, MetaInfo{.idHashcode = {7}});
    return tower;
  };
  hit(GetHeadquarterPosition(frame, 1), 10);
  hit(placeTower(), 100);
  hit(range.Units(range.PlaceSquad(0, {-50, 0, -50}))[0], 600);
  // From here on the shooter counts as being in cover. The three hits before, 10, 100 and 600, go
  // under the key 1000 and those after it under 1001.
  frame.Get<Coverable>(squad)->isInCover = true;
  // A cover of no player, with a body so weak that the small remainder of this hit destroys it.
  const auto house = range.Set(TeamComponent{}, Damageable{.assetRef = Named<DamageableData>("Fight/Bomb")},
                               Cover{.coverData = Named<CoverData>("Fight/House")});
  hit(house, 20);
  const auto tank = range.Place(0, "Fight/Steel", {-60, 0, 60});
  frame.Set(tank, MetaInfo{.idHashcode = {8}});
  hit(tank, 50);
  // Brings down a second tower without a hit by the squad: it counts among the victim's lost
  // buildings but not among those the shooter destroyed.
  DestroyBuilding(frame, placeTower());
  range.Advance();

  const auto& shooter = *TryGetStatistics(frame, PlayerRef(1));
  const auto& victim = *TryGetStatistics(frame, PlayerRef(0));
  // Reads through GetOrAdd, so a key that was never counted gives the default value and shows up
  // as a failed comparison.
  const auto damage = [&](auto by, auto key) { return Round(frame.Resolve(by).GetOrAdd(key)); };
  // 10 on the headquarters and 100 on the tower.
  EXPECT_EQ(damage(shooter.damageByEntityType, EntityType::Building), 110);
  // The whole 600 count, although the three units had only 100 health each: damage beyond death
  // isn't cut off here.
  EXPECT_EQ(damage(shooter.damageByEntityType, EntityType::Squad), 600);
  // 10, 100 and 600, and 5 of the 20 fired at the house. The tank's 50 are missing because its
  // armour stopped them; they appear as blocked damage of the victim.
  EXPECT_EQ(damage(shooter.damageById, IdHash("rifles")), 715);
  EXPECT_EQ(damage(shooter.damageByEntityTags, EntityTag::Fast | EntityTag::Cheap), 715);
  EXPECT_EQ(damage(shooter.damageByInCover, 1000), 710);
  EXPECT_EQ(damage(shooter.damageByInCover, 1001), 5);
  // The first tower's hit gives 100, which leaves 101 for the second one, one more than its
  // health.
  EXPECT_EQ(damage(victim.receivedDamageById, 7), 201);
  EXPECT_EQ(damage(victim.blockDamageById, 8), 50);
  EXPECT_THAT((std::array{shooter.unitsKilled, shooter.killedSquadsAmount, shooter.buildingsDestroyed,
                          shooter.neutralCoverDestroyedAmount}),
              ElementsAre(3, 1, 1, 1));
  EXPECT_EQ(frame.Resolve(victim.ownBuildingsDestroyedByType).GetOrAdd(ConstructionType::Infrastructure), 2);
  EXPECT_THAT(alarms, SizeIs(1));
  // Other kinds of needs are raised too, so only these two are picked out. They stay in the order
  // of the hits: the squad dies before the cover does.
  std::vector<std::array<std::int32_t, 3>> told;
  for (const auto& need : needs)
    if (need.needType == NeedType::FirstBloodAchieved || need.needType == NeedType::CoverDestroyed)
      told.push_back({need.needParam.value2, need.needParam.value3, need.needParam.playerRef.Index()});
  EXPECT_THAT(told, ElementsAre(ElementsAre(1, 0, 1), ElementsAre(-1, 0, 1)));
}

// Each case changes one source of maximum health, sets the unit to half of its present maximum and
// has PostInitialize work out the new one. The health must then be half of the new maximum.
TEST(HealthTest, KeepsItsShareOfANewMaximum) {
  const struct {
    const char* name;
    FP maximum;
    void (*prepare)(FiringRange& range, EntityRef squad, EntityRef unit);
  } cases[] = {
      {"card", 150, [](FiringRange& range, EntityRef, EntityRef) { range.CardOf(0).health = 1.5_fp; }},
      {"bot", 200,
       [](FiringRange& range, EntityRef, EntityRef) {
         // The Bot sits on an entity of its own and is matched to the unit through the player, not
         // through the unit itself.
         range.Set(Bot{.buildingHealthScale = 3, .healthScale = 2}, PlayerComponent{PlayerRef(0)});
       }},
      {"a bot's building", 300,
       [](FiringRange& range, EntityRef, EntityRef unit) {
         range.Set(Bot{.buildingHealthScale = 3, .healthScale = 2}, PlayerComponent{PlayerRef(0)});
         // With Building in place of Unit the same bot scales by 3 instead of 2.
         range.frame.Remove<Unit>(unit);
         range.frame.Set(unit, Building{});
       }},
      {"rank and buff", 175,
       [](FiringRange& range, EntityRef squad, EntityRef unit) {
         range.frame.Set(squad, RankExperience{.assetConf = Named<RankExperienceData>("Fight/Ranks"), .rank = 1});
         GiveBuff(range.frame, unit, EffectType::HpIncrease, 0.25_fp);
       }},
      {"great numbers", 200'000,
       [](FiringRange& range, EntityRef, EntityRef unit) {
         range.CardOf(0).health = 2;
         // Tries the arithmetic at its upper end: 50'000 times 200'000 is already ten billion,
         // should the share be multiplied out before it is divided.
         range.frame.Set(unit,
                         Damageable{.assetRef = Named<DamageableData>("Fight/Fortress"), .maxHealthBase = 100'000});
       }},
  };
  for (const auto& [name, maximum, prepare] : cases) {
    SCOPED_TRACE(name);
    FiringRange range;
    const auto squad = range.PlaceSquad(0, {});
    const auto unit = range.Units(squad)[0];
    prepare(range, squad, unit);
    // Fetched only after prepare, which may have replaced the component.
    auto& damageable = *range.frame.Get<Damageable>(unit);
    damageable.health = MaxHealth(damageable) / 2;
    PostInitialize(range.frame, unit, damageable, true);
    EXPECT_EQ(MaxHealth(damageable), maximum);
    EXPECT_EQ(damageable.health, maximum / 2);
  }
}

// Flesh heals and steel is repaired; the wrong effect does nothing. A quarter of 100 a second
// takes 50 to 75, while 90 stops at the maximum of 100. A lock beats healing, and the dead stay at
// 0.
TEST(HealthTest, ComesBackByWhatSuitsTheBody) {
  const struct {
    const char* data;
    FP before;
    std::vector<EffectType> effects;  // of a quarter each
    FP after;                         // a second
  } cases[] = {
      {"Fight/Flesh", 50, {EffectType::RelativeHealPerSec}, 75},
      {"Fight/Flesh", 50, {EffectType::RelativeRepairPerSec}, 50},
      {"Fight/Steel", 90, {EffectType::RelativeRepairPerSec}, 100},
      {"Fight/Flesh", 50, {EffectType::RelativeHealPerSec, EffectType::LockHealAndRepair}, 50},
      {"Fight/Flesh", 0, {EffectType::InstantHeal}, 0},
  };
  for (const auto& [data, before, effects, after] : cases) {
    FiringRange range;
    const auto& heals = range.events.Of<EventOnHeal>();
    const auto entity = range.Place(0, data, {});
    range.frame.Get<Damageable>(entity)->health = before;
    range.frame.Set(entity, MetaInfo{.idHashcode = {7}});
    for (const auto effect : effects) GiveBuff(range.frame, entity, effect, 0.25_fp);
    range.Run(1);
    // Rounded because the health comes back in small steps of fixed-point numbers.
    EXPECT_EQ(Round(range.HealthOf(entity)), after);
    const auto counts = TryGetStatistics(range.frame, PlayerRef(0))->restoredHealthById;
    // Only what was really restored is counted: 10 for the steel at 90, not the 25 that the effect
    // offers. The tolerance of 1 allows for rounding.
    EXPECT_NEAR(range.frame.Resolve(counts).GetOrAdd(7), (after - before).ToInt(), 1);
    EXPECT_EQ(heals.empty(), after == before);
  }
}

// Groups are alternatives, while the filters within one group must all pass. An empty group
// therefore passes at once, but an empty list of groups passes nobody.
TEST(EntityFilterTest, OneWholeGroupMustPass) {
  FiringRange range;
  const auto squad = range.PlaceSquad(0, {});
  const auto unit = range.Units(squad)[0];
  const auto thing = range.frame.Create();
  // That is 29.9 percent of the squad's health. The units keep their full health, which is why the
  // same filter refuses a unit of this squad.
  range.frame.Get<Squad>(squad)->health = 89.7_fp;  // of 300
  range.frame.Get<Squad>(squad)->activeCommand = UnitCommand::Retreat;
  const auto low = Named<EntityFilterData>("Fight/Low");
  const auto fleeing = Named<EntityFilterData>("Fight/Fleeing");
  const auto staying = Named<EntityFilterData>("Fight/Staying");
  const struct {
    const char* name;
    EntityRef entity;
    std::vector<EntityFiltersArray> groups;
    bool passes;
  } cases[] = {
      {"no groups", squad, {}, false},
      {"all of a group", squad, {{{low, fleeing}}}, true},
      {"one of a group", squad, {{{low, staying}}}, false},
      {"an empty group", squad, {{{staying}}, {}}, true},
      {"a unit has its own health", unit, {{{low}}}, false},
      {"and its squad's order", unit, {{{fleeing}}}, true},
      {"neither", thing, {{{low}}, {{staying}}}, false},
      {"a filter that isn't there", squad, {{{AssetRef<EntityFilterData>()}}}, false},
  };
  for (const auto& [name, entity, groups, passes] : cases)
    EXPECT_EQ(CheckFilters(range.frame, entity, groups), passes) << name;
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
  // Without priorities only distance counts, even beyond the range. With them a listed target in
  // range goes before a nearer one that isn't listed, and one at 25 loses since the range is 20.
  // The order of candidates matters as well: a tower at 30 ends the search, so the building at 5
  // behind it is never compared and the one at 15 stays chosen.
  const Case cases[] = {
      {"the nearest, also out of range", {{kTower, 30}, {kBase, 25}}, {}, 1},
      {"the first of equals", {{kBase, 10}, {kBase, 10}}, {}, 0},
      {"the top priority again", {{kTower, 10}, {kTower, 15}, {kTower, 5}}, {9}, 1},
      {"a priority in range", {{kBase, 5}, {kTower, 15}}, {9, 1}, 1},
      {"a priority out of range", {{kBase, 5}, {kTower, 25}}, {9, 1}, 0},
      {"no priority, but alone", {{kBase, 5}}, {9}, 0},
      {"no priority", {{kBase, 5}, {kTower, 15}}, {9}, 1},
      {"the top priority out of range ends the search", {{kBase, 15}, {kTower, 30}, {kBase, 5}}, {9, 1}, 0},
      {"beyond all ranges", {{kBase, 50}, {kTower, 39}}, {}, 1},
  };
  for (const auto& [name, candidates, priorities, expected] : cases) {
    SCOPED_TRACE(name);
    FiringRange range;
    auto& frame = range.frame;
    const auto self = range.Place(0, "Fight/Flesh", {-60, 0, 20});
    std::vector<EntityRef> targets;
    for (const auto& [building, distance] : candidates) {
      // The searcher stands at x = -60 and the candidates lie along x from there, so a distance of
      // 25 means x = -35.
      targets.push_back(range.Place(1, "Fight/Flesh", {distance - 60, 0, 20}));
      frame.Set(targets.back(), Building{.assetConf = Named<BuildingData>(building)});
      // Marks the candidate as already detected, so that no detection system has to run before the
      // search.
      frame.Set(targets.back(), ViewRange{.detected = {1, 1}});
    }
    std::vector<TargetPriorityData::PriorityData> list;
    // The first number becomes the priority of pillboxes, the second that of other buildings. With
    // a single number, other buildings have no priority at all.
    for (const auto priority : priorities)
      list.push_back({list.empty() ? TargetPriorityData::TargetType::Pillbox : TargetPriorityData::TargetType::Building,
                      priority});
    const AttackTargetSearchParams params{.Range = 20, .RangeMax = 40, .Transform = *frame.Get<Transform3D>(self)};
    EXPECT_EQ(SearchTarget(frame, self, params, list), targets[expected]);
  }
}

TEST(DetectionTest, LastsAWhileAndMissesTheInvisible) {
  FiringRange range;
  auto& frame = range.frame;
  const auto viewer = range.Place(0, "Fight/Flesh", {});
  frame.Set(viewer, ViewRange{.assetRef = Named<ViewRangeData>("Fight/Eyes")});
  const auto target = range.Place(1, "Fight/Flesh", {55, 0, 0});
  frame.Set(target, ViewRange{});
  // 1 is the team index of player 0, who owns the viewer.
  const auto isSeen = [&] { return frame.Get<ViewRange>(target)->IsDetectedBy(1); };
  EXPECT_TRUE(range.AdvanceUntil(isSeen, 1));
  // Moves the target from 55 to about 81 away. It stays detected for at least 1.5 seconds and is
  // lost within one more, so losing sight isn't immediate.
  frame.Get<Transform3D>(target)->position.z = 60;
  EXPECT_FALSE(range.AdvanceUntil([&] { return !isSeen(); }, 1.5_fp));
  EXPECT_TRUE(range.AdvanceUntil([&] { return !isSeen(); }, 1));
  frame.Get<Transform3D>(target)->position.z = 0;
  // These two effects work by being there, which is why their value can be 0.
  GiveBuff(frame, target, EffectType::Invisibility, 0);
  EXPECT_FALSE(range.AdvanceUntil(isSeen, 1));
  GiveBuff(frame, viewer, EffectType::InvisibilityDetection, 0);
  EXPECT_TRUE(range.AdvanceUntil(isSeen, 1));

  frame.Get<Transform3D>(viewer)->position.y = 4;
  GiveBuff(frame, viewer, EffectType::ViewRange, 1.5_fp);
  EXPECT_EQ(GetModifiedRadius(frame, viewer), 45);
  GiveBuff(frame, viewer, EffectType::DecreaseGreaterViewRange, 70);
  // The effect's 70 becomes the radius even though the radius was smaller before, at 45.
  EXPECT_EQ(GetModifiedRadius(frame, viewer), 70);
}

TEST(DetectionTest, ShootersAreShownUntilAWhileAfterTheirLastHit) {
  FiringRange range;
  const auto& shown = range.events.Of<EventOnSquadHighlighted>();
  const auto& hidden = range.events.Of<EventOnUnhighlighted>();
  const auto squad = range.PlaceSquad(0, {});
  for (const auto unit : range.Units(squad))
    range.frame.Set(unit, Highlightable{.assetRef = Named<HighlightableData>("Fight/Glow")});
  const auto victim = range.Place(1, "Fight/Flesh", {});
  for (const auto unit : range.Units(squad)) {
    // The three units hit half a second apart. The squad as a whole is shown once and hidden once,
    // so a later hit prolongs the showing and raises no second event.
    CreateHitEntity(range.frame, {.shooterRef = unit, .victimRef = victim});
    range.Run(0.5_fp);
  }
  range.Run(1);
  ASSERT_THAT(shown, SizeIs(1));
  ASSERT_THAT(hidden, SizeIs(1));
  EXPECT_EQ(shown[0].entityRef, squad);
  EXPECT_EQ(hidden[0].entityRef, squad);
  EXPECT_EQ(hidden[0].tick - shown[0].tick, 40);
}

TEST(DetectionTest, TheEndOfTheFightShowsItsPlaces) {
  FiringRange range;
  auto& frame = range.frame;
  // Marks are compared by position because HighlightBuilding makes new entities for them, which
  // the test has no references to.
  const auto place = [&](EntityRef entity) { return frame.Get<Transform3D>(entity)->position; };
  EntityRef points[2];
  for (std::uint8_t i = 0; i < 2; ++i)
    points[i] = range.Set(VictoryPointsDebiting{}, PlayerComponent{PlayerRef(i)},
                          TeamComponent{static_cast<std::uint8_t>(i + 1)}, Transform3D{{i, 0, 9}, {}});
  HighlightBuilding(frame, frame.Globals<Globals>().teams[0]);
  std::vector<std::tuple<FPVector3, std::int32_t, std::int32_t>> marks;
  // Keeps only view ranges that have data, which leaves out those of other entities. Three places
  // with one mark for each of the two players make six, in no fixed order.
  for (const auto [entity, view, owner, team] : frame.Filter<ViewRange, PlayerComponent, TeamComponent>())
    if (view.assetRef) marks.emplace_back(place(entity), owner.value.Index(), team.index);
  const auto own = place(GetHeadquarterPosition(frame, 1));
  const auto other = place(GetHeadquarterPosition(frame, 2));
  EXPECT_THAT(marks, ::testing::UnorderedElementsAre(
                         std::tuple(place(points[1]), 0, 1), std::tuple(place(points[1]), 1, 2), std::tuple(own, 0, 0),
                         std::tuple(own, 1, 0), std::tuple(other, 0, 0), std::tuple(other, 1, 0)));
}

TEST(DeathTest, ExplosionsHurtEnemiesAround) {
  FiringRange range;
  auto& frame = range.frame;
  const auto& deaths = range.events.Of<EventOnDeathProcessed>();
  const auto& blasts = range.events.Of<EventSelfExploded>();
  const auto own = range.Place(0, "Fight/Flesh", {5, 0, 0});
  const auto near = range.Place(1, "Fight/Flesh", {10, 0, 0});
  const auto far = range.Place(1, "Fight/Flesh", {11, 0, 0});
  CreateHitEntity(frame, {.victimRef = range.Place(0, "Fight/Bomb", {}), .initialDamage = 1});
  range.Run(1);
  // The blast reaches the enemy at 10 but not the one at 11, and spares the one of its own side at
  // 5.
  EXPECT_EQ(range.HealthOf(near), 70);
  EXPECT_EQ(range.HealthOf(far), 100);
  EXPECT_EQ(range.HealthOf(own), 100);
  ASSERT_THAT(deaths, SizeIs(1));
  EXPECT_EQ(deaths[0].deathType, DeathType::Explosive);
  EXPECT_EQ(deaths[0].deathAssetRef, Named<DeathData>("Fight/Bomb/Death"));

  const auto mine = range.PlaceSquad(0, {40, 0, 40});
  for (const auto unit : range.Units(mine)) {
    // Nobody on either side may shoot, so that the losses below come from the mines alone.
    frame.Get<Damager>(unit)->enabled = false;
    frame.Set(unit, SelfExplosive{.ExplosiveData = Named<ExplosiveData>("Fight/Mine"), .explodeOnDisband = true});
  }
  const auto enemy = range.PlaceSquad(1, {45, 0, 40});
  for (const auto unit : range.Units(enemy)) frame.Get<Damager>(unit)->enabled = false;
  // The pair of checks puts the end of the squad between 0.9 and 1.4 seconds after the start.
  EXPECT_FALSE(range.AdvanceUntil([&] { return !frame.IsValid(mine); }, 0.9_fp));
  EXPECT_TRUE(range.AdvanceUntil([&] { return !frame.IsValid(mine); }, 0.5_fp));
  // One more tick lets the hits of the blasts take effect on the enemy.
  range.Advance();
  EXPECT_LT(range.HealthOf(range.Units(enemy)[0]), 100);
  EXPECT_THAT(blasts, SizeIs(3));
  const auto& damage = frame.Resolve(TryGetStatistics(frame, PlayerRef(0))->damageByEntityType);
  // Kept as a number, since the statistics go on growing and the last check needs the earlier
  // value.
  const auto ofMine = damage.GetOrAdd(EntityType::Squad);
  EXPECT_GT(ofMine, 0) << "a mine's hits are its player's";

  const auto shot = range.PlaceSquad(0, {-40, 0, 40});
  for (const auto unit : range.Units(shot))
    frame.Set(unit, SelfExplosive{.ExplosiveData = Named<ExplosiveData>("Fight/Mine"),
                                  .explodeOnDeath = true,
                                  .explodeOnDisband = true});
  // Kills all three units at once, and each explodes on its death. That makes six blasts with the
  // three mines before.
  CreateHitEntity(frame, {.victimRef = range.Units(shot)[0], .initialDamage = 1000});
  range.Advance();
  // Starts the other way of exploding on a squad that is already dead. Without a guard against it
  // the count would go beyond six.
  frame.Set(shot, SelfExplosionDelay());
  range.Advance();
  EXPECT_THAT(blasts, SizeIs(6)) << "the dead don't explode again";

  // Placed 3 away from the enemy squad, with the body of the bomb. The killing hit has no shooter,
  // so the damage that is added can only be credited through the wreck's own player.
  const auto wreck = range.Units(range.PlaceSquad(0, {48, 0, 40}))[0];
  frame.Get<Damageable>(wreck)->assetRef = Named<DamageableData>("Fight/Bomb");
  CreateHitEntity(frame, {.victimRef = wreck, .initialDamage = 1000});
  range.Run(0.1_fp);
  EXPECT_GT(damage.GetOrAdd(EntityType::Squad), ofMine) << "and so are those of a wreck";
}

TEST(VoidZoneTest, HurtsOnceAPeriodUntilItEnds) {
  FiringRange range;
  const auto victim = range.Place(1, "Fight/Flesh", {5, 1, 0});  // where the ground of this battle is
  const auto friendly = range.Place(0, "Fight/Flesh", {});
  for (int i = 0; i < 2; ++i)  // the second one would lie on the first one
    range.frame.Signal(&ISignalSpawnVoidZone::SpawnVoidZone, PlayerRef(0), EntityRef(),
                       Named<VoidZoneData>("Fight/Fire"), FPVector3(), FP(2), FP());
  range.Run(5);
  EXPECT_EQ(range.HealthOf(victim), 70);
  EXPECT_EQ(range.HealthOf(friendly), 100);
}

TEST(VoidZoneTest, ComesLateAndSparesWhoeverLeaves) {
  FiringRange range;
  const auto victim = range.Place(1, "Fight/Flesh", {});
  range.frame.Signal(&ISignalSpawnVoidZoneDelayed::SpawnVoidZoneDelayed, PlayerRef(0), EntityRef(),
                     Named<VoidZoneData>("Fight/Fire"), FPVector3(), FP(1), FP(9), FP(1));
  // Each row moves the victim, waits and checks. Nothing happens for 0.9 seconds, the first 5 are
  // lost by 1.4, three seconds at a distance of 6 cost nothing, and the return costs 5 again.
  for (const auto& [x, seconds, health] :
       {std::array<FP, 3>{0, 0.9_fp, 100}, {0, 0.5_fp, 95}, {6, 3, 95}, {0, 1, 90}}) {
    range.frame.Get<Transform3D>(victim)->position.x = x;
    range.Run(seconds);
    EXPECT_EQ(range.HealthOf(victim), health);
  }
}

TEST(VoidZoneTest, KillsForItsPlayerButNotHisOwn) {
  // The number is both the squad's player and the kills expected for player 0: one for an enemy
  // squad, none for his own. The loss is counted for the squad's player either way.
  for (const auto victim : {1, 0}) {
    FiringRange range;
    range.PlaceSquad(victim, {});
    range.frame.Signal(&ISignalSpawnVoidZone::SpawnVoidZone, PlayerRef(0), EntityRef(),
                       Named<VoidZoneData>("Fight/Gas"), FPVector3(), FP(100), FP());
    range.Run(1);
    const auto& killer = *TryGetStatistics(range.frame, PlayerRef(0));
    EXPECT_EQ(killer.killedSquadsAmount, victim);
    EXPECT_EQ(killer.firstBloodAchieved, victim == 1);
    const auto lost = TryGetStatistics(range.frame, PlayerRef(victim))->lostSquadsById;
    EXPECT_EQ(range.frame.Resolve(lost).GetOrAdd(IdHash("rifles")), 1);
  }
}

TEST(VoidZoneTest, FrightensEnemies) {
  FiringRange range;
  const auto squad = range.PlaceSquad(1, {});
  // The squad's own player goes first. Once it retreats the condition would hold at once, and the
  // harmless zone could no longer be tested.
  for (const auto player : {1, 0}) {
    range.frame.Signal(&ISignalSpawnVoidZone::SpawnVoidZone, PlayerRef(player), EntityRef(),
                       Named<VoidZoneData>("Fight/Terror"), FPVector3(), FP(1), FP());
    EXPECT_EQ(
        range.AdvanceUntil([&] { return range.frame.Get<Squad>(squad)->activeCommand == UnitCommand::Retreat; }, 3),
        player == 0);
  }
}

TEST(DamageAreaTest, HurtsAllFromAboveInEachTickOfItsLife) {
  FiringRange range;
  const auto flesh = range.PlaceTarget({20, 0, 20});
  const auto steel = range.PlaceTarget({22, 0, 20}, "Fight/Steel");
  const auto area = range.Set(Transform3D{{20, 0, 20}, {}}, PlayerComponent{PlayerRef(1)}, TeamComponent{2},
                              Collider3D{.shape = Shape3D::Sphere(3), .layer = 1, .isTrigger = true},
                              DamageArea{.assetRef = Named<DamageAreaData>("Fight/Area")});
  // The area is gone after this second, so the checks see its whole effect: 50 on flesh but only
  // about 35 on steel, whose armour counts from above too.
  range.Run(1);
  EXPECT_EQ(range.HealthOf(flesh), 50);
  EXPECT_EQ(Round(range.HealthOf(steel)), 65);
  EXPECT_FALSE(range.frame.IsValid(area));
}

TEST(FightTest, SquadsFightToTheLastUnit) {
  FiringRange range;
  auto& frame = range.frame;
  const EntityRef squads[] = {range.PlaceSquad(0, {20, 0, -15}), range.PlaceSquad(1, {20, 0, 15})};
  // Waits until exactly one squad is left. Should both vanish in the same tick, the condition
  // never holds and the test stops here, before it picks a winner.
  ASSERT_TRUE(range.AdvanceUntil([&] { return frame.IsValid(squads[0]) != frame.IsValid(squads[1]); }));
  const std::int32_t winner = frame.IsValid(squads[0]) ? 0 : 1;
  const auto& statistics = *TryGetStatistics(frame, PlayerRef(winner));
  EXPECT_EQ(statistics.unitsKilled, 3);
  EXPECT_EQ(statistics.killedSquadsAmount, 1);
  EXPECT_THAT(range.errors, IsEmpty());
}

}  // namespace
}  // namespace game::simulation
