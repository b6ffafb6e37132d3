// The parts of the HUD that tell about the battle: plates, the score, notifications and the minimap.
#include <gmock/gmock.h>

#include <algorithm>
#include <set>
#include <string>

#include "battle/camera/home_camera_controller.h"
#include "battle/camera/plane_targeting_util.h"
#include "battle/contracts/current_action.h"
#include "battle/contracts/team_signals.h"
#include "battle/hud/troops_list.h"
#include "battle/input/input_controller.h"
#include "battle/minimap/ui_minimap_widget.h"
#include "battle/notifications/default_notification_visualizer.h"
#include "battle/notifications/notification_adapter.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "battle/plates/battle_plates.h"
#include "battle/plates/damaged_effect.h"
#include "battle/plates/info_plates.h"
#include "battle/plates/plate_spacing.h"
#include "battle/plates/ui_building_construction_widget.h"
#include "battle/plates/ui_cover_panel_item.h"
#include "battle/plates/ui_squad_effect_status_updater.h"
#include "battle/plates/ui_squad_shield_item.h"
#include "battle/views/building_spot_view.h"
#include "battle/views/game_appearance.h"
#include "client/testing/battle_journey.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/scenes.h"
#include "platform/ui/image.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/pointer.h"
#include "platform/world/camera.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/commands.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/custom_hit.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using lockstep::EntityRef;
using lockstep::FPVector3;
using lockstep::PlayerRef;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Not;
using ::testing::SizeIs;

// For components that a scene has once: it takes the first one found, and at(0) makes a missing
// one fail here and not at some later use.
template <class T>
Ref<T> The() {
  return Scenes::FindComponents<T>().at(0);
}

// Corners 0 and 2 lie opposite each other, so their mean is the middle: (10, 20) and (30, 60) give
// (20, 40). Mirroring the object swaps its corners but keeps the mean, which the minimap test
// relies on.
Vector2 ScreenPointOf(Ref<SceneObject> object) {
  const auto corners = object->GetComponent<RectTransform>()->WorldCorners();
  return {(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2};
}

// The tests arrange a battle by writing to Stage(), read the outcome from Frame(), and act as the
// player does, with pointer and keys. They then compare what the screen shows with the commands
// that were sent. Both take time to follow, hence the waits between a change and a look at it.
class PlatesJourney : public BattleJourney {
 protected:
  static constexpr PlayerRef kPlayer{0};

  void Begin(battle::BattleMode mode = battle::BattleMode::AiMode1X1, const std::string& map = "Coastlane") {
    StartBattle(mode, map);
    Until([] { return views::IsInBattleState(Frame()); }, "the fight");
    // Bots that went on thinking could add squads and orders of their own to those that the tests
    // count.
    Stage().Globals<simulation::Globals>().freezeBotLogic = true;
  }

  template <class T>
  static Ref<T> ViewOf(EntityRef entity) {
    return BattleServices::Get<views::PooledEntityViewUpdater>()->GetView<T>(entity);
  }

  // The destination is the place itself, so the squad stays where it was put and doesn't walk off.
  static EntityRef Put(const std::string& card, PlayerRef player, FPVector3 place) {
    return simulation::InstantiateUnitSquad(Stage(), {lockstep::AssetIdOf("Battle/Units/" + card + "/Squad")},
                                            {.player = player, .position = place, .destination = place});
  }

  // The minimap hears nothing of what is put onto the stage between two ticks.
  void Resync() {
    Wait(100ms);
    // The wait before this lets what was just put reach a tick and so the snapshot. Restoring the
    // game to its own snapshot leaves the battle where it was, but makes those who follow it take
    // in the whole state.
    Game().Restore(Game().Snapshot());
    Wait(400ms);
  }

  // Plates are found by their place on the screen, so a look ends with a wait; a position read
  // before the camera and the plates have settled would send the next click astray.
  void LookAt(FPVector3 place) {
    camera::HomeCameraController::Instance()->LookAt(lockstep::ToVector3(place), true, true);
    Wait(300ms);
  }

  // Goes from the entity to its view and from there to the plate. The view is dereferenced, so a
  // squad that was only just put needs a wait first, which LookAt gives.
  static Ref<plates::ShieldItem> PlateOf(EntityRef entity) {
    return The<plates::BattlePlates>()->Find(*ViewOf<views::GameplayObjectView>(entity));
  }

  static FPVector3 PlaceOf(EntityRef entity) { return Frame().Get<lockstep::Transform3D>(entity)->position; }

  // Where the ray through the middle of the screen meets the default plane. value() throws if the
  // ray misses it, as it would for a camera that looks above the horizon.
  static Vector3 ViewCentre() {
    const auto ray = Camera::Main()->ViewportPointToRay({0.5f, 0.5f});
    return ray.GetPoint(Plane().Raycast(ray).value());
  }
};

// The steps build on each other: the gun that is selected by its plate is the one that attacks and
// then deploys, and the commands are counted from the start of the battle, so a step put in
// between can change the numbers further down.
TEST_F(PlatesJourney, PlatesSelectDeployAndAttack) {
  Begin();
  const auto points = Frame().Globals<simulation::Globals>().teams[0].state.victoryPoints;
  // The score is rounded up, so 249.2 reads 250, and a team with a fraction of a point left
  // doesn't read 0.
  Expect("VictoryPointsPlayer1Text", std::to_string(Ceiling(points).ToInt()));
  EXPECT_THAT(Texts("StrategyPoints"), ElementsAre("A", "B", "C"));
  Picture("plates_start");
  Hover("VictoryPoints");
  Expect("SimpleTooltip");
  Mouse::Press();
  Mouse::Release();
  // Ten looks, 50 ms apart, cover half a second after the click. A single look could come before
  // the tooltip had reacted and would prove nothing.
  for (int i = 0; i < 10; ++i, Wait(50ms)) EXPECT_TRUE(Find("SimpleTooltip")) << "a click takes it away";
  Mouse::Leave();

  const auto gun = Put("usa_anti_tank_gun", kPlayer, {-8, 0, -30});
  const auto enemy = Put("germany_infantry", PlayerRef(1), {8, 0, -18});
  LookAt({0, 0, -25});
  // The enemy's plate is counted and clicked below, so his squad has to be seen before that.
  Until([&] { return ViewOf<views::SquadView>(enemy)->IsVisibleOnMap(); }, "the enemy to be seen");
  Wait(100ms);
  const auto names = [this] { return Texts("SquadShields/Name"); };
  EXPECT_THAT(names(), SizeIs(2));
  // This key switches the names off until it is pressed again, while Tab shows them only as long
  // as it is held. The second press further down restores them for the checks that follow.
  Press(Key::Backquote);
  EXPECT_THAT(names(), IsEmpty());
  Keyboard::Press(Key::Tab);
  Until([&] { return names().size() == 2; }, "the names while their key is held");
  Keyboard::Release(Key::Tab);
  Until([&] { return names().empty(); }, "the names to go");
  Press(Key::Backquote);
  ClickAt(PlateOf(gun)->ScreenPosition());
  EXPECT_THAT(input::InputController::Find()->SelectedSquads(), ElementsAre(ViewOf<views::SquadView>(gun)));
  EXPECT_THAT(names(), SizeIs(2));

  ClickAt(PlateOf(enemy)->ScreenPosition(), PointerButton::Secondary);
  EXPECT_THAT(Commands<simulation::AttackUnit>(), SizeIs(1));
  // A move beside the attack would mean that the same click had also reached the ground behind the
  // plate.
  EXPECT_THAT(Commands<simulation::MoveCommand>(), IsEmpty());

  Expect("Deployment/HotkeyHint", "M");
  Click("Deployment/ActiveState");
  Expect("Deployment/ProgressBar");
  EXPECT_THAT(Commands<simulation::SwitchDeploymentModeCommand>(), SizeIs(1));
  Wait(1s);
  Picture("plates_deploying");

  // One hand chooses a gun that isn't deployed, and the other presses in the same frame.
  const auto other = Put("usa_anti_tank_gun", kPlayer, {-16, 0, -30});
  // While the first gun is still deploying, its bar could be taken for that of the second order.
  Until([&] { return !Find("Deployment/ProgressBar"); }, "the first gun to be deployed");
  Hover("Deployment/ActiveState");
  Keyboard::Press(Key::Digit3);
  Mouse::Press();
  Mouse::Release();
  Keyboard::Release(Key::Digit3);
  Wait(200ms);
  const auto orders = Commands<simulation::SwitchDeploymentModeCommand>();
  // One order is left from the first gun, so two in all. The new one must name only the gun that
  // the key has just chosen, although the pointer was put over the button while the first was
  // selected.
  ASSERT_THAT(orders, SizeIs(2));
  EXPECT_THAT(orders.back().selected, ElementsAre(other));
  EXPECT_TRUE(orders.back().deployed);
}

// The menu of a building spot is taken through long tap, refusal, payment and cancelling; then a
// squad goes into a cover and out again, and its plate with it.
TEST_F(PlatesJourney, APillboxIsBuiltAndACoverIsTaken) {
  Begin();
  EntityRef site, cover;
  for (const auto [entity, point] : Frame().Filter<simulation::ConstructionPoint>())
    if (point.constructionsFilter == simulation::ConstructionType::HQFortification &&
        ViewOf<views::BuildingSpotView>(entity)->IsOwnedByTeam())
      site = entity;
  ASSERT_TRUE(site);
  // The spot must be free for the menu to offer anything. The exchange empties the reference and
  // hands the old building to Destroy in one step, so the spot never points at something
  // destroyed.
  Stage().Destroy(std::exchange(Stage().Get<simulation::ConstructionPoint>(site)->construction, {}));
  // Near the upper edge, where the score stands, from whichever side the player looks.
  const auto ahead = Camera::Main()->GetTransform()->Forward();
  // Only the part of the camera's direction that lies along the ground is used, brought to the
  // length 1. The look therefore falls 30 short of the site however steeply the camera is tilted,
  // and the site appears above the middle.
  LookAt(PlaceOf(site) - lockstep::ToFPVector3(Normalized(Vector3{ahead.x, 0, ahead.z}) * 30));
  simulation::TryGetPlayerState(Stage(), kPlayer)->supply = 0;
  The<plates::BattlePlates>()->GetComponentInChildren<plates::UIBuildingConstructionWidget>(true)->Show(
      ViewOf<views::BuildingSpotView>(site), simulation::ConstructionType::HQFortification);
  Picture("plates_menu");
  Hover("Choice/Unavailable");
  Mouse::Press();
  Expect("LongTapInfo/Name", "Headquarters Pillbox");
  simulation::TryGetPlayerState(Stage(), kPlayer)->supply = 1000;  // It can be paid now.
  // The choice becomes affordable while it is held down. The information must outlast that change
  // and stay for as long as the button is pressed.
  Wait(1s);
  EXPECT_TRUE(Find("LongTapInfo/Name"));
  simulation::TryGetPlayerState(Stage(), kPlayer)->supply = 0;
  Mouse::Release();
  // The supply is 0 again, so this click must order nothing. The single command counted below
  // belongs to the click on the available choice.
  Click("Choice/Unavailable");
  simulation::TryGetPlayerState(Stage(), kPlayer)->supply = 1000;
  Click("Choice/Available");
  Expect("Choice/Gained");
  EXPECT_THAT(Commands<simulation::ConstructBuildingByIdCommand>(), SizeIs(1));
  Wait(2s);
  ClickAt({1500, 600});
  ExpectGone("Choice");
  LookAt(PlaceOf(site));
  Wait(100ms);
  // The reference was emptied above and is read anew here, since it now names the building that
  // the order has set up.
  ClickAt(PlateOf(Frame().Get<simulation::ConstructionPoint>(site)->construction)->ScreenPosition());
  Expect("CancelSpecButton");
  Picture("plates_building");
  Click("CancelSpecButton");
  ExpectGone("PillboxShields/Selected");
  EXPECT_FALSE(input::InputController::Find()->SelectedBuilding());
  EXPECT_THAT(Commands<simulation::CancelConstructBuildingCommand>(), SizeIs(1));
  Wait(500ms);
  EXPECT_THAT(Texts("Notifications"), Not(Contains("Building lost"))) << "it was called off";

  // Passes over covers that are units themselves, that hold nobody or that hide their men. Among
  // the rest the last one wins, which will do, as any of them can be entered.
  for (const auto [entity, house] : Frame().Filter<simulation::Cover>(lockstep::Without<simulation::Unit>()))
    if (house.squadCapacity > 0 && !house.hideUnits) cover = entity;
  const auto squad = Put("usa_infantry", kPlayer, PlaceOf(cover) + FPVector3{0, 0, -9});
  LookAt(PlaceOf(cover));
  ClickAt(PlateOf(squad)->ScreenPosition());
  const auto coverPlate = The<plates::UICoverShieldsPanel>()->FindByEntity(cover);
  ClickAt(coverPlate->ScreenPosition());
  EXPECT_THAT(Commands<simulation::InCoverCommand>(), SizeIs(1));
  // Whether the squad counts as inside is read from the tree of transforms: its plate hangs below
  // the cover's plate from the moment it moves in until it goes out.
  Until([&] { return PlateOf(squad)->GetTransform()->IsBelow(coverPlate->GetTransform()); }, "the plate to move in");
  Wait(1s);
  Picture("plates_cover");
  Click("GoOut");
  Until([&] { return !PlateOf(squad)->GetTransform()->IsBelow(coverPlate->GetTransform()); }, "the plate to move out");
}

// A plate changes its parent while an action is being aimed, and must answer to a click again once
// the aiming is over.
TEST_F(PlatesJourney, ASquadThatTakesCoverWhileThePlayerAimsIsSelectedThere) {
  Begin();
  EntityRef cover;
  for (const auto [entity, house] : Frame().Filter<simulation::Cover>(lockstep::Without<simulation::Unit>()))
    if (house.squadCapacity > 0 && !house.hideUnits) cover = entity;
  const auto squad = Put("usa_infantry", kPlayer, PlaceOf(cover) + FPVector3{0, 0, -9});
  LookAt(PlaceOf(cover));
  simulation::InCoverCommand enter;
  enter.selected = {squad};
  enter.coverEntity = cover;
  Game().SendCommand(enter);
  // Begun after the order was sent, so that the squad arrives in the middle of the aiming. Were
  // the action to end before the plate has moved, the case would not be tested.
  auto aiming = battle::CurrentActions::Begin({.cancel = [] {}, .confirm = [] {}});
  const auto coverPlate = The<plates::UICoverShieldsPanel>()->FindByEntity(cover);
  Until([&] { return PlateOf(squad)->GetTransform()->IsBelow(coverPlate->GetTransform()); }, "the plate to move in");
  aiming.End();
  Wait(100ms);
  ClickAt(PlateOf(squad)->ScreenPosition());
  EXPECT_THAT(input::InputController::Find()->SelectedSquads(), ElementsAre(ViewOf<views::SquadView>(squad)));
}

// One spot gets an enemy tower and then one of the player's own. What the screen tells about the
// spot has to follow what his side has seen, and not what the simulation knows.
TEST_F(PlatesJourney, ATowerIsKnownOfOnlyWhereItIsSeen) {
  constexpr PlayerRef kEnemy{1};
  Begin();
  const auto home =
      PlaceOf(simulation::GetHeadquarterPosition(Frame(), simulation::GetPlayerTeamIdx(Frame(), kPlayer)));
  EntityRef site;
  // Keeps the spot with the greatest distance from home among those that belong to a capture
  // point; there the player's men don't see the tower from the start. Squared distances are enough
  // to compare.
  for (lockstep::FP farthest; const auto [entity, point] : Frame().Filter<simulation::ConstructionPoint>())
    if (const auto away = SquaredDistance(PlaceOf(entity), home);
        point.capturePointId != simulation::CapturePointId::none && away > farthest) {
      farthest = away;
      site = entity;
    }
  const auto depot = ViewOf<views::BuildingSpotView>(site)->RelatedCapturePoint()->Entity();
  // Clears the spot, sets up the new tower and gives the depot to the same player, so that tower
  // and depot agree after each call. The wait lets the plates catch up.
  const auto build = [&](const char* tower, PlayerRef player) {
    auto& stands = Stage().Get<simulation::ConstructionPoint>(site)->construction;
    if (stands) Stage().Destroy(stands);
    stands = simulation::InstantiateBuilding(Stage(), {lockstep::AssetIdOf(tower)}, PlaceOf(site), {}, player);
    Stage().Get<simulation::PlayerComponent>(depot)->value = player;
    Wait(500ms);
  };
  // Asked in the name of either player. An enemy tower that is still unseen must leave the spot on
  // offer to kPlayer, since a refusal would tell him that something stands there.
  const auto isOffered = [&](PlayerRef player) {
    return !camera::PlaneTargetingUtil::IsNearBuildings(Frame(), player, lockstep::ToVector3(PlaceOf(site)), 1);
  };
  const auto hasSign = [&] { return The<plates::UIResourcePointShieldsPanel>()->FindByEntity(depot)->IsVisible(); };
  LookAt(PlaceOf(site));
  build("Battle/Buildings/germany/Watchtower", kEnemy);
  EXPECT_TRUE(hasSign());
  EXPECT_TRUE(isOffered(kPlayer));
  EXPECT_FALSE(isOffered(kEnemy));
  Put("usa_infantry", kPlayer, PlaceOf(site) + FPVector3{4, 0, 4});
  // The infantry was put beside the tower to discover it. From then on the depot's sign is gone
  // and the spot is refused to both.
  Until([&] { return !hasSign(); }, "the tower to be seen");
  EXPECT_FALSE(isOffered(kPlayer));

  build("Battle/Buildings/usa/Watchtower", kPlayer);
  const auto income = Texts("WatchtowerShields/ResourcePerSec");
  // Only the depot changes hands while the tower stays the player's, so a changed text shows that
  // the income follows the depot's owner.
  Stage().Get<simulation::PlayerComponent>(depot)->value = kEnemy;
  Wait(100ms);
  EXPECT_NE(Texts("WatchtowerShields/ResourcePerSec"), income) << "the depot pays the enemy now";
}

// Three things that a plate must let through: an order to move, the aim of a skill and the start
// of a selection rectangle.
TEST_F(PlatesJourney, APlateLeavesWhatItDoesNotAnswerToTheGround) {
  Begin();
  const auto squad = Put("usa_infantry", kPlayer, {14, 0, -30});
  const auto tank = Put("usa_tank", kPlayer, {-14, 0, -30});
  LookAt({0, 0, -28});
  ClickAt(PlateOf(squad)->ScreenPosition());
  ClickAt(PlateOf(tank)->ScreenPosition(), PointerButton::Secondary);
  // The infantry is selected and the click falls on the player's own tank, which is nothing to
  // attack. It has to arrive on the ground as one move.
  EXPECT_THAT(Commands<simulation::MoveCommand>(), SizeIs(1));

  // An aimed skill lands where the plate hangs, and selects no squad.
  Expect("AvailableNotSelected");
  Click("usa_machine_gun/Card");
  ClickAt(PlateOf(tank)->ScreenPosition());
  EXPECT_THAT(Commands<simulation::TargetedRecruitSquadCommand>(), SizeIs(1));
  EXPECT_FALSE(ViewOf<views::SquadView>(tank)->IsSelected());

  const auto from = PlateOf(tank)->ScreenPosition();
  Mouse::Move(from);
  Mouse::Press();
  // The pointer goes to (36, -36), (72, -72) and (120, -120) from where it was pressed, with a
  // wait before each step, so that the drag grows over several frames.
  for (const float part : {0.3f, 0.6f, 1.0f}) {
    Wait(50ms);
    Mouse::Move(from + Vector2{120, -120} * part);
  }
  Expect("SelectionRect");
  Mouse::Release();
}

// The first half follows the repair button, the second the panel that adds up the damage of a hit.
// Both use the same tank, whose health is set again in between.
TEST_F(PlatesJourney, ADamagedVehicleOffersRepairWhileARepairerIsSelected) {
  Begin();
  const auto tank = Put("usa_tank", kPlayer, {12, 0, -30});
  const auto truck = Put("usa_repair_truck", kPlayer, {-14, 0, -30});
  Put("usa_carrier", kPlayer, {0, 0, -20});
  // The health that matters is that of the squad's leader, the vehicle itself, and not of the
  // squad entity.
  Stage().Get<simulation::Damageable>(Frame().Get<simulation::Squad>(tank)->leader)->health = 100;
  Stage().Get<simulation::RankExperience>(tank)->rank = 2;
  LookAt({0, 0, -28});
  // Nothing is selected yet, and a damaged tank alone must not bring up the button.
  EXPECT_FALSE(Find("HealButton"));
  ClickAt(PlateOf(truck)->ScreenPosition());
  Picture("plates_repair");
  Click("HealButton");
  Wait(200ms);
  EXPECT_THAT(Commands<simulation::RepairSquad>(), SizeIs(1));
  Close();
  ExpectGone("HealButton");

  const auto leader = Frame().Get<simulation::Squad>(tank)->leader;
  // A hit of 200 could destroy a tank that is still near the 100 of before, and its plate would go
  // with it. With 1000 it can take the hit twice.
  Stage().Get<simulation::Damageable>(leader)->health = 1000;
  simulation::CustomHit hit{.victimRef = leader, .initialDamage = 200, .penetration = 500};
  hit.hitSide = simulation::HitSide::Side;
  // The hit travels as a component of a fresh entity, so the same value can be sent once more
  // below and do the same damage.
  Stage().Set(Stage().Create(), hit);
  Expect("DamageInfoPanel/PiercedSide");
  Expect("DamageInfoPanel/Damage");
  Picture("plates_pierced");

  // A plate that serves another vehicle counts anew.
  const auto damage = Texts("DamageInfoPanel/Damage").front();
  const auto view = ViewOf<views::GameplayObjectView>(leader);
  // Removing and adding the panel stands for its use by another vehicle. If the old sum were kept,
  // two hits of 200 would read 400 the second time.
  The<plates::BattlePlates>()->RemoveDamageInfo(*view);
  The<plates::BattlePlates>()->AddDamageInfo(Game(), *view);
  Stage().Set(Stage().Create(), hit);
  Expect("DamageInfoPanel/Damage");
  EXPECT_THAT(Texts("DamageInfoPanel/Damage"), ElementsAre(damage));

  // Neither does what it has taken before it was hit unseen.
  const auto counter = Find("DamageInfoPanel/Damage")->GetComponent<plates::DamagedEffect>();
  // Three blows of 70, the middle one unseen. A counter that merely skipped the unseen one would
  // read at least 140, and one that added them all at least 210; 70 shows that the sum starts
  // again after it.
  for (const bool isSeen : {true, false, true}) {
    counter->IsVisible = isSeen;
    counter->DrawDamage(70);
  }
  EXPECT_THAT(Texts("DamageInfoPanel/Damage"), ElementsAre("70"));
}

TEST_F(PlatesJourney, SoldiersAreHealedAtHomeAndVehiclesRepaired) {
  Begin();
  const auto home = PlaceOf(simulation::GetPlayerTeam(Frame(), kPlayer).state.headquartersRef);
  // The yard lies 14 from the headquarters on the side of z = 0: a home at z = 60 gives 46, and
  // one at -60 gives -46.
  const auto yard = home + FPVector3{0, 0, home.z > 0 ? -14 : 14};
  // The order counts, because the effects are gathered squad by squad and compared in that order:
  // first the soldiers' healing, then the tank's repair.
  const EntityRef squads[] = {Put("usa_infantry", kPlayer, yard + FPVector3{-10, 0, 0}),
                              Put("usa_tank", kPlayer, yard + FPVector3{10, 0, 0})};
  LookAt(yard);
  const auto effects = [&] {
    std::vector<simulation::EffectType> found;
    for (const auto squad : squads) {
      const auto status = PlateOf(squad)->GetComponentInChildren<plates::UISquadEffectStatusUpdater>(true);
      for (const auto& model : status->EffectModels) found.push_back(model.EffectType);
    }
    return found;
  };
  // Waits for the number alone. If the kinds are wrong, the comparison below then names them,
  // where a wait for the right ones would only run out.
  Until([&] { return effects().size() >= 2; }, "the headquarters to help both");
  EXPECT_THAT(effects(),
              ElementsAre(simulation::EffectType::RelativeHealPerSec, simulation::EffectType::RelativeRepairPerSec));

  const simulation::Effect haste{.value = 2, .type = simulation::EffectType::MaxSpeed};
  const auto& buffs = *Frame().Get<simulation::BuffList>(Frame().Get<simulation::Squad>(squads[0])->leader);
  // The same effect is given twice, for 5 and for 20 seconds. A display that followed the shorter
  // one could show 5 at most, so more than 15 proves that the longer one counts.
  for (const int seconds : {5, 20}) AddBuff(Stage(), buffs, {&haste, 1}, seconds, 0, true);
  const auto status = PlateOf(squads[0])->GetComponentInChildren<plates::UISquadEffectStatusUpdater>(true);
  EXPECT_GT(status->GetRemainingEffectTime(haste.type), 15s) << "two generals' skills do the same";
}

// An empty carrier can't release and a loaded one can, so the state of its buttons is checked
// before the squad gets in, while it is inside and after it has left.
TEST_F(PlatesJourney, ACarrierTakesASquadInAndLetsItOut) {
  Begin();
  const auto carrier = Put("germany_carrier", kPlayer, {0, 0, -28});
  const auto squad = Put("usa_infantry", kPlayer, {8, 0, -28});
  const auto isInside = [&] { return Frame().Get<simulation::Coverable>(squad)->isInCover; };
  LookAt({0, 0, -28});
  ClickAt(PlateOf(carrier)->ScreenPosition());
  Expect("Release/UnavailableObject");
  Press(Key::T);
  Until(isInside, "the squad to get in");
  EXPECT_THAT(Commands<simulation::GatherIntoCarrierCommand>(), SizeIs(1));
  Picture("plates_carrier");
  Expect("Release/ActivationButton");
  Stage().Get<simulation::PlayerComponent>(squad)->value = PlayerRef(1);  // Only he could let his squad out.
  Expect("Release/UnavailableObject");
  Stage().Get<simulation::PlayerComponent>(squad)->value = kPlayer;
  Click("Release/ActivationButton");
  Until([&] { return !isInside(); }, "the squad to get out");
  Expect("Gather/ActivationButton");
}

TEST_F(PlatesJourney, AKillAndACaptureAreAnnounced) {
  Begin();
  // Leaves each soldier with 1 health, so that the player's squad makes its kill soon and the test
  // needn't sit through a fight.
  const auto weaken = [](EntityRef squad) {
    for (const auto unit : Frame().Resolve(Frame().Get<simulation::Squad>(squad)->units))
      Stage().Get<simulation::Damageable>(unit)->health = 1;
  };
  const auto enemy = Put("germany_infantry", PlayerRef(1), {0, 0, 14});
  Put("usa_infantry", kPlayer, {0, 0, 0});
  LookAt({0, 0, 0});
  // Fetched while the squad is alive. After its death the entity may no longer lead to a view, so
  // the wait below needs the reference held here.
  const auto plate = PlateOf(enemy);
  weaken(enemy);
  Expect("Notifications", "First blood");
  Until([&] { return !plate->GetGameObject()->IsActiveInHierarchy(); }, "the dead squad's plate to go");

  const auto badge = Expect("StrategyPoints")->GetComponentsInChildren<Image>().at(1);
  const auto own = views::GameAppearance::GetOwnerTypeUiColor(battle::OwnerType::Player);
  Until([&] { return badge->GetColor() == own; }, "the middle point to be taken");
  Expect("BigNotice", "Flag captured");
  Wait(400ms);
  Picture("plates_captured");
  // Moves the camera well away first, about 57 from the middle. Only then does a view within 3 of
  // it show that the click on the notice led there.
  LookAt({40, 0, -40});
  Click("BigNotice");
  Until([] { return Length(ViewCentre()) < 3; }, "the camera to reach the point");

  // After a lost connection another game goes on with the same battle.
  const auto notices = notifications::UIGameplayNotificationsController::Instance();
  // Takes away what the first death has left on show, or the check for its words would find the
  // old notice.
  notices->ClearSlots();
  // Sets the adapter up a second time in the same battle. The first kill has already been made, so
  // the next one must not be announced as the first.
  Scenes::FindComponent<notifications::NotificationAdapter>()->Init(notices);
  const auto second = Put("germany_infantry", PlayerRef(1), {0, 0, 14});
  weaken(second);
  Until([&] { return !Frame().IsValid(second); }, "another death");
  Wait(300ms);
  EXPECT_THAT(Texts("Notifications"), Not(Contains("First blood")));

  // The two sides get different numbers, 4 for the player's and 9 for the other, so that the text
  // tells which one the countdown follows: the lower, which runs out first.
  for (auto& team : Stage().Globals<simulation::Globals>().teams)
    team.state.victoryPoints = simulation::IsPlayerInTeam(Frame(), kPlayer, team.index) ? 4 : 9;
  Wait(300ms);
  EXPECT_THAT(Texts("NotificationFinalCountdown"), ElementsAre("4")) << "the battle ends before the countdown";
}

TEST_F(PlatesJourney, BothAlliesHearThatTheirHeadquartersAreUnderFire) {
  Begin(battle::BattleMode::PvpMode2X2, "ThreeBridges");
  // Expects player 0 to be paired with either 1 or 3, so if player 1 isn't the ally, 3 must be.
  const PlayerRef ally(simulation::ArePlayersInSameTeam(Frame(), kPlayer, PlayerRef(1)) ? 1 : 3);
  const auto headquarters = simulation::GetPlayerTeam(Frame(), kPlayer).state.headquartersRef;
  // The headquarters goes to the ally, so the player hears of an attack on something that belongs
  // to his team but not to him.
  Stage().Get<simulation::PlayerComponent>(headquarters)->value = ally;
  // Looks for another building of the ally to be hit for comparison, and gives an empty reference
  // if he has none.
  const auto pillbox = [&] {
    for (const auto [entity, building, owner] : Frame().Filter<simulation::Building, simulation::PlayerComponent>())
      if (owner.value == ally && entity != headquarters) return entity;
    return EntityRef();
  }();
  // The pillbox is hit first. The check at the start of the second round then finds the list still
  // empty, which shows that such a hit isn't announced. The headquarters comes last, and its
  // notice is read after the loop.
  for (const auto victim : {pillbox, headquarters}) {
    EXPECT_THAT(Texts("Notifications"), IsEmpty());
    Stage().Set(Stage().Create(), simulation::CustomHit{.victimRef = victim, .initialDamage = 200, .penetration = 500});
    Wait(300ms);
  }
  EXPECT_THAT(Texts("Notifications"), Contains("Your headquarters is under fire"));
}

TEST_F(PlatesJourney, TheMinimapLeadsToWhatItShowsHoweverItIsMirrored) {
  Begin();
  const auto squad = Put("usa_infantry", kPlayer, {25, 0, -20});
  Resync();
  const auto items = Scenes::FindComponents<minimap::UiMinimapItem>();
  // The last argument is a projection: the search compares the squad with the Entity() of each
  // item, not with the item.
  const auto item = std::ranges::find(items, squad, [](auto one) { return one->Entity(); });
  ASSERT_NE(item, items.end());
  // Goes through the four combinations of signs for x and y. In each round the camera first looks
  // far from the squad, so it can get within 3 of it only through the click.
  for (const Vector3 mirror : {Vector3{1, 1, 1}, {1, -1, 1}, {-1, -1, 1}, {-1, 1, 1}}) {
    Expect("RotateObject")->GetTransform()->SetLocalScale(mirror);
    LookAt({-20, 0, 20});
    ClickAt(ScreenPointOf(*item));
    EXPECT_LT(Distance(ViewCentre(), lockstep::ToVector3(PlaceOf(squad))), 3) << mirror.x << ", " << mirror.y;
  }
  EXPECT_THAT(Commands<simulation::MoveCommand>(), IsEmpty());

  const auto goal = ScreenPointOf(*item);
  Mouse::Move(goal - Vector2{60, -60});
  Mouse::Press();
  Wait(50ms);
  // The pointer moves and is released with no wait in between, so the last stretch of 60 by 60
  // falls into the frame of the release. A drag that followed only earlier frames would stop short
  // of the squad.
  Mouse::Move(goal);
  Mouse::Release();
  Wait(300ms);
  EXPECT_LT(Distance(ViewCentre(), lockstep::ToVector3(PlaceOf(squad))), 3) << "the last frame's way is lost";
}

// Three rounds on the same slots, which are cleared where a round must not inherit what the last
// one left: cutting short, the time needed for reading, and hints while the others are muted.
TEST_F(PlatesJourney, UrgentNotificationsCutOthersShort) {
  Begin();
  const auto controller = notifications::UIGameplayNotificationsController::Instance();
  const auto send = [&](const std::string& term, int priority) {
    controller->ShowNotification({{.localizationKey = "Plates/" + term, .priority = priority}});
  };
  controller->ClearSlots();
  send("MISS", 1);
  send("BUILD", 1);  // no other slot accepts it
  send("PROMOTED", 2);
  // The more urgent PROMOTED waits its turn at first: after 1 s MISS is still there, and by 2.6 s
  // it has given way.
  Wait(1s);
  EXPECT_THAT(Texts("Notifications"), ElementsAre("Miss"));
  Wait(1600ms);
  EXPECT_THAT(Texts("Notifications"), ElementsAre("Promoted"));

  // None goes before it can have been read, however many more urgent ones come.
  controller->ClearSlots();
  // A longer text is given longer. It is looked at 2.7 s after it was sent, when the short one
  // above had already gone, and is still there although two more urgent ones have come.
  send("PACK_UP_DESC", 1);
  for (const int priority : {2, 3}) {
    Wait(100ms);
    send("PROMOTED", priority);
  }
  Wait(2500ms);
  EXPECT_THAT(Texts("Notifications"), ElementsAre("The unit gets ready to move."));

  controller->MuteNotifications(1);
  // Even a priority of 9 doesn't get through while notifications are muted. The mission hints do,
  // and the second takes the place of the first.
  send("MISS", 9);
  controller->ShowMissionHint("Plates/DEPLOY_DESC", false);
  controller->ShowMissionHint("Plates/PACK_UP", false);
  Wait(600ms);
  EXPECT_THAT(Texts("Notifications"), ElementsAre("Pack up"));
  controller->ShowMissionHint("Plates/BUILD", false);
  // Called right after a hint was shown, with no frame in between, so neither the new hint nor the
  // one before it may remain.
  controller->HideMissionHintInstantly();
  Wait(600ms);
  EXPECT_THAT(Texts("Notifications"), IsEmpty());
}

// Rules can give a player twice the men of other battles. The locked tiers take the most room.
TEST_F(PlatesJourney, TheListOfSquadsStaysBesideTheRecruits) {
  Start({.player = "veteran"});
  Begin();
  const auto corner = [this](const std::string& name, std::size_t number) {
    return Expect(name)->GetComponent<RectTransform>()->WorldCorners().at(number).x;
  };
  for (const int squads : {16, 24}) {
    // Counts on from the squads already listed, so the second round adds only what is missing.
    // They stand eight to a row: number 0 at x = -32, z = -60, number 7 at x = 31, and number 8
    // starts the next row at z = -54.
    for (int i = static_cast<int>(Scenes::FindComponent<hud::UITroopsList>()->SquadItems().size()); i < squads; ++i)
      Put("usa_infantry", kPlayer, {i % 8 * 9 - 32, 0, i / 8 * 6 - 60});
    Resync();
    Wait(2s);
    EXPECT_GE(std::ssize(Scenes::FindComponent<hud::UITroopsList>()->SquadItems()), squads);
    // The far edge of the third tier's background has to end before the near edge of the list
    // begins, with no overlap even for the larger army.
    EXPECT_LT(corner("Tier3/Background", 2), corner("TroopsList", 0));
  }
  Picture("plates_largest_army");
}

TEST_F(PlatesJourney, ALongNameIsReadBesideAnotherPlate) {
  Begin();
  LookAt({0, 0, 0});
  std::vector<Ref<plates::ShieldItem>> row;
  // x takes the values 700, 845, 990 and 1135, so four plates hang side by side. Each place on the
  // screen is traced back to the ground, where the squad is put.
  for (float x = 700; x < 1200; x += 145) {
    const auto ray = Camera::Main()->ScreenPointToRay({x, 500});
    const auto squad = Put("usa_artillery", kPlayer, lockstep::ToFPVector3(ray.GetPoint(Plane().Raycast(ray).value())));
    Wait(200ms);
    row.push_back(PlateOf(squad));
  }
  Wait(3s);
  for (std::size_t i = 1; i < row.size(); ++i) {
    const auto name = row[i - 1]->GetTransform()->Find("Content/Default/Details")->GetComponent<RectTransform>();
    const auto details = plates::PlaceOf(*name), next = plates::PlaceOf(*row[i]->GetRect());
    // Two boxes are apart if one ends before the other begins, along x or along y. That the
    // details might lie wholly to the right of the next plate isn't accepted, since the row runs
    // from left to right.
    EXPECT_TRUE(details.Max().x <= next.x || details.Max().y <= next.y || details.y >= next.Max().y)
        << details.Max().x << " " << next.x;
  }
}

TEST_F(PlatesJourney, APlateThatOthersHavePushedOffTheScreenComesBack) {
  Begin();
  LookAt({0, 0, 0});
  const auto ray = Camera::Main()->ScreenPointToRay({160, 500});
  const auto squad = Put("usa_infantry", kPlayer, lockstep::ToFPVector3(ray.GetPoint(Plane().Raycast(ray).value())));
  Wait(200ms);
  const auto plate = PlateOf(squad);
  // The plate hangs near x = 160, so a shift of -300 takes it beyond the left edge. The test is
  // content once the shift has shrunk by more than 20, when the way back has begun.
  plate->SetShift({-300, 0});
  Until([&] { return plate->Shift().x > -280; }, "the plate to come back");
}

TEST_F(PlatesJourney, FullArmiesAndASignalPassTheScreenCheck) {
  for (const bool isPhone : {false, true}) {
    Start({.isPhone = isPhone});
    Begin(battle::BattleMode::PvpMode2X2, "ThreeBridges");
    const std::string cards[] = {"usa_infantry", "usa_tank", "usa_machine_gun", "usa_scout_car"};
    for (int player = 0; player < 4; ++player) {
      // Team 1 stands at negative z and the other at positive. The row depends on the player too,
      // so allies don't stand on top of each other: player 0 is 14 from the middle and player 3 is
      // 20.
      const int side = simulation::GetPlayerTeamIdx(Frame(), PlayerRef(player)) == 1 ? -1 : 1;
      for (int i = 0; i < 6; ++i) Put(cards[i % 4], PlayerRef(player), {i * 11 - 30, 0, side * (14 + player * 2)});
    }
    LookAt({0, 0, 0});
    // A plate hangs where one of the signals stands.
    const auto ray = Camera::Main()->ScreenPointToRay(ScreenPointOf(Expect("NeedHelpSignal")));
    const auto below = lockstep::ToFPVector3(ray.GetPoint(Plane({.point = {0, 8, 0}}).Raycast(ray).value()));
    Put("usa_infantry", kPlayer, {below.x, 0, below.z});
    Resync();
    Wait(5s);
    CheckScreen();  // which takes longer than a signal lasts when it finds faults
    const PlayerRef enemy(simulation::ArePlayersInSameTeam(Frame(), kPlayer, PlayerRef(1)) ? 2 : 1);
    // One signal comes from the player and one from an enemy, both with the same kind of squad, so
    // their pictures can differ only by side.
    for (const auto owner : {kPlayer, enemy})
      BattleServices::Get<battle::ITeamSignalizationService>()->SendSignal(SignalType::Attack, {30, 40},
                                                                           Put("germany_infantry", owner, {10, 0, 0}));
    Expect("SignalBanner", "Attack here!");
    Expect("Minimap/Marker");
    // The set drops equal names, and banners without a sprite are passed over. It therefore
    // reaches 2 only when both pictures are there and differ.
    const auto portraits = [] {
      std::set<std::string> names;
      for (const auto& banner : Scenes::FindComponents<notifications::NotificationView>())
        if (const auto portrait = banner->GetTransform()->Find("Icon")->GetComponent<Image>()->GetSprite())
          names.insert(portrait->Name());
      return names;
    };
    Until([&] { return portraits().size() == 2; }, "the squads in the colours of their sides");
    Wait(300ms);
    // The screen is checked a second time because the banners and the markers were not there the
    // first time.
    CheckScreen();
    Picture(isPhone ? "plates_armies_phone" : "plates_armies");
    ExpectGone("SignalBanner");
    ExpectGone("Minimap/Marker");
    // The battle has to be left before the next round can start the game again as a phone.
    LeaveBattle();
  }
}

}  // namespace
}  // namespace game
