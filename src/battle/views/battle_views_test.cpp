#include <gmock/gmock.h>

#include <cmath>
#include <set>

#include "battle/content/engine_db.h"
#include "battle/contracts/battle_hud.h"
#include "battle/contracts/battle_input.h"
#include "battle/effects/explosion.h"
#include "battle/effects/heal_vfx.h"
#include "battle/effects/vehicle_fire.h"
#include "battle/views/buff_markers.h"
#include "battle/views/building_spot_view.h"
#include "battle/views/building_view.h"
#include "battle/views/capture_point_view.h"
#include "battle/views/corpse.h"
#include "battle/views/game_appearance.h"
#include "battle/views/resource_package_point_view.h"
#include "battle/views/select_view.h"
#include "battle/views/squad_view.h"
#include "battle/views/testing/watched_battle.h"
#include "battle/views/unit_fire_range.h"
#include "battle/views/unit_path.h"
#include "battle/views/unit_view.h"
#include "battle/views/view_helpers.h"
#include "framework/testing/test_log.h"
#include "platform/audio/mixer.h"
#include "platform/audio/sound.h"
#include "platform/lockstep/dump.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"
#include "platform/testing/test_allocations.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"
#include "platform/world/line_renderer.h"
#include "platform/world/mesh_renderer.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/players.h"
#include "simulation/model/map.h"
#include "simulation/model/markers.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/trigger_events.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/projectile.h"
#include "telemetry/analytics/battle_analytics.h"

namespace game::views {
namespace {

using namespace simulation;
using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::ElementsAreArray;
using ::testing::IsEmpty;

using Sounds = std::vector<std::string>;

// Keeps what it has been given and not yet been asked to remove.
class Hud final : public Implements<battle::IBattleHud> {
 public:
  void AddPlate(Session&, SquadView& view) override { Add("plate", view); }
  void AddPlate(Session&, BuildingView& view) override { Add("plate", view); }
  void AddPlate(Session&, CapturePointView& view) override { Add("plate", view); }
  void AddPlate(Session&, ResourcePackagePointView& view) override { Add("plate", view); }
  void AddCoverPlate(Session&, GameplayObjectView& view) override { Add("cover", view); }
  void AddDamageInfo(Session&, GameplayObjectView& view) override { Add("damage", view); }
  void AddPin(BuildingSpotView& view) override { Add("pin", view); }
  // Removing what isn't shown passes silently; only adding twice is an error.
  void RemovePlate(SquadView& view) override { shown.erase({"plate", &view}); }
  void RemovePlate(BuildingView& view) override { shown.erase({"plate", &view}); }
  void RemovePlate(CapturePointView& view) override { shown.erase({"plate", &view}); }
  void RemovePlate(ResourcePackagePointView& view) override { shown.erase({"plate", &view}); }
  void RemoveCoverPlate(GameplayObjectView& view) override { shown.erase({"cover", &view}); }
  void RemoveDamageInfo(GameplayObjectView& view) override { shown.erase({"damage", &view}); }
  void RemovePin(BuildingSpotView& view) override { shown.erase({"pin", &view}); }
  void OnCollected(ResourcePackagePointView&) override {}
  std::optional<Vector2> TryGetPlatePosition(const GameplayObjectView&) const override { return {}; }
  Ref<battle::ITargetingHighlighter> GetHighlighter(const GameplayObjectView&) const override { return {}; }
  void SetSelectionFrameVisible(bool) override {}

  // Keyed by kind and view, so one view may have a cover plate and damage info at once.
  std::set<std::pair<std::string, const Component*>> shown;

 private:
  void Add(const std::string& what, const Component& view) {
    EXPECT_TRUE(shown.emplace(what, &view).second) << view.Name() << " has a second " << what;
  }
};

class BattleViewsTest : public ::testing::Test {
 protected:
  BattleViewsTest() { TestLog::Install().Clear(); }
  // Whatever is logged during a test fails it. A test that provokes a message has to clear the log
  // itself before it ends.
  void TearDown() override { EXPECT_TRUE(TestLog::Install().Text().empty()) << TestLog::Install().Text(); }
};

// One enabled mesh is enough; a view counts as hidden only when none is left.
bool IsDrawn(const Component& view) {
  return std::ranges::any_of(view.GetComponentsInChildren<MeshRenderer>(), [](auto mesh) { return mesh->IsEnabled(); });
}

void ExpectOneViewForEachEntity(const WatchedBattle& battle) {
  // A multiset, so that two views bound to the same entity are counted as 2 instead of merging
  // into one.
  std::multiset<std::int32_t> bound;
  for (const auto& view : battle.Root()->GetComponentsInChildren<EntityView>(true))
    if (view->Entity()) bound.insert(view->Entity().index);
  for (const auto [entity, view] : battle.State().Filter<View>()) {
    // Erasing takes out all views of this entity and tells how many there were. What remains after
    // the loop is bound to an entity that is gone or should have no view.
    const auto count = bound.erase(entity.index);
    // A shell gives its view back when it strikes.
    if (count != 0 || !battle.State().Has<Projectile>(entity))
      ASSERT_EQ(count, 1) << battle.State().Find(view.asset)->Path();
  }
  ASSERT_THAT(bound, IsEmpty());
}

// With the bots' logic frozen, the tests' own squads and orders aren't mixed with new decisions of
// the bots.
void StartFighting(WatchedBattle& battle) {
  battle.RunUntil([&] { return IsInBattleState(battle.State()); });
  battle.Stage().Globals<Globals>().freezeBotLogic = true;
}

// The squad must have its view already, or this dereferences null: after AddSquad, run at least a
// frame first. The leader itself may be null.
Ref<UnitView> LeaderOf(const WatchedBattle& battle, EntityRef squad) {
  return battle.Updater().GetView<SquadView>(squad)->TryGetSquadLeader();
}

class WholeBattle : public BattleViewsTest, public ::testing::WithParamInterface<Matchup> {};

// Runs in frames of 200 ms until RunFrame returns false, with checks on the way, and then unloads
// the battle to see that neither the HUD nor the pool's root keeps a bound or unbound view.
TEST_P(WholeBattle, IsShownFaithfullyAndLeavesNothing) {
  WatchedBattle battle({.matchup = GetParam()});
  const auto hud = New<Hud>();
  BattleServices::Register<battle::IBattleHud>(hud);
  std::set<std::pair<int, int>> unseen;  // a second ago, and all the time since
  for (int frame = 1; battle.RunFrame(200ms); ++frame) {
    const auto& state = battle.State();
    for (const auto [entity, unit, range] : state.Filter<Unit, ViewRange>()) {
      const auto view = battle.Updater().GetView<UnitView>(entity);
      // The version belongs to the key because an index can be given to another entity later.
      const std::pair key(entity.index, entity.version);
      // Being detected, dying or losing the view starts the count anew. Otherwise a unit is noted
      // at each full second, and a failing insert means that it was noted a second before and not
      // seen since. One that vanishes in frame 7 is noted in frame 10 and must be hidden by frame
      // 15, which leaves it time to fade.
      if (!view || !view->IsAlive() || view->IsDetected())
        unseen.erase(key);
      else if (frame % 5 == 0 && !unseen.insert(key).second)
        ASSERT_FALSE(IsDrawn(*view)) << view->Name();
    }
    // The costlier comparisons run every 5 seconds of battle.
    if (frame % 25 != 0) continue;
    ASSERT_NO_FATAL_FAILURE(ExpectOneViewForEachEntity(battle));
    // Showing a battle must not change it, so its state has to equal that of the battle that no
    // view watches. The dumps name the difference.
    ASSERT_EQ(state.CalculateChecksum(), battle.Unwatched().CalculateChecksum())
        << CompareDumps(DumpFrame(state), DumpFrame(battle.Unwatched()));
  }
  // Without this, the check for an empty HUD below would also pass if nothing had ever been added.
  EXPECT_FALSE(hud->shown.empty());

  battle.Unload();
  EXPECT_THAT(hud->shown, IsEmpty());
  // Views that return with a delay, such as those of the dead, need time to run out.
  Frames(25, 1s);
  EXPECT_THAT(battle.Root()->GetComponentsInChildren<EntityView>(true), IsEmpty());
}

// The map's name becomes part of the test's name, so it may hold only letters, digits and
// underscores, and each map may occur once.
INSTANTIATE_TEST_SUITE_P(Maps, WholeBattle,
                         ::testing::Values(Matchup{.map = "Coastlane", .seed = 1},
                                           Matchup{.map = "ThreeBridges", .seed = 2},
                                           Matchup{.map = "RiverPort", .bots = 0, .seed = 3}),
                         [](const auto& info) { return info.param.map; });

// The look of a unit, as far as the eye can tell.
struct Look {
  explicit Look(const UnitView& view) : fires(view.GetComponentsInChildren<effects::Fire>().size()) {
    for (const auto& mesh : view.GetComponentsInChildren<MeshRenderer>()) {
      // In the unit's own space, and reduced to a length, a part's place doesn't depend on where
      // the unit stands or which way it faces. This lets two lives in different spots be compared.
      const auto place = view.GetTransform()->InverseTransformPoint(mesh->GetTransform()->Position());
      // One decimal hides small differences of pose. A mesh's first material is its own and the
      // others count as overlays; the maximum keeps an empty list from wrapping below zero.
      parts.push_back(Format("{0} at {1:F1} up {2:F1}, soot {3}, overlays {4}", mesh->Name(), Length(place),
                             mesh->GetTransform()->Up().y, mesh->Properties.Get<float>(properties::kDamageFactor),
                             std::max<std::size_t>(mesh->SharedMaterials.size(), 1) - 1));
    }
  }

  std::vector<std::string> parts;
  std::size_t fires;
};

// As if it had just shot.
void Highlight(const WatchedBattle& battle, EntityRef shooter, EntityRef shown) {
  // A unit is passed with its squad as the one shown, a building with itself.
  auto& highlight = *battle.Stage().Get<Highlightable>(shooter);
  // The time has to be the present one, because a highlight lapses by its age.
  highlight.timestamp = battle.State().Globals<Globals>().timestampSeconds;
  highlight.highlighted = true;
  highlight.entityRef = shown;
}

class ReusedView : public BattleViewsTest, public ::testing::WithParamInterface<const char*> {};

// Follows one view through selection, death, its time as a corpse and the pool, until another
// player's unit gets it. The new unit has to look as the first one did when fresh, apart from its
// owner's colour.
TEST_P(ReusedView, ShowsNothingOfItsFormerLife) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto first = battle.AddSquad(GetParam(), 0, {30, 0, -60});
  battle.RunFor(2);
  const auto view = LeaderOf(battle, first);
  // The measure for the second life, taken before anything has happened to the unit.
  const Look alive(*view);
  const auto squad = battle.Updater().GetView<SquadView>(first);
  // The squad counts its soldiers, not its own entity.
  EXPECT_TRUE(squad->IsInSquad(view->Entity()));
  EXPECT_FALSE(squad->IsInSquad(first));
  // Left selected on purpose, so that the selection would show up in the next life if it weren't
  // reset.
  squad->TrySelect(true);
  battle.RunFor(0.5f);
  ASSERT_TRUE(view->IsSelected());

  Disband(battle.Stage(), first);
  battle.RunFor(3);
  // Makes sure that death changes the look at all; otherwise the comparison at the end would prove
  // nothing.
  EXPECT_NE(Look(*view).parts, alive.parts);
  battle.RunFor(Corpse::kSeconds);
  // An inactive object shows that the view has gone back to the pool.
  ASSERT_FALSE(view->GetGameObject()->IsActive());

  // The pool hands out the views that have waited longest first.
  for (float x = -60; !view->Entity(); x += 8) {
    // Ends the search after 15 squads, at x = -60 to 52, instead of looping for ever when the view
    // never comes back.
    ASSERT_LT(x, 60);
    battle.AddSquad(GetParam(), 1, {x, 0, 60});
    battle.RunFrame();
  }
  // The new owner is an enemy in the fog, so the view must start hidden. Only the highlight makes
  // it visible, for the checks that follow.
  EXPECT_FALSE(IsDrawn(*view));
  Highlight(battle, view->Entity(), battle.State().Get<Unit>(view->Entity())->squad);
  battle.RunFor(2);
  EXPECT_TRUE(IsDrawn(*view));
  EXPECT_TRUE(view->IsAlive());
  EXPECT_FALSE(view->IsSelected());
  // A reused unit has to be one that can be hit by a click again.
  EXPECT_TRUE(view->GetComponentInChildren<BoxCollider>()->IsActiveAndEnabled());
  EXPECT_EQ(Look(*view).parts, alive.parts);
  EXPECT_EQ(Look(*view).fires, 0);
  EXPECT_EQ(view->RenderersList().front()->Properties.Get<Color>(properties::kColor),
            GameAppearance::GetOwnerColor(OwnerType::Enemy));
}

INSTANTIATE_TEST_SUITE_P(Cards, ReusedView,
                         ::testing::Values("usa_infantry", "usa_tank", "germany_tank", "usa_scout_car"),
                         [](const auto& info) { return info.param; });

// To one man in twelve red and green are one colour.
TEST_F(BattleViewsTest, SidesDifferWithoutRedAndGreen) {
  const WatchedBattle battle({});
  // Turns a colour into what is seen without telling red from green: gamma is removed, the
  // channels are mixed, and gamma is put back. Two numbers suffice, as red and green fall into one
  // channel. Pure red gives about (0.64, 0) and pure green (0.93, 0.23), which are 0.38 apart and
  // pass by brightness alone.
  const auto see = [](const Color& color) {
    const auto linear = [](float part) { return std::pow(part, 2.2f); };
    // The mix can fall below zero, as it does for pure red in the second channel, and a fractional
    // power of that is not a number.
    const auto shown = [](float light) { return std::pow(std::max(light, 0.0f), 1 / 2.2f); };
    const float red = linear(color.r), green = linear(color.g), blue = linear(color.b);
    return Vector2{shown(0.37f * red + 0.86f * green - 0.23f * blue),
                   shown(-0.01f * red + 0.04f * green + 0.97f * blue)};
  };
  using enum OwnerType;
  for (const auto colorOf :
       {&GameAppearance::GetOwnerColor, &GameAppearance::GetOwnerTypeUiColor, &GameAppearance::GetCapturePointColor})
    for (const auto [one, other] : {std::pair{Player, Ally}, {Player, Enemy}, {Ally, Enemy}})
      EXPECT_GT(Distance(see(colorOf(one)), see(colorOf(other))), 0.3f) << ToString(one) << ToString(other);
}

TEST_F(BattleViewsTest, AnEnemysMineGoesUpUnseenInTheFog) {
  WatchedBattle battle({});
  StartFighting(battle);
  // Counts all explosions in the scenes at that moment, not only those of this mine.
  const auto countBlasts = [&](int player) {
    const auto mine = battle.AddSquad("landmine", player, {30, 0, 0});
    battle.RunFor(1);
    // The mine goes off by itself in the next tick, so no one has to step on it.
    battle.Stage().Get<AutoDestructable>(mine)->LifetimeSecondsLeft = 0;
    battle.RunFor(0.5f);
    return Scenes::FindComponents<effects::Explosion>().size();
  };
  // The enemy's mine comes first: after one's own, its blast might still be there and be counted.
  EXPECT_EQ(countBlasts(1), 0);
  EXPECT_GT(countBlasts(0), 0);
}

// An unseen one would be given away.
TEST_F(BattleViewsTest, AVehicleIsHeardDrivingAndDyingAndNeverTwice) {
  WatchedBattle battle({});
  StartFighting(battle);
  Instantiate(LoadTemplate("Camera", R"({"position": [0, 50, 0], "Camera": {}})"));
  // A bank made for this test, holding just the two events that matter. The engine loops, so a
  // second start while driving would be an error.
  Mixer::LoadBank("Tanks", R"({"events": {
      "event:/Vehicles/Engine": {"loops": true, "tracks": [{}]}, "event:/Deaths/Vehicle": {"tracks": [{}]}}})");
  Sounds heard;
  const auto starts =
      Sound::Starts().Subscribe([&](const std::string& path, const Vector3&) { heard.push_back(path); });
  for (const int player : {0, 1}) {
    const FPVector3 start{24, 0, player == 0 ? -60 : 60};
    // The destination lies 24 m to the side, so the tank drives as soon as it exists.
    const auto squad =
        InstantiateUnitSquad(battle.Stage(), {AssetIdOf("Battle/Units/usa_tank/Squad")},
                             {.player = PlayerRef(player), .position = start, .destination = {0, 0, start.z}});
    battle.RunFor(2);
    // The exchange empties the list for the next step. Comparing the whole list also finds a sound
    // that was started twice.
    EXPECT_THAT(std::exchange(heard, {}), ElementsAreArray(player == 0 ? Sounds{"event:/Vehicles/Engine"} : Sounds{}));
    const auto leader = battle.State().Get<Squad>(squad)->leader;
    // Far more damage than a tank can take, so a single hit kills it.
    CreateHitEntity(battle.Stage(), {.victimRef = leader, .initialDamage = 9000, .penetration = 9000});
    battle.RunFor(2);
    EXPECT_THAT(std::exchange(heard, {}), ElementsAreArray(player == 0 ? Sounds{"event:/Deaths/Vehicle"} : Sounds{}));
  }
  // The bank outlives the battle and would otherwise stay loaded for the tests that follow.
  Mixer::UnloadBank("Tanks");
}

TEST_F(BattleViewsTest, WhatIsRepairedGlowsUntilItIsWhole) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto tank = battle.AddSquad("usa_tank", 0, {0, 0, -68});
  auto& health = *battle.Stage().Get<Damageable>(battle.Stage().Get<Squad>(tank)->leader);
  // At a tenth of its health the tank has so much to regain that it is still under repair at the
  // end of the test, ten seconds later.
  health.health = MaxHealth(health) / 10;
  const auto isGlowing = [] { return !Scenes::FindComponents<effects::HealVFX>().empty(); };
  battle.RunUntil(isGlowing);
  // As if the squad's view had shown the sign in a former life, and been hidden at its end.
  const auto signs = battle.Updater().GetView<SquadView>(tank)->GetComponentInChildren<UIBuffView>();
  battle.RunFor(1);
  EXPECT_TRUE(signs->GetComponentInChildren<ObjectRenderer>());
  // Hides the sign by hand and initializes it again for the same squad; it has to come back
  // although the object was left inactive.
  signs->GetGameObject()->SetActive(false);
  signs->Init(tank);
  battle.RunFor(1);
  EXPECT_TRUE(signs->GetComponentInChildren<ObjectRenderer>());
  // The glow must last without a gap, so it is asked for each second and not only at the end.
  for (int second = 0; second < 8; ++second) {
    battle.RunFor(1);
    EXPECT_TRUE(isGlowing()) << second;
  }
}

TEST_F(BattleViewsTest, NothingShowsTheWayOfAnEnemyInTheFog) {
  WatchedBattle battle({});
  StartFighting(battle);
  // Walks from x = 30 towards 0, so the end of a line that follows the soldier moves to smaller x.
  const auto squad = InstantiateUnitSquad(battle.Stage(), {AssetIdOf("Battle/Units/germany_infantry/Squad")},
                                          {.player = PlayerRef(1), .position = {30, 0, 60}, .destination = {0, 0, 60}});
  battle.RunFor(1);
  const auto soldier = LeaderOf(battle, squad);
  // Makes the enemy visible for now, so that the marks and the line have something to follow.
  Highlight(battle, soldier->Entity(), squad);
  battle.RunFor(0.5f);
  soldier->GetSelectView()->ShowAttackMark();
  auto& health = *battle.Stage().Get<Damageable>(soldier->Entity());
  health.health = MaxHealth(health) / 4;
  // The damage is next to nothing; the hit is there for its fire, on a soldier already weakened to
  // a quarter.
  CreateHitEntity(battle.Stage(), {.victimRef = soldier->Entity(), .initialDamage = 1, .damageType = DamageType::Fire});
  const auto original = Assets::Load<UnitPath>("Views/Marks/Path");
  original.Wait();
  const auto line = Instantiate(original.Result());
  // From the root of the battle to the soldier, whose position makes the last point.
  line->Show(UnitPath::State::Attack, battle.Root()->GetTransform(), {}, soldier);
  const auto end = [&] { return line->GetComponent<LineRenderer>()->Positions.back().x; };
  const auto countMarks = [&] { return soldier->GetComponentsInChildren<PoolGameObject>().size(); };
  const auto seen = end();
  battle.RunFor(0.3f);
  // The attack mark and the fire, both taken from a pool and hung below the soldier.
  EXPECT_EQ(countMarks(), 2);
  EXPECT_LT(end(), seen);

  // Back into the fog: the marks have to go, and the line must stop at the last place seen, since
  // following on would betray the way.
  battle.Stage().Get<Highlightable>(soldier->Entity())->highlighted = false;
  battle.RunFor(0.4f);
  EXPECT_EQ(countMarks(), 0);
  const auto last = end();
  battle.RunFor(0.3f);
  EXPECT_EQ(end(), last);
}

TEST_F(BattleViewsTest, FireGlowsOnWhomItBurns) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto first = battle.AddSquad("usa_infantry", 0, {-10, 0, -68});
  const auto second = battle.AddSquad("usa_infantry", 0, {10, 0, -68});
  battle.RunFor(1);
  // Sets a weakened leader on fire with a hit of 1. Both squads live through this, so their views
  // can be asked again later.
  const auto burn = [&](EntityRef squad, EffectType type) {
    const auto leader = battle.State().Get<Squad>(squad)->leader;
    auto& health = *battle.Stage().Get<Damageable>(leader);
    health.health = MaxHealth(health) / 4;
    CreateHitEntity(battle.Stage(),
                    {.victimRef = leader, .initialDamage = 1, .damageType = DamageType::Fire, .effectType = type});
    battle.RunFor(0.5f);
  };
  // A glow is an additional material on a mesh, so more than one material means that it is lit.
  const auto isGlowing = [&](EntityRef squad) {
    return std::ranges::any_of(LeaderOf(battle, squad)->GetComponentsInChildren<MeshRenderer>(),
                               [](auto mesh) { return mesh->SharedMaterials.size() > 1; });
  };
  burn(first, EffectType::ThermiteMixture);
  EXPECT_TRUE(isGlowing(first));
  // The glow of the thermite is over after three seconds, which makes the first squad a dark
  // witness for the end of the test.
  battle.RunFor(3);
  EXPECT_FALSE(isGlowing(first));
  burn(second, EffectType::None);
  EXPECT_TRUE(isGlowing(second));
  // The second squad burns already. New thermite has to leave its glow on and must not light the
  // squad that was hit before.
  burn(second, EffectType::ThermiteMixture);
  EXPECT_TRUE(isGlowing(second));
  EXPECT_FALSE(isGlowing(first));
}

// A player who reconnects hasn't heard of its beginning.
TEST_F(BattleViewsTest, ABuildingThatIsBecomingAnotherOneFinishes) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto building = InstantiateBuilding(battle.Stage(), {AssetIdOf("Battle/Buildings/usa/Watchtower")},
                                            {30, 0, -60}, {}, PlayerRef(0));
  // Written into the entity before its view exists, so the view has to learn of the rebuilding
  // from the state alone.
  battle.Stage().Set(building, BuildingReconstructionComponent{{AssetIdOf("Battle/Buildings/germany/Watchtower")}, 2});
  battle.RunFrame();
  const auto view = battle.Updater().GetView<BuildingView>(building);
  EXPECT_TRUE(view->IsReconstructing());
  // Right in its first frame the view shows how far the work has come, instead of starting from
  // nothing.
  EXPECT_NEAR(view->BuildProgress(), 0.8f, 0.05f);
  battle.RunFor(3);
  EXPECT_FALSE(view->IsReconstructing());
  // The same view goes on with the data of the new building.
  EXPECT_EQ(view->BuildingData()->id.id, "germany_watchtower");
}

// Nor of the first shot.
TEST_F(BattleViewsTest, WhoGoesOnShootingFromTheFogIsSeen) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto squad = battle.AddSquad("germany_tank", 1, {30, 0, 60});
  const auto tower = InstantiateBuilding(battle.Stage(), {AssetIdOf("Battle/Buildings/germany/Watchtower")},
                                         {-30, 0, 60}, {}, PlayerRef(1));
  const auto tank = battle.State().Get<Squad>(squad)->leader;
  // Set before the first frame, so the views come into being with the highlight already on.
  Highlight(battle, tank, squad);
  Highlight(battle, tower, tower);
  // Nobody shoots again and nobody clears the highlight: after one second it still shows both, and
  // four seconds later it has run out by itself.
  for (const bool isSeen : {true, false}) {
    battle.RunFor(isSeen ? 1 : 4);
    for (const auto shooter : {tank, tower})
      EXPECT_EQ(battle.Updater().GetView<GameplayObjectView>(shooter)->IsVisibleOnMap(), isSeen);
  }
}

TEST_F(BattleViewsTest, MotionIsEvenBetweenTicks) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto squad =
      InstantiateUnitSquad(battle.Stage(), {AssetIdOf("Battle/Units/usa_tank/Squad")},
                           {.player = PlayerRef(0), .position = {24, 0, -60}, .destination = {24, 0, -20}});
  // Time to get up to speed, since the steps of a tank that is still accelerating would differ
  // anyway.
  battle.RunFor(3, 7ms);
  const auto tank = LeaderOf(battle, squad)->GetTransform();
  std::vector<float> steps;
  while (steps.size() < 40) {
    const auto before = tank->Position();
    // Short frames, so that a view which moved only with the ticks would stand still in some of
    // them.
    battle.RunFrame(7ms);
    steps.push_back(Distance(before, tank->Position()));
  }
  // Compares the smallest step with the largest. A single frame without motion makes the minimum 0
  // and fails.
  EXPECT_GT(std::ranges::min(steps), 0.7f * std::ranges::max(steps));
}

// Where inputs are late, the news of a hit is too: the soldier has walked on by then, and the shell flown on.
TEST_F(BattleViewsTest, WhatEndsWhileInputsAreLateEndsWhereItIsSeen) {
  WatchedBattle battle({.isOnline = true});
  StartFighting(battle);
  const auto squad =
      InstantiateUnitSquad(battle.Stage(), {AssetIdOf("Battle/Units/usa_infantry/Squad")},
                           {.player = PlayerRef(0), .position = {24, 0, -60}, .destination = {24, 0, -20}});
  battle.RunFor(3, 16ms);
  const auto soldier = LeaderOf(battle, squad);
  // Made by hand, with its flight set below: it falls from 6 m at 20 m per second, so it needs 0.3
  // s to the ground.
  const auto shell = battle.Stage().Create(AssetRef<EntityPrototype>{AssetIdOf("Battle/Weapons/Shell")});
  battle.Stage().Get<Transform3D>(shell)->position = {34, 6, -60};
  auto& flight = *battle.Stage().Get<Projectile>(shell);
  flight.unit = battle.AddSquad("usa_tank", 0, {0, 0, -68});
  flight.kinematicBody.Velocity = {0, -20, 0};
  // Gives the shell its view while inputs still arrive; it has sunk by about 2 m and is still in
  // the air.
  battle.RunFor(0.1f, 16ms);
  const auto shellView = battle.Updater().GetView(shell)->GetTransform();

  // From here on no inputs are confirmed, and what is seen is the prediction: the soldier walks
  // on, and the shell must wait at the ground. Falling on for 0.8 s, it would be 16 m lower.
  battle.HoldInputs(true);
  const auto start = soldier->GetTransform()->Position();
  battle.RunFor(0.8f, 16ms);
  const auto end = soldier->GetTransform()->Position();
  EXPECT_GT(Distance(start, end), 0.8f);
  EXPECT_NEAR(shellView->Position().y, 0, 0.3f);

  // The hit comes from the time before the delay, when the soldier was further back on his way.
  CreateHitEntity(battle.Stage(), {.victimRef = soldier->Entity(), .initialDamage = 9000, .penetration = 9000});
  battle.HoldInputs(false);
  battle.RunFor(1, 16ms);
  EXPECT_FALSE(soldier->IsAlive());
  // He has to fall where he was last seen, and not jump back to where the hit met him.
  EXPECT_LT(Distance(end, soldier->GetTransform()->Position()), 0.2f);
  EXPECT_FALSE(battle.State().Exists(shell));
}

TEST_F(BattleViewsTest, WhileInputsAreLateAShellWaitsOnlyWhereItCanHit) {
  // A standing fence stops the shell at its top, 1.2 m up. A fallen fence, or a shell that ignores
  // obstacles above the mill, lets it down to the ground.
  const struct {
    std::string name;
    bool hasFallen, fliesThrough;
    float height;
  } cases[] = {{"mill fence", false, false, 1.2f}, {"mill fence", true, false, 0}, {"mill", false, true, 0}};
  for (const auto& [name, hasFallen, fliesThrough, height] : cases) {
    WatchedBattle battle({.matchup = {.map = "ThreeBridges"}, .isOnline = true});
    StartFighting(battle);
    const auto& colliders = battle.State().Find(battle.State().Setup<RuntimeConfig>().Map)->geometry.colliders;
    // Colliders are known by their index in the map, so the distance from the first one serves as
    // the key of the damaged prop.
    const auto below = std::ranges::find(colliders, name, &lockstep::StaticCollider::name);
    if (hasFallen)
      TrySendPropDamagedEvent(battle.Stage(), {.staticCollider = static_cast<std::int32_t>(below - colliders.begin())},
                              EntityRef(), {});
    const auto shell = battle.Stage().Create(AssetRef<EntityPrototype>{AssetIdOf("Battle/Weapons/Shell")});
    // Straight above the middle of the obstacle. From 16 m at 20 m per second the ground is
    // reached after 0.8 s, well within the 1 s that the test runs.
    battle.Stage().Get<Transform3D>(shell)->position = {below->position.x, 16, below->position.z};
    auto& flight = *battle.Stage().Get<Projectile>(shell);
    flight.unit = battle.AddSquad("usa_tank", 0, {0, 0, -68});
    flight.ignoreViewObstacles = fliesThrough;
    flight.kinematicBody.Velocity = {0, -20, 0};
    battle.RunFor(0.1f, 16ms);
    const auto view = battle.Updater().GetView(shell)->GetTransform();
    // Held only after the shell has its view, so nearly the whole fall is seen without confirmed
    // inputs.
    battle.HoldInputs(true);
    battle.RunFor(0.9f, 16ms);
    EXPECT_NEAR(view->Position().y, height, 0.3f) << name << (hasFallen ? ", fallen" : "");
  }
}

TEST_F(BattleViewsTest, ABodyLiesAcrossTheScreen) {
  WatchedBattle battle({});
  // Looks down at a slant along z, so x runs across the screen and z up it.
  GameObject::Create("Camera")->AddComponent<Camera>()->GetTransform()->SetRotation(LookRotation({0, -1, 1}));
  StartFighting(battle);
  // Once standing, with the destination at the start, and once walking 40 m along z, where a body
  // that kept its heading would lie along the line of sight.
  for (const int way : {0, 40}) {
    const auto squad =
        InstantiateUnitSquad(battle.Stage(), {AssetIdOf("Battle/Units/usa_infantry/Squad")},
                             {.player = PlayerRef(0), .position = {24, 0, -60}, .destination = {24, 0, way - 60}});
    battle.RunFor(2, 16ms);
    const auto soldier = LeaderOf(battle, squad);
    CreateHitEntity(battle.Stage(), {.victimRef = soldier->Entity(), .initialDamage = 9000, .penetration = 9000});
    battle.RunFor(1, 16ms);
    EXPECT_FALSE(soldier->IsAlive());
    // Below 0.7 the body is turned more than about 45 degrees away from the z axis, to either
    // side.
    EXPECT_LT(std::abs(soldier->GetTransform()->Forward().z), 0.7f) << "after " << way << " m";
  }
}

TEST_F(BattleViewsTest, ASelectionIsSeenInTheNextFrameAlsoWhilePaused) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto squad = battle.AddSquad("usa_infantry", 0, {30, 0, -60});
  battle.RunFor(1, 7ms);
  const auto view = battle.Updater().GetView<SquadView>(squad);
  // While paused no tick can carry the news, so the view has to show the selection by itself.
  for (const bool isPaused : {false, true}) {
    RunningGame()->SetPaused(isPaused);
    for (const bool isSelected : {true, false}) {
      isSelected ? view->TrySelect(true) : view->TryDeselect();
      // A single frame is all that the selection gets to show, both on and off.
      battle.RunFrame(7ms);
      EXPECT_EQ(LeaderOf(battle, squad)->IsSelected(), isSelected);
    }
  }
}

// Stands in for the input with a selection that never changes. Only what the ring needs is filled
// in, so events must not be asked of it.
class OneSelectedSquad final : public Implements<battle::IBattleInput> {
 public:
  explicit OneSelectedSquad(Ref<SquadView> squad) : _squads{squad} {}

  const std::vector<Ref<SquadView>>& SelectedSquads() const override { return _squads; }
  Ref<BuildingView> SelectedBuilding() const override { return nullptr; }
  void OnSquadDied(Ref<SquadView>) override {}
  void KeepSquads() override {}

 private:
  battle::InputEventBus& Bus() const override { return *_bus; }

  const std::vector<Ref<SquadView>> _squads;
  const std::unique_ptr<battle::InputEventBus> _bus;
};

// Soldiers shoot further out of the windows of a house.
TEST_F(BattleViewsTest, TheRingShowsHowFarASquadShootsNow) {
  WatchedBattle battle({});
  StartFighting(battle);
  // The first cover that the map has will do; the squad starts 12 m beside it.
  const auto [house, cover, place] = *battle.State().Filter<Cover, Transform3D>().begin();
  const auto squad = battle.AddSquad("usa_infantry", 0, ToVector3(place.position) + Vector3{12, 0, 0});
  battle.RunFrame();
  const auto view = battle.Updater().GetView<SquadView>(squad);
  // The squad has to be selected both for whoever asks the input and in its own view.
  BattleServices::Register<battle::IBattleInput>(New<OneSelectedSquad>(view));
  view->TrySelect(true);

  const auto expectRange = [&](bool isInside) {
    // Entering and leaving take the soldiers a while, so this waits for the state and then leaves
    // the ring 5 seconds to follow.
    ASSERT_TRUE(battle.RunUntil([&] { return battle.State().Get<Coverable>(squad)->isInCover == isInside; }));
    battle.RunFor(5);
    const auto leader = LeaderOf(battle, squad);
    const auto ring = leader->GetComponentInChildren<UnitRadiusDynamicRenderer>();
    // The ring is drawn around the leader and its first point lies on the x axis, so x is the
    // radius. It must equal the range that the simulation itself uses at this moment.
    EXPECT_EQ(ring->GetComponentInChildren<LineRenderer>()->Positions.front().x,
              GetMainFireRange(battle.State(), leader->Entity()));
  };
  // Outside, inside and outside again, so that a ring which only ever grows would fail.
  expectRange(false);
  InCoverCommand in;
  in.selected = {squad};
  in.coverEntity = house;
  in.Execute(battle.Stage(), PlayerRef(0));
  expectRange(true);
  OutOfCoverCommand out;
  out.selected = {squad};
  out.Execute(battle.Stage(), PlayerRef(0));
  expectRange(false);
}

TEST_F(BattleViewsTest, WhoFightsOnHisWayIsSeenToFight) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto squad = battle.AddSquad("usa_tank", 0, {0, 0, -62});
  battle.AddSquad("germany_infantry", 1, {0, 0, -14});
  // The tank has a destination beyond the enemy and may shoot on its way, so it fights without an
  // order to attack.
  MoveTo(battle.Stage(), squad, {.target = {0, 0, 0}, .attackAllowed = true});
  battle.RunFrame();
  const auto view = battle.Updater().GetView<SquadView>(squad);
  EXPECT_FALSE(view->IsArming());
  // The time of the last shot is above zero only once the squad has fired.
  battle.RunUntil([&] { return battle.State().Get<Squad>(squad)->lastFireTime > 0; });
  EXPECT_TRUE(view->IsArming());
}

TEST_F(BattleViewsTest, ASquadIsNeverWithoutALeader) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto squad = battle.AddSquad("usa_infantry", 0, {30, 0, -60});
  battle.RunFor(1, 7ms);
  const auto first = LeaderOf(battle, squad)->Entity();
  // Killed in the state itself, without a hit, so the squad still has to find a new leader in a
  // later tick.
  battle.Stage().Get<Unit>(first)->isAlive = false;
  // Checks each frame for as long as the dead leader's entity exists, since a gap could be as
  // short as one frame.
  while (battle.State().IsValid(first)) {
    battle.RunFrame(7ms);
    ASSERT_TRUE(LeaderOf(battle, squad));
  }
  EXPECT_NE(LeaderOf(battle, squad)->Entity(), first);
}

// Whoever comes back into a battle may find it in that tick.
TEST_F(BattleViewsTest, ASquadIsFirstSeenInTheTickOfItsDeath) {
  WatchedBattle battle({});
  StartFighting(battle);
  const auto squad = battle.AddSquad("usa_tank", 0, {30, 0, -60});
  // A tank squad has just this one unit. Killing it before the first frame makes the squad's view
  // appear when the squad is already dead.
  battle.Stage().Get<Unit>(battle.State().Get<Squad>(squad)->leader)->isAlive = false;
  battle.RunUntil([&] { return battle.Updater().GetView<SquadView>(squad) != nullptr; }, 7ms);
  EXPECT_FALSE(battle.State().Get<Squad>(squad)->isAlive);
  // Runs on to see that the view copes with its own end; an error would be logged and fail the
  // test afterwards.
  battle.RunFor(1);
}

TEST_F(BattleViewsTest, SkinsChangeTheModelOrItsCoat) {
  WatchedBattle battle({.wearsSkins = true});
  TestLog::Install().Clear();  // a skin that only repaints has no model, which the look-up notes
  StartFighting(battle);
  const auto own = battle.AddSquad("usa_tank", 0, {30, 0, -60});
  // One squad gets another model and the other keeps its model and gets a coat, which shows as a
  // property of the first renderer.
  const auto enemy = battle.AddSquad("germany_tank", 1, {30, 0, 60});
  battle.RunFrame();
  const auto coat = [&] {
    return LeaderOf(battle, enemy)->RenderersList().front()->FindProperty(PropertyId("_CoatColor"));
  };
  // Skins arrive some frames after the unit, so both are waited for.
  ASSERT_TRUE(battle.RunUntil([&] { return LeaderOf(battle, own)->GetComponentInChildren<UnitSkin>() && coat(); }));
  EXPECT_EQ(LeaderOf(battle, own)->GetComponentInChildren<UnitSkin>()->Name(), "usa_tank_winter");
  // The weapon slots have to be found again in the new model.
  EXPECT_EQ(LeaderOf(battle, own)->WeaponSlotsHolder().size(), 2);
  // Dressing a unit late must not make it visible: the enemy is still in the fog.
  EXPECT_FALSE(IsDrawn(*LeaderOf(battle, enemy)));
}

TEST_F(BattleViewsTest, AWholeSquadWearsItsCoat) {
  WatchedBattle battle({.wearsSkins = true});
  TestLog::Install().Clear();
  StartFighting(battle);
  std::vector<EntityRef> squads;
  for (const std::string nation : {"usa_", "germany_"})
    for (const auto* const kind : {"infantry", "machine_gun", "rocket_team", "anti_tank_gun"})
      squads.push_back(battle.AddSquad(nation + kind, 0, {-40 + 8.0f * static_cast<float>(squads.size()), 0, -50}));
  // One coated renderer is enough for a unit. The list may hold null entries, which are passed
  // over.
  const auto wearsCoat = [&](EntityRef unit) {
    const auto view = battle.Updater().GetView<UnitView>(unit);
    return view && std::ranges::any_of(view->RenderersList(), [](const auto& renderer) {
             return renderer && renderer->FindProperty(PropertyId("_CoatColor"));
           });
  };
  battle.RunFor(1);
  for (const auto squad : squads) {
    int units = 0;
    for (const auto [entity, unit] : battle.State().Filter<Unit>()) {
      // Every soldier of the squad is asked, not just the leader, and the gun of a crew as well
      // where it is a unit.
      if (unit.squad != squad) continue;
      ++units;
      EXPECT_TRUE(wearsCoat(entity)) << battle.Updater().GetView<UnitView>(entity)->Name();
    }
    // A squad without units would otherwise pass unnoticed.
    EXPECT_GT(units, 0);
  }
}

TEST_F(BattleViewsTest, EachPlayersUnitsWearHisOwnSkins) {
  WatchedBattle battle(
      {.matchup = {.map = "ThreeBridges",
                   .generals = {"usa_general_scout", "usa_general_supply", "usa_general_air", "germany_general_sky"}},
       .wearsSkins = true});
  TestLog::Install().Clear();
  StartFighting(battle);
  std::vector<EntityRef> tanks;
  for (int player = 0; player < 4; ++player)
    tanks.push_back(battle.AddSquad("usa_tank", player, {-24 + 16.0f * static_cast<float>(player), 0, -60}));
  // Includes inactive objects, because a tank that the local player doesn't see still has its
  // skin.
  const auto skinOf = [&](EntityRef tank) { return LeaderOf(battle, tank)->GetComponentInChildren<UnitSkin>(true); };
  battle.RunFrame();
  const auto hasSkin = [&](EntityRef tank) { return static_cast<bool>(skinOf(tank)); };
  ASSERT_TRUE(battle.RunUntil([&] { return std::ranges::all_of(tanks, hasSkin); }));
  std::vector<std::string> skins;
  for (const auto tank : tanks) skins.push_back(skinOf(tank)->Name());
  // In the order of the players: the first two wear the winter skin, the others the plain one,
  // although all four use the same card.
  EXPECT_THAT(skins, ElementsAre("usa_tank_winter", "usa_tank_winter", "usa_tank", "usa_tank"));
  EXPECT_EQ(battle.Updater().GetView<SquadView>(tanks.front())->GetUnitsSkin(), "usa_tank_winter");

  // The view of a tank in snowfall goes to a player whose tanks have none.
  const auto view = LeaderOf(battle, tanks.front());
  const auto hasSnowfall = [&] { return view->GetTransform()->Find("Snowflakes") != nullptr; };
  // Makes sure that there is something to leave behind before the view changes hands.
  EXPECT_TRUE(hasSnowfall());
  Disband(battle.Stage(), tanks.front());
  battle.RunFor(Corpse::kSeconds + 3);
  // Adds tanks of the third player until the pool gives him this view, and gives up after 15.
  for (float x = -60; !view->Entity(); x += 8) {
    ASSERT_LT(x, 60);
    battle.AddSquad("usa_tank", 2, {x, 0, 60});
    battle.RunFrame();
  }
  battle.RunFor(1);
  EXPECT_FALSE(hasSnowfall());
}

// A client that reconnects makes all views anew, and its statistics go on.
TEST_F(BattleViewsTest, CapturePointsAreCountedOnce) {
  // The statistics outlive the battle. Were the views to count their points again, the second
  // round would find 6 and 8 instead of 3 and 4.
  for (int i = 0; i < 2; ++i) {
    WatchedBattle battle({});
    StartFighting(battle);
    const auto& points = BattleAnalytics::BattleStats().capturedStat;
    EXPECT_EQ(points.strategyPoints.total, 3);
    EXPECT_EQ(points.resourcePoints.total, 4);
  }
}

TEST_F(BattleViewsTest, EveryPrototypesTemplateLoads) {
  const WatchedBattle battle({});
  // Assets of other kinds are passed over; for an entity view, a template that can't be loaded
  // throws.
  for (const auto* const asset : battle::EngineDB::Assets().All())
    if (const auto* const view = AssetAs<EntityViewAsset>(asset)) EXPECT_NO_THROW(battle.Updater().TemplateOf(*view));
}

TEST_F(BattleViewsTest, AMissingTemplateIsNamedOnce) {
  const WatchedBattle battle({});
  EntityViewAsset lost;
  lost.address = "Views/Lost";
  const EntityViewPool::Settings settings;
  // A pool of its own, so the missing template leaves no trace in the battle's pool.
  const auto pool = New<EntityViewPool>(battle.Updater(), settings);
  EXPECT_FALSE(pool->Take(lost));
  EXPECT_THAT(TestLog::Install().Text(), ::testing::HasSubstr("Views/Lost"));
  TestLog::Install().Clear();
  // Fails as before, but silently: the log was cleared just above, and the end of the test expects
  // it to be empty.
  EXPECT_FALSE(pool->Take(lost));
}

class ViewAllocations : public AllocationTest {};

TEST_F(ViewAllocations, AFightAsksForNoMemoryOnceThePoolsAreWarm) {
  WatchedBattle battle({});
  StartFighting(battle);
  // Keeps victory points from ending the battle during the long run.
  battle.Stage().Globals<Globals>().freezeVictoryPoints = true;
  float x = -30;
  for (const auto* const card :
       {"usa_infantry", "germany_infantry", "germany_tank", "usa_scout_car", "usa_rocket_team"}) {
    // Five pairs of squads from x = -23 to 5, facing each other at 14 m, close enough to fight
    // from the start.
    battle.AddSquad(card, 0, {x += 7, 0, 38});
    battle.AddSquad(card, 1, {x, 0, 52});
  }
  const auto fight = [&](int frames) {
    while (frames-- > 0) {
      // Health is filled up before each frame, so the fight goes on with the same units.
      for (auto [entity, damageable] : battle.Stage().Filter<Damageable>()) damageable.health = MaxHealth(damageable);
      battle.RunFrame(50ms);
    }
  };
  // At 50 ms a frame this is 200 seconds of battle, in which the pools grow to what such a fight
  // needs.
  fight(4000);
  // Neither the simulation's own needs are counted, nor the mixer's for each sound.
  for (const auto& emitter : battle.Root()->GetComponentsInChildren<SoundEmitter>(true)) Destroy(emitter);
  // One frame lets the destruction take effect before counting begins.
  fight(1);
  int ofTicks = 0;
  // Sums up what is requested inside the ticks: from 100 at the start of a tick to 130 at its end
  // adds 30. Subtracting this from the total leaves the views' share.
  battle.AroundTicks([&] { ofTicks -= s_allocations; }, [&] { ofTicks += s_allocations; });
  int asked = 1;  // Now and then a volley still needs one bullet or explosion more than any before it.
  // Up to 40 rounds of 20 seconds each. The first round without a request ends the loop and
  // passes; the start value only lets the loop begin.
  for (int i = 0; i < 40 && asked > 0; ++i) {
    const auto before = s_allocations - ofTicks;
    fight(400);
    asked = s_allocations - ofTicks - before;
  }
  EXPECT_EQ(asked, 0);
}

}  // namespace
}  // namespace game::views
