// A player commands through the HUD, by pointer and keys alone. What he has ordered is read from the recording.
#include <gmock/gmock.h>

#include <algorithm>
#include <random>
#include <vector>

#include "battle/camera/camera_extensions.h"
#include "battle/camera/home_camera_controller.h"
#include "battle/content/engine_db.h"
#include "battle/contracts/current_action.h"
#include "battle/contracts/team_signals.h"
#include "battle/hud/battle_blur_screenshot.h"
#include "battle/hud/hud_helpers.h"
#include "battle/hud/plain_tier_up_button.h"
#include "battle/hud/skill_aiming.h"
#include "battle/hud/skill_buttons.h"
#include "battle/hud/troops_list.h"
#include "battle/input/standalone_input_controller.h"
#include "battle/notifications/ui_gameplay_notifications_controller.h"
#include "battle/plates/plate_spacing.h"
#include "battle/views/building_spot_view.h"
#include "battle/views/capture_point_view.h"
#include "battle/views/cover_view.h"
#include "battle/views/prohibited_zone.h"
#include "battle/views/squad_view.h"
#include "client/testing/battle_journey.h"
#include "client/testing/number_from.h"
#include "framework/locators/battle_services.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/screen_check/screen_check.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "platform/world/mesh_renderer.h"
#include "simulation/combat/commands.h"
#include "simulation/covers/commands.h"
#include "simulation/economy/commands.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/commands.h"
#include "simulation/skills/general.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/events.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_orders.h"
#include "ui/tooltips/families/text_tooltips.h"
#include "ui/widgets/button.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using namespace simulation;
using ::testing::IsEmpty;
using ::testing::SizeIs;

constexpr auto kMoment = 300ms;  // in which a command enters the battle

// Tests start a battle, mostly through Fight, act through the mouse, keys and touches, and then
// count what Commands returns. The counts belong to the current battle: after LeaveBattle and a
// new start they begin at none again. Use, LetGo and LookAt wait for the battle to catch up;
// Click, Press and the Mouse calls are for steps whose timing matters.
class HudJourney : public BattleJourney {
 protected:
  // The player's general gets a skill of each kind of aiming: a circle, an arrow and a capture point.
  void Fight(bool isPhone, battle::BattleMode mode = battle::BattleMode::AiMode1X1) {
    // The order of skillIds is the order of the buttons. Tests rely on it: Skill1 with Q is aimed
    // as a circle, Skill2 with E as an arrow, and Skill3 by choosing a capture point.
    Start({.player = "veteran", .isPhone = isPhone, .config = R"({"generalCards": {"usa_general_scout":
               {"nation": "USA", "rarity": "Common", "passiveSkillsIds": ["passive_speed", "passive_health"],
                "skillIds": ["skill_direct_strike", "skill_sky_fall", "skill_point_shelling"]}}})"});
    StartBattle(mode, battle::BattleModeExtension::Is2X2(mode) ? "ThreeBridges" : "Coastlane");
    // Written straight into the state, so that cards, tiers and skills can be paid for from the
    // start. A test that needs a shortage or a larger sum sets its own value afterwards.
    Own().supply = 5000;
    Own().battlePoints = 100;
    Wait(kMoment);
  }

  // Player, Own and RallyPoint look into the running battle at each call and dereference what they
  // find, so they need a battle that has started and not yet been left.
  static lockstep::PlayerRef Player() { return Game().LocalPlayers().front(); }
  static PlayerState& Own() { return *TryGetPlayerState(Stage(), Player()); }
  static Vector3 RallyPoint() { return lockstep::ToVector3(TryGetRecruiter(Frame(), Player())->rallyPoint); }

  // Holds for the camera as it stands at the call. After the view moves, the point has to be
  // converted again.
  static Vector2 OnScreen(const Vector3& point) {
    const auto screen = camera::CameraExtensions::GetCamera()->WorldToScreenPoint(point);
    return {screen.x, screen.y};
  }
  static Vector2 Middle() { return camera::CameraExtensions::GetCamera()->PixelRect().Center(); }

  void LookAt(const Vector3& point) {
    camera::HomeCameraController::Instance()->LookAt(point, true, true);
    Wait(kMoment);
  }

  // From where the pointer is; the button stays down.
  void Pull(Vector2 to) {
    const auto from = Mouse::Position();
    Mouse::Press();
    // The first step, at part 0, stays where the press was, so the button is seen down at the
    // starting place before the drag begins. A pull from x = 100 to x = 200 stops at 100, 130, 160
    // and 200, 50 ms each.
    for (const float part : {0.0f, 0.3f, 0.6f, 1.0f}) {
      Mouse::Move(Lerp(from, to, part));
      Wait(50ms);
    }
  }

  void LetGo() {
    Mouse::Release();
    Wait(kMoment);
  }

  // At the headquarters, at once and for nothing.
  static void Recruit(const std::string& card) {
    // Calls the simulation itself and passes by the HUD's card, so neither cooldown nor supply
    // stands in the way of filling the row.
    TryRecruitUnit(Stage(), {.player = Player(),
                             .creator = TryGetRecruiterRef(Frame(), Player()),
                             .squadHash = IdHash(card),
                             .cheat = true,
                             .instant = true});
  }

  // In the order of their keys.
  static std::vector<lockstep::EntityRef> Row() {
    // Holds entities and not views, so a row that was noted earlier can still be compared after
    // some of its squads have fallen. Items without a squad are left out.
    std::vector<lockstep::EntityRef> squads;
    for (const auto& item : Scenes::FindComponent<hud::UITroopsList>()->SquadItems())
      if (item->Squad()) squads.push_back(item->Squad()->Entity());
    return squads;
  }

  void Use(const std::string& name) {
    Click(name);
    Wait(kMoment);
  }

  // As if the squad had left a cover.
  static void TellOfCover(lockstep::EntityRef squad) {
    const auto& types = battle::EngineDB::Rules()->events;
    EventOnSquadCoverOut event;
    event.entityRef = squad;
    event.session = &Game();
    // The id of an event type is its place in the table of the rules, so it is searched by
    // counting up from 0 until the types match. The type must be in the table, or the search finds
    // no end.
    for (event.id = 0; types.TypeOf(event.id) != Type::Of<EventOnSquadCoverOut>();) ++event.id;
    lockstep::SessionRunner::Events()->Dispatch(event, types);
  }

  // A message in each slot.
  void FillNotices() {
    using enum notifications::NotificationType;
    const auto notices = notifications::UIGameplayNotificationsController::Instance();
    // Starts from empty slots, as a test may fill them again for each screen size.
    notices->ClearSlots();
    for (const auto type :
         {PlayerDetectedEnemy, PlayerUnderAttack, EnemyCapturingPlayerResourcesPoint, PlayerBaseUnderAttack})
      notices->ShowNotification({*notifications::Notifications::Instance().TryGetNotification(type)});
    Wait(kMoment);
  }
};

TEST_F(HudJourney, CardsRecruitAndTiersAreBought) {
  Fight(false);
  const auto first = Row();
  Hover("usa_infantry/Card");
  Mouse::Press();
  Mouse::Release();
  // Selects all while the recruit is still on its way. When it arrives, the selection must still
  // begin with the squad that led the row before.
  hud::Execute(input::SelectAllSquadsInputCommand());
  Until([&] { return Row().size() > first.size(); }, "the recruit");
  Wait(kMoment);
  EXPECT_EQ(hud::SelectedSquads().at(0)->Entity(), first.at(0)) << "the recruit takes the order for all";
  Expect("usa_infantry/CooldownTimer");
  // The card is still cooling down, so this click must bring the reason on screen and no second
  // command.
  Use("usa_infantry/Card");
  Expect("NotEnough", "Not ready yet");
  EXPECT_THAT(Commands<RecruitSquadCommand>(), SizeIs(1));
  Expect("TroopsList", "2");

  Hover("usa_scout_car/Card");
  // A card that is dragged onto the ground recruits and sends the squad there with one command,
  // unlike the plain click above.
  Pull(OnScreen(RallyPoint()));
  LetGo();
  EXPECT_THAT(Commands<RecruitAndMoveSquadCommand>(), SizeIs(1));

  Use("usa_machine_gun/Card");
  // The right button gives up the landing. The check for move commands further down covers this
  // click as well as the one that lands the squad.
  ClickAt(OnScreen(RallyPoint()), PointerButton::Secondary);
  ExpectGone("AvailableTargeting");
  Use("usa_machine_gun/Card");
  // Nothing waits between the move and the press, so both fall into the same frame. The target
  // must come from where the pointer is at the press, not from the place the last frame knew.
  Mouse::Move(OnScreen(RallyPoint()));
  Mouse::Press();
  LetGo();
  ASSERT_THAT(Commands<TargetedRecruitSquadCommand>(), SizeIs(1));
  EXPECT_LT(Distance(ToVector3(Commands<TargetedRecruitSquadCommand>()[0].target), RallyPoint()), 1)
      << "the pointer was elsewhere a frame ago";
  EXPECT_THAT(Commands<MoveCommand>(), IsEmpty());

  // The supply is gone when the purchase arrives.
  Hover("Tier2/Available");
  Own().supply = 0;
  Mouse::Press();
  Mouse::Release();
  // The button shows the purchase as under way at once, and falls back when the battle refuses it
  // for want of supply. The refused command is recorded too, which is why the count after the paid
  // one is 2.
  Expect("Tier2/InProgress");
  Expect("Tier2/Unavailable");

  Own().supply = 5000;
  Use("Tier2/Available");
  EXPECT_THAT(Commands<TierUpgradeCommand>(), SizeIs(2));
  Mouse::Move(Middle());
  // The timer counts up. At 10 the upgrade is under way for the picture; 1000 lies past its end,
  // so the button goes and the next tier is offered.
  Own().tierUpgradeTimer = 10;
  Wait(kMoment);
  Picture("HudEarly");
  CheckScreen();
  Own().tierUpgradeTimer = 1000;
  ExpectGone("Tier2/TierUpButton");
  Expect("Tier3/Available");
}

// As with a backend that leaves it in the deck.
TEST_F(HudJourney, ACardThatIsConfiguredNoLongerCanStillBeCalled) {
  Start({.player = "veteran"});
  // Has to stand between Start, which brings the config, and StartBattle. The deck then names a
  // card that the config lacks; it must still recruit, and the cards beside it must still appear.
  MetaServer::Config()->cards.Remove("usa_infantry");
  AllowError("usa_infantry");  // whose tooltip has nothing to tell
  StartBattle();
  Use("usa_infantry/Card");
  EXPECT_THAT(Commands<RecruitSquadCommand>(), SizeIs(1));
  Expect("usa_tank/Card");
}

TEST_F(HudJourney, ARallyPointIsSetAndASiteIsBuiltOn) {
  Fight(false);
  const auto before = RallyPoint();
  Use("RallyPointModeOff");
  Expect("RallyPointMode");
  ClickAt(OnScreen(before) + Vector2{150, 60});
  ExpectGone("RallyPointMode");
  EXPECT_THAT(Commands<SetRallyPointCommand>(), SizeIs(1));
  EXPECT_GT(Distance(RallyPoint(), before), 1);

  Expect("DropSupplyPlate");
  Use("SupplyCounter");
  Expect("SupplyTooltip", "Headquarters, tier 1");
  Picture("HudSupply");
  // Opening one explanation must close the other, as the next two checks show.
  Use("TeamPointsCounter");
  ExpectGone("SupplyTooltip");
  Expect("TeamPointsTooltip", "Army: 4 of 30");
  // The tooltip stays open and has to follow the army: the riflemen take 4 places, so 4 of 30
  // becomes 8 of 30 without another click.
  Recruit("usa_infantry");
  Expect("TeamPointsTooltip", "Army: 8 of 30");
  const auto skills = Stage().Resolve(Stage().Get<SkillStates>(TryGetPlayerAvatarRef(Frame(), Player()))->skillStates);
  // Enters the skill as activated in this very frame, though the general doesn't have it, so that
  // the supply tooltip gets a line for it.
  skills.GetOrAdd(IdHash("skill_supply_convoy")) = {.activateTime = Frame().GameTime(),
                                                    .type = SkillType::InstantResources};
  Wait(kMoment);
  Use("SupplyCounter");
  Expect("SupplyTooltip", "Supplies: +0 a second");
  Use("TeamPointsCounter");
  Picture("HudArmy");
  ClickAt(Middle());
  ExpectGone("TeamPointsTooltip");

  // The site comes with its point.
  const auto sites = Scenes::FindComponents<views::BuildingSpotView>();
  // Picks the site whose centre is nearest to the old rally point. A site without a capture point
  // counts as 1000 away, so it loses to one at 40, and the dereference of the point below holds as
  // long as a nearer one exists.
  const auto site = *std::ranges::min_element(sites, {}, [&](auto one) {
    return one->RelatedCapturePoint() ? Distance(one->GetTransform()->Position(), before) : 1000;
  });
  const auto point = site->RelatedCapturePoint()->GetTransform()->Position();
  Press(Key::Digit1);
  LookAt(point);
  ClickAt(OnScreen(point), PointerButton::Secondary);
  Until([&] { return site->IsOwnedByTeam(); }, "the capture");
  // The pin lies over the ground. A right click on it must pass through and order the selected
  // squad, which makes the second move after the one that led to the capture.
  Click("BuildingSpots/Pin/Pin", PointerButton::Secondary);
  Wait(kMoment);
  EXPECT_THAT(Commands<MoveCommand>(), SizeIs(2)) << "the right button orders through it";
  Use("BuildingSpots/Pin/Pin");
  Picture("HudConstruction");
  // A press that is held explains the building and doesn't build it.
  Hover("BuildingConstructionWidget/Available");
  Mouse::Press();
  Wait(1s);
  Expect("LongTapInfo/Name", "Watchtower");
  Picture("HudExplanation");
  Mouse::Release();
  Wait(kMoment);
  EXPECT_THAT(Commands<ConstructBuildingByIdCommand>(), IsEmpty());
  // A short click is what builds. Together with the empty list before it, this shows that the
  // release after the hold gave no order.
  Use("BuildingConstructionWidget/Available");
  EXPECT_THAT(Commands<ConstructBuildingByIdCommand>(), SizeIs(1));
  // Find can be dereferenced because GetOrAdd entered the skill above. Its activation is put back
  // to the lowest time there is before the income is read.
  skills.Find(IdHash("skill_supply_convoy"))->activateTime = lockstep::FP::kMin;
  Use("SupplyCounter");
  Expect("Headquarters/Gain", "+3/s");  // The tower pays once it stands.
}

TEST_F(HudJourney, SkillsAreAimedWithTheMouse) {
  Fight(false);
  Press(Key::Q);
  Expect("Skill1/SelectionMode");
  ClickAt(Middle(), PointerButton::Secondary);
  ExpectGone("Skill1/SelectionMode");

  // The second click on the button that closes the menu is none on the battlefield.
  for (const auto pause : {80ms, 160ms}) {
    // One click closes the menu and another follows at the same place after 80 or 160 ms. The aim
    // must outlive both, and no skill may fire. Escape then ends the aim, so the next round starts
    // clean.
    Press(Key::Q);
    Expect("Skill1/SelectionMode");
    Press(Key::F10);
    Click("BattleMenuUIWindow/Back");
    Wait(pause);
    Mouse::Press();
    Wait(50ms);
    LetGo();
    EXPECT_TRUE(Find("Skill1/SelectionMode")) << pause.count();
    Press(Key::Escape);
    ExpectGone("Skill1/SelectionMode");
  }

  Keyboard::Press(Key::Q);
  EXPECT_TRUE(Find("Skill1/SelectionMode")) << "fast fingers click before they let go of the key";
  Keyboard::Release(Key::Q);
  // Escape has to act on its way down: the click comes while the key is still held, and must find
  // no aim left that it could fire.
  Keyboard::Press(Key::Escape);
  ClickAt(Middle());
  Keyboard::Release(Key::Escape);
  ExpectGone("Skill1/SelectionMode");
  EXPECT_THAT(Commands<ActivateSkillCommand>(), IsEmpty()) << "and before they let go of Escape";

  // The zone around the enemy's base is closed to skills. A click there gives no command, and
  // leaves the skill aimed for the steps that follow.
  const auto enemyBase = views::SkillVisualZonesUtils::GetSkillBlockZone().center;
  LookAt(enemyBase);
  Use("Skill1/AvailableNotSelected");
  ClickAt(OnScreen(enemyBase));
  Picture("HudForbiddenAim");
  EXPECT_THAT(Commands<ActivateSkillCommand>(), IsEmpty());
  // The minimap takes the view elsewhere, so that the middle of the screen is a permitted target
  // again. The aim of Skill1 must survive this click too.
  Use("Minimap");
  // Raised from 100, as two skills are used before the points are set again.
  Own().battlePoints = 200;
  Mouse::Move(Middle());
  Mouse::Press();
  // Comes while the mouse button is down. The click already belongs to Skill1, so its release
  // fires that one, and Skill2 is aimed afterwards.
  Press(Key::E);
  LetGo();
  ASSERT_THAT(Commands<ActivateSkillCommand>(), SizeIs(1)) << "the next skill's key came before the button was up";
  Expect("Skill1/CooldownText");
  Expect("Skill2/SelectionMode");

  Mouse::Move(Middle());
  Wait(kMoment);
  const auto arrow = Scenes::FindComponent<hud::RectSkillAim>();
  EXPECT_TRUE(arrow->GetComponentInChildren<MeshRenderer>()) << "its size is seen before it is drawn";
  EXPECT_LT(Distance(arrow->GetTransform()->Position(), *hud::GroundUnder(Middle())), 0.1f);
  // The arrow is fired by the release. Here a menu opens in between, so the release must be lost
  // and the number of commands stays at 1.
  Pull(Middle() + Vector2{200, 0});
  Press(Key::F10);
  Expect("BattleMenuUIWindow/Back");
  Wait(kMoment);
  LetGo();
  EXPECT_THAT(Commands<ActivateSkillCommand>(), SizeIs(1)) << "the button went up over a menu";
  Click("BattleMenuUIWindow/Back");
  ExpectGone("BattleMenuUIWindow");

  Mouse::Move(Middle());
  Wait(kMoment);
  // The arrow points against the pull: where it began minus where it ends. A pull of 200 to the
  // right therefore expects a direction to the left. It is worked out before the pull, and it is a
  // length on the ground, not a unit vector.
  const auto ahead = *hud::GroundUnder(Middle()) - *hud::GroundUnder(Middle() + Vector2{200, 0});
  Pull(Middle() + Vector2{200, 0});
  Picture("HudArrow");
  LetGo();
  ASSERT_THAT(Commands<ActivateSkillCommand>(), SizeIs(2));
  EXPECT_NEAR(lockstep::ToFloat(Commands<ActivateSkillCommand>()[1].skillInput.direction.x), ahead.x, 0.5);

  Own().battlePoints = 100;
  Use("Skill3/AvailableNotSelected");
  Use("CapturePointButton");
  ASSERT_THAT(Commands<ActivateSkillCommand>(), SizeIs(3));
  // This kind of skill is aimed at an entity, so the command must carry a reference that the
  // battle still knows.
  EXPECT_TRUE(Frame().IsValid(Commands<ActivateSkillCommand>()[2].skillInput.targetRef));
  ExpectGone("CapturePointButton");
}

TEST_F(HudJourney, KeysSelectAndOrderSquads) {
  Fight(false);
  Mouse::Move(Middle() + Vector2{-300, 250});
  Pull(Middle() + Vector2{300, -250});
  // The drag goes from the smaller x and larger y to the opposite corner. The frame is still
  // sorted: corner 0 has the smaller x, Middle().x - 300, and corner 2 the larger y, Middle().y +
  // 250.
  const auto frame = Expect("SelectionRect")->GetComponent<RectTransform>()->WorldCorners();
  EXPECT_NEAR(frame[0].x, Middle().x - 300, 2);
  EXPECT_NEAR(frame[2].y, Middle().y + 250, 2);
  LetGo();
  ExpectGone("SelectionRect");
  Use("Deselect/Available");
  ExpectGone("TroopsList/Selected");

  // The recruitment panel is hidden for as long as Shift is held, and comes back with its release.
  Keyboard::Press(Key::LeftShift);
  ExpectGone("Recruitment");
  Keyboard::Release(Key::LeftShift);
  Expect("Recruitment");

  Press(Key::Digit1);
  Expect("TroopsList/Selected");
  const auto squad = hud::SelectedSquads().at(0);
  // Moves the view off the squad first, so that the second press of its key has something to do:
  // the first press selects, the second brings the camera.
  LookAt({});
  Press(Key::Digit1);
  Until([&] { return Distance(OnScreen(squad->GetTransform()->Position()), Middle()) < 200; }, "the camera");

  Press(Key::R);
  Expect("Retreat/AvailableSecondary");
  // The same key now means the opposite: the first press sends the squad to retreat, this one
  // stops it.
  Press(Key::R);
  Expect("Retreat/Available");
  EXPECT_THAT(Commands<RetreatCommand>(), SizeIs(1));
  EXPECT_THAT(Commands<StopCommand>(), SizeIs(1));

  Press(Key::Delete);
  Expect("DisbandConfirmationTip");
  Picture("HudDisband");
  // The first press of Delete asks a question and gives no order; the second one confirms.
  EXPECT_THAT(Commands<DisbandCommand>(), IsEmpty());
  Press(Key::Delete);
  ExpectGone("TroopsList/Card");
  EXPECT_THAT(Commands<DisbandCommand>(), SizeIs(1));

  // The menu opens, closes by the close key, and opens again.
  const auto hud = TopWindow();
  for (const bool isOpen : {true, false, true, false}) {
    Press(isOpen ? Key::F10 : Key::Escape);
    // Waits for another window on top when the menu should be open, and for the HUD itself when it
    // should be closed.
    Until([&] { return (TopWindow() != hud) == isOpen; }, "the menu");
    Wait(kMoment);
    if (isOpen) Picture("HudMenu");
  }
}

TEST_F(HudJourney, AKeyMeansTheSquadThatThePlayerSawThere) {
  Fight(false);
  // Key 3 stands for row[2]. When places 0 and 4 fall, that squad moves up to the second place,
  // yet the key pressed right afterwards must still mean it. When row[2] itself falls, nobody else
  // may be disbanded in its stead.
  const struct {
    const char* happens;
    std::vector<std::size_t> lost;  // places in the row
    std::size_t disbanded;
  } cases[] = {{"nothing", {}, 1}, {"others fall", {0, 4}, 1}, {"it falls itself", {2}, 0}};
  for (const auto& [happens, lost, disbanded] : cases) {
    SCOPED_TRACE(happens);
    // Brings the row back to six after the losses of the round before, one recruit at a time, so
    // that places up to 4 exist.
    while (Row().size() < 6) {
      const auto before = Row().size();
      Recruit("usa_infantry");
      Until([&] { return Row().size() > before; }, "the recruit");
    }
    // Lets the row settle. Right after a change a digit still means the squad that stood there
    // before, and such a change must not reach into the next case.
    Wait(1200ms);
    Click("Select/Available");
    const auto row = Row();
    auto left = row;
    // Whatever happens, row[2] is gone at the end: it was disbanded by key or fell by itself. What
    // remains is the row without it and without the other losses.
    std::erase_if(left, [&](auto squad) {
      return squad == row[2] || std::ranges::any_of(lost, [&](auto place) { return squad == row[place]; });
    });
    for (const auto place : lost) Disband(Stage(), row[place]);
    Until([&] { return Row().size() == row.size() - lost.size(); }, "the losses");
    const auto before = Commands<DisbandCommand>().size();
    // Pressed as soon as the row has shrunk. The digit selects, the first Delete asks and the
    // second confirms.
    for (const auto key : {Key::Digit3, Key::Delete, Key::Delete}) Press(key);
    // Runs just in the case where the squad itself fell. The orders are meant for it, so they must
    // not go to those who still stand.
    for (int i = 0; i < 2 && disbanded == 0; ++i) ClickAt(Middle() + Vector2{0, 200}, PointerButton::Secondary);
    Picture(Format("HudLoss{0}", lost.size()));
    Wait(1200ms);
    EXPECT_EQ(Commands<DisbandCommand>().size() - before, disbanded);
    EXPECT_EQ(Row(), left);
  }
  EXPECT_THAT(Commands<MoveCommand>(), IsEmpty()) << "only the fallen one was sent away";
  Press(Key::Digit3);
  EXPECT_EQ(hud::SelectedSquads().at(0)->Entity(), Row().at(2)) << "the row has closed up";
}

TEST_F(HudJourney, WhatBeganLastIsCancelledFirst) {
  Fight(false);
  // Listed in the order in which they begin. The loop below walks the list backwards, so the
  // question about disbanding has to go first and the tooltip last, with the others still in place
  // at each step.
  const std::pair<const char*, std::function<void()>> all[] = {
      {"SupplyTooltip", [&] { Click("SupplyCounter"); }},
      {"RallyPointMode", [&] { Click("RallyPointModeOff"); }},
      {"Skill1/SelectionMode", [&] { Press(Key::Q); }},
      {"DisbandConfirmationTip", [&] { Press(Key::Delete); }},
  };
  Press(Key::Digit1);
  for (const bool isKey : {true, false}) {
    for (const auto& [shown, begin] : all) {
      begin();
      Expect(shown);
    }
    for (auto last = std::rbegin(all); last != std::rend(all); ++last) {
      EXPECT_TRUE(Find(last->first)) << last->first;
      isKey ? Press(Key::Escape) : ClickAt(Middle() + Vector2{0, 200}, PointerButton::Secondary);
      ExpectGone(last->first);
    }
  }
  EXPECT_TRUE(Find("TroopsList/Selected"));
  // Escape gives no orders. Of the four right clicks, three are used up by the question, the aim
  // and the rally point; the fourth closes the tooltip and also sends the squad, which makes 1.
  EXPECT_THAT(Commands<MoveCommand>(), SizeIs(1)) << "only a tooltip leaves the right button its order";

  Press(Key::Delete);
  Expect("DisbandConfirmationTip");
  // Other players' losses change the squads in the battle but not the selection, so the question
  // has to stay.
  for (const auto [entity, squad, owner] : Stage().Filter<Squad, PlayerComponent>())
    if (owner.value != Player()) Disband(Stage(), entity);
  Wait(kMoment);
  EXPECT_TRUE(Find("DisbandConfirmationTip")) << "the player's squads are still selected";
  const auto selected = hud::SelectedSquads();
  Use("usa_infantry/Card");
  // A changed selection withdraws the question, as a confirmation would now hit other squads than
  // those it was asked about.
  Until([&] { return hud::SelectedSquads() != selected; }, "the recruit, which is selected by itself");
  ExpectGone("DisbandConfirmationTip");
  EXPECT_THAT(Commands<DisbandCommand>(), IsEmpty());
}

TEST_F(HudJourney, ADoubleClickDoesNotUndoItself) {
  Fight(false);
  Press(Key::Digit1);
  for (const auto* const button : {"Retreat/Available", "Tier2/Available"}) {
    Hover(button);
    // The clicks begin 240 ms apart, 80 ms down and 160 ms up. By the second one the button may
    // already offer the opposite order, to stop or to cancel, and the click must not take it.
    for (int i = 0; i < 2; ++i) {
      Mouse::Press();
      Wait(80ms);
      Mouse::Release();
      Wait(160ms);
    }
  }
  Wait(kMoment);
  EXPECT_THAT(Commands<RetreatCommand>(), SizeIs(1));
  EXPECT_THAT(Commands<StopCommand>(), IsEmpty());
  EXPECT_THAT(Commands<TierUpgradeCommand>(), SizeIs(1));
  EXPECT_TRUE(Own().tierUpgrading);

  Hover("Retreat/AvailableSecondary");
  Expect("TooltipSystemStandalone", "Retreat (R)");
  Picture("HudHint");

  // What a click explains takes the hint's place, and stays.
  hud::ShowTooltip<OneLineFlexibleTooltip, OneLineFlexibleTooltipModel>(
      hud::TooltipCause::Click, {400, 400, 0}, [](OneLineFlexibleTooltipValues& model) { model.text = "Range +10%"; });
  // A hover's tooltip comes with a delay. This gives a late hint time to show itself and push the
  // explanation away, which it must not do.
  Wait(1s);
  Expect("TooltipSystemStandalone", "Range +10%");
}

TEST_F(HudJourney, QuickHandsGiveEachSquadItsOrder) {
  Fight(false);
  Use("usa_infantry/Card");
  Hover("Retreat");
  // The clicks are again about 240 ms apart, as in a double click, but the squad changes in
  // between, so each one counts. Squad 1 retreats, squad 2 retreats, squad 1 stops: two retreats
  // and one stop.
  for (const auto squad : {Key::Digit1, Key::Digit2, Key::Digit1}) {
    Press(squad);
    Wait(120ms);
    Mouse::Press();
    Wait(40ms);
    Mouse::Release();
    Wait(80ms);
  }
  Wait(kMoment);
  EXPECT_THAT(Commands<RetreatCommand>(), SizeIs(2));
  EXPECT_THAT(Commands<StopCommand>(), SizeIs(1)) << "the first one stays after all";
  Press(Key::Digit2);
  Wait(kMoment);
  // Squad 2 is selected and retreating, squad 1 has been stopped. Key and click come in one frame;
  // the click must go to squad 1 and add a third retreat, not stop squad 2.
  Keyboard::Press(Key::Digit1);
  Mouse::Press();
  Mouse::Release();
  Keyboard::Release(Key::Digit1);
  Wait(kMoment);
  EXPECT_THAT(Commands<RetreatCommand>(), SizeIs(3)) << "both hands press in the same frame";

  Press(Key::F10);
  Expect("BattleMenuUIWindow/Back");
  Wait(kMoment);
  Press(Key::Escape);
  Wait(50ms);
  ClickAt(Middle() + Vector2{0, 200}, PointerButton::Secondary);
  Wait(kMoment);
  EXPECT_THAT(Commands<MoveCommand>(), SizeIs(1)) << "the menu is still fading";

  const auto view = *hud::GroundUnder(Middle());
  Hover("TroopsList/Card");
  const auto card = Mouse::Position();
  // The two clicks on the card begin 240 ms apart, close enough for a double click, which would
  // move the camera. The right click between them has to break the pair.
  for (const auto button :
       {PointerButton::Primary, PointerButton::Secondary, PointerButton::Primary, PointerButton::Secondary}) {
    Mouse::Move(button == PointerButton::Primary ? card : Middle() + Vector2{0, 200});
    Mouse::Press(button);
    Wait(60ms);
    Mouse::Release(button);
    Wait(60ms);
  }
  Wait(kMoment);
  EXPECT_LT(Distance(*hud::GroundUnder(Middle()), view), 0.1f) << "two clicks on a card, but an order between them";
}

TEST_F(HudJourney, AnInterruptionAndASecondBattleKeepTheWholeHud) {
  Fight(false);
  Press(Key::Q);
  Expect("Skill1/SelectionMode");
  // Puts the battle back to the state it is in, which is an interruption for the HUD though
  // nothing has changed. The aim must still answer to the right button, and the squad keys must
  // still select.
  Game().Restore(Game().Snapshot());
  Wait(kMoment);
  ClickAt(Middle(), PointerButton::Secondary);
  ExpectGone("Skill1/SelectionMode");
  Press(Key::Digit1);
  Expect("TroopsList/Selected");
  LeaveBattle();

  StartBattle();
  Own().supply = 5000;
  Wait(kMoment);
  CheckScreen();
  for (const auto* const part : {"Minimap", "Score", "General", "TroopsList", "Resources", "Recruitment"}) Expect(part);
  // The second battle's HUD must be wired to the second battle: one recruit and one retreat, with
  // nothing counted twice or lost to the first.
  Use("usa_infantry/Card");
  Press(Key::Digit1);
  Press(Key::R);
  Wait(kMoment);
  EXPECT_THAT(Commands<RecruitSquadCommand>(), SizeIs(1));
  EXPECT_THAT(Commands<RetreatCommand>(), SizeIs(1));
}

TEST_F(HudJourney, WithoutFlagsTheScoreHasNoShelfForThem) {
  StartBattle();
  Expect("Score/Shelf");
  LeaveBattle();
  StartBattle(battle::BattleMode::AiMode1X1, "Coastlane", "Siege");
  // Waits until the score is there. Without this, the check for the missing shelf would also pass
  // on a HUD that hasn't appeared yet.
  Expect("Score/OwnBase");
  Picture("HudSiege");
  EXPECT_FALSE(Find("Score/Shelf"));
}

TEST_F(HudJourney, ASignalIsDraggedFromItsButton) {
  for (const bool isPhone : {false, true}) {
    Fight(isPhone, battle::BattleMode::PvpMode2X2);
    std::vector<battle::SignalEventData> signals;
    // Signals are collected from the service that delivers them, and not read from the recorded
    // commands.
    const auto listening = BattleServices::Get<battle::ITeamSignalizationService>()->OnSignalReceived.Subscribe(
        [&](const auto& signal, auto) { signals.push_back(signal); });
    const auto goal = Middle() + Vector2{0, 150};
    if (!isPhone) {
      Hover("Signals/AttackSignal");
      Pull(goal);
      Press(Key::F10);
      Expect("BattleMenuUIWindow/Back");
      Wait(kMoment);
      LetGo();
      EXPECT_THAT(signals, IsEmpty()) << "the button went up over a menu";
      Click("BattleMenuUIWindow/Back");
      ExpectGone("BattleMenuUIWindow");
    }
    Hover("Signals/AttackSignal");
    Pull(goal);
    const auto view = *hud::GroundUnder(Middle());
    if (isPhone) {  // The other thumb has its own business.
      const auto other = Middle() + Vector2{500, -100};
      // A second finger taps and presses again at the same place while the first one still drags.
      // Neither may move the camera or end the drag.
      Touches::Press(0, other);
      Touches::Release(0);
      Wait(kMoment);
      Touches::Press(0, other);
    }
    Wait(50ms);
    EXPECT_LT(Distance(*hud::GroundUnder(Middle()), view), 0.1f) << "phone: " << isPhone;
    // Taken before the release, so that it is the ground under the pointer as the player sees it
    // when letting go.
    const auto place = *hud::GroundUnder(goal);
    LetGo();
    Touches::Release(0);
    ASSERT_THAT(signals, SizeIs(1));
    EXPECT_EQ(signals[0].signalType, SignalType::Attack);
    // A signal's position is flat: its second coordinate is compared with z of the ground.
    EXPECT_LT(Distance(signals[0].position.ToEngineVector(), {place.x, place.z}), 1) << "phone: " << isPhone;
    LeaveBattle();
  }
}

TEST_F(HudJourney, SkillsInForceLeaveTheirNeighboursInSight) {
  const auto placeOf = [this](const std::string& name) {
    return plates::PlaceOf(*Expect(name)->GetComponent<RectTransform>());
  };
  // Rectangles that merely touch don't overlap: one from 0 to 10 and one from 10 to 20 share an
  // edge and pass.
  const auto overlap = [](const Rect& a, const Rect& b) {
    return a.x < b.Max().x && b.x < a.Max().x && a.y < b.Max().y && b.y < a.Max().y;
  };
  const auto checkNow = [&](const std::string& picture) {
    for (const auto* const name : {"Exit", "DropTimer", "Minimap", "Signals/AttackSignal", "Signals/AttentionSignal"})
      EXPECT_FALSE(overlap(placeOf("MyTeamSkillStatusList"), placeOf(name))) << name << ", " << picture;
  };
  const auto check = [&](const std::string& name) {
    for (const auto& shape : kScreenShapes) {
      shape.Apply();
      Wait(kMoment);
      const auto picture = Format("{0}{1}", name, shape.size.x);
      Picture(picture);
      checkNow(picture);
    }
  };
  for (const bool isPhone : {false, true}) {
    Fight(isPhone, battle::BattleMode::PvpMode2X2);
    check("HudPassiveSkills");
    for (const auto player : Game().LocalPlayers()) {
      const auto skills =
          Stage().Resolve(Stage().Get<SkillStates>(TryGetPlayerAvatarRef(Frame(), player))->skillStates);
      // Sets each skill of each local player's general in force at this moment, which fills the
      // list of skills.
      for (const auto skill : Frame().PlayerData<RuntimePlayer>(player)->general.skillIds)
        skills.GetOrAdd(skill).activateTime = Frame().GameTime();
    }
    lockstep::SessionRunner::Events()->resynced.Raise(Game());  // All of them come at once, as after a lost connection.
    // Runs a single frame, since the list must keep clear of its neighbours from the first frame
    // on and not just after the layout has settled.
    FrameLoop::RunFrame(16ms);
    checkNow("the first frame");
    check("HudManySkills");
    LeaveBattle();
  }
}

// GAME_RANDOM_SEED and GAME_RANDOM_STEPS make it another one, and longer.
TEST_F(HudJourney, RandomInputAndInterruptionsLeaveTheBattlePlayable) {
  // The same seed gives the same sequence of choices, so a failing run can be repeated.
  std::mt19937 chance(static_cast<unsigned>(NumberFrom("GAME_RANDOM_SEED", 1)));
  const auto below = [&](int end) { return static_cast<int>(chance() % static_cast<unsigned>(end)); };
  // Goes in steps of a hundredth from 0 to 99 percent of the screen, so a point never falls on the
  // far edge.
  const auto anywhere = [&] {
    return Vector2{Screen::Size().x * static_cast<float>(below(100)) / 100,
                   Screen::Size().y * static_cast<float>(below(100)) / 100};
  };
  constexpr int kStepsOfBattle = 250;  // One side would win a longer one.
  const int allSteps = NumberFrom("GAME_RANDOM_STEPS", 400);
  // The default of 400 steps makes two battles: 250 steps with the mouse layout, then 150 as on a
  // phone. More steps go on alternating.
  for (int done = 0; done < allSteps; done += kStepsOfBattle) {
    Fight(done / kStepsOfBattle % 2 == 1);
    Expect("Recruitment");  // while no explanation lies over anything
    const auto hud = TopWindow();
    for (int steps = std::min(allSteps - done, kStepsOfBattle); steps > 0; --steps) {
      Own().supply = 5000;
      Own().battlePoints = 100;
      // Of 20 equal chances, one is an interruption, seven are a key and twelve are a pointer
      // button.
      const int choice = below(20);
      if (choice == 0) {
        Game().Restore(Game().Snapshot());
      } else if (choice < 8) {
        // Reaches from the key numbered 4 up to and including NumpadPeriod: the largest value of
        // below is NumpadPeriod - 4.
        const auto key = static_cast<Key>(4 + below(static_cast<int>(Key::NumpadPeriod) - 3));
        const bool hasControl = below(4) == 0;
        if (hasControl) Keyboard::Press(Key::LeftCtrl);
        Keyboard::Press(key);
        // Holds for 0, 40 or 80 ms. With 0 the press and the release come without a frame of
        // waiting between them.
        Wait(below(3) * 40ms);
        Keyboard::Release(key);
        if (hasControl) Keyboard::Release(Key::LeftCtrl);
      } else {
        const auto button = static_cast<PointerButton>(below(3));
        Mouse::Move(anywhere());
        Mouse::Press(button);
        // A third of the clicks become drags to some other place.
        if (below(3) == 0) {
          Wait(40ms);
          Mouse::Move(anywhere());
        }
        Wait(below(3) * 40ms);
        Mouse::Release(button);
      }
      Wait(40ms);
      // The menu would let the player surrender.
      for (int i = 0; i < 10 && TopWindow() != hud; ++i) {
        if (TopWindow() == "TooltipSystemMobile") ClickAt({1, 1});  // In battles the close key leaves it open.
        Keyboard::Press(Key::Escape);
        Wait(40ms);
        Keyboard::Release(Key::Escape);
        Wait(kMoment);
      }
    }
    ASSERT_EQ(TopWindow(), hud);
    Own().supply = 5000;
    for (const auto [entity, squad, owner] : Stage().Filter<Squad, PlayerComponent>())  // makes room for another one
      if (owner.value == Player()) Disband(Stage(), entity);
    const auto before = Commands<RecruitSquadCommand>().size();
    // The condition clicks by itself, again and again: the card may still be cooling down, and on
    // a phone a first tap just explains.
    Until(
        [&] {
          Use("usa_infantry/Card");
          return Commands<RecruitSquadCommand>().size() > before;
        },
        "a recruit");
    LeaveBattle();
  }
}

// No variant of the HUD has these.
TEST_F(HudJourney, PartsForOtherLayoutsWork) {
  Fight(false);
  const auto hud = Expect("Troops")->GetTransform();
  const auto tier = Instantiate(LoadTemplate("Tier", R"({"UITierUpButton": {}, "UIObject": {}, "children": {
      "UpgradeButton": {"UIButton": {}}, "CancelButton": {"UIButton": {}}, "Available": {}, "Unavailable": {},
      "Locked": {}, "Progress": {"Image": {}}, "GeneralProgressBar": {"Image": {}}}})"),
                                hud)
                        ->GetComponent<hud::UITierUpButton>();
  using enum hud::UITierUpButton::State;
  tier->Init(2);
  EXPECT_EQ(tier->GetState(), Available);
  // The buttons come in the order of the template's children, so 0 is UpgradeButton and 1, used
  // below, is CancelButton.
  tier->GetComponentsInChildren<UIButton>(true)[0]->Clicked.Raise();
  Until([&] { return tier->GetState() == Unlocking; }, "the upgrade");
  tier->GetComponentsInChildren<UIButton>(true)[1]->Clicked.Raise();
  Until([&] { return tier->GetState() == Available; }, "the upgrade's end");

  const auto skill = Instantiate(LoadTemplate("Skill", R"({"SkillButton": {"_useButtons": ["Use"]}, "UIObject": {},
      "children": {"Use": {"UIButton": {}}, "CostText": {"Label": {}}, "CooldownText": {"Label": {}},
      "NotAvailableState": {}, "AvailableState": {}, "SelectionModeState": {}, "ActivatedState": {},
      "OnCooldownState": {}, "ProgressImage": {"Image": {}}}})"),
                                 hud)
                         ->GetComponent<hud::SkillButton>();
  skill->Init(*widgets::LocalBattle::Find(), 3, "skill_point_shelling", "usa_general_scout");
  Wait(kMoment);
  EXPECT_EQ(skill->State(), SkillStateType::ReadyToUse);

  const auto menu = Instantiate(LoadTemplate("Menu", R"({"BattleBlurScreenshot": {}, "children": {
      "RawImage": {"RawImage": {}}}})"),
                                hud)
                        ->GetComponent<hud::BattleBlurScreenshot>();
  const auto still = menu->GetComponentInChildren<RawImage>();
  bool isUnloaded = false;
  // The flag becomes true just when the callback runs with the picture still hidden. If the
  // picture were shown before that, the wait below would fail.
  menu->CaptureScreenshotForMenuBackground([&] { isUnloaded = !still->GetGameObject()->IsActive(); }).Forget();
  Until([&] { return isUnloaded; }, "the capture");
  EXPECT_TRUE(still->IsActiveAndEnabled() && still->MainTexture());
}

TEST_F(HudJourney, AFullArmyFitsAndItsSkillsAnswer) {
  for (const bool isPhone : {false, true}) {
    Fight(isPhone, battle::BattleMode::PvpMode2X2);
    CheckScreen();
    Own().tier = 3;
    // The headquarters lose a fifth of their income to a large army, and a depot that brings as much loses nothing.
    for (auto [entity, generator, owner] : Stage().Filter<ResourceGenerator, PlayerComponent>()) {
      if (owner.value != Player()) continue;
      const auto depot = Stage().Create();
      Stage().Set(depot, owner);
      Stage().Set(depot, ResourceGenerator{.supplyPerSecond = generator.supplyPerSecond, .enabled = true});
      generator.debuffStagesData = {lockstep::AssetIdOf("Battle/Rules/LargeArmy")};
      // One generator of the player is enough. Leaving here also keeps the loop from meeting the
      // depot it has just created.
      break;
    }
    for (const auto* const card : {"usa_infantry", "usa_scout_car", "usa_rocket_team", "usa_artillery", "usa_tank",
                                   "usa_infantry", "usa_infantry", "usa_anti_tank_gun", "usa_carrier", "usa_scout_car",
                                   "usa_infantry", "usa_rocket_team", "usa_tank", "usa_infantry"})
      Recruit(card);
    const auto place = TryGetRecruiter(Frame(), Player())->rallyPoint;
    const auto addTruck = [&] {
      InstantiateUnitSquad(Stage(), {lockstep::AssetIdOf("Battle/Units/usa_repair_truck/Squad")},
                           {.player = Player(), .position = place, .destination = place});
      Wait(2s);
    };
    addTruck();

    const auto items = Scenes::FindComponent<hud::UITroopsList>()->SquadItems();
    // One squad from the start, 14 cards and the truck.
    ASSERT_THAT(items, SizeIs(16));
    // Headquarters and depot bring the same. A fifth off one of two equal halves is a tenth of the
    // whole, hence -10%.
    Expect("DebuffEconomyUIElement/Tag", "-10%");
    // The cards in the row share a name, so the truck's gets its own to be found by.
    items.back()->GetGameObject()->SetName("Truck");
    Use("Truck/Card");
    Expect("SquadSkill", "Mine");
    FillNotices();
    CheckScreen();
    for (const auto size : {Screen::Size(), Vector2{1280, 720}, Vector2{1440, 1080}, Vector2{2520, 1080}}) {
      // The other sizes serve the pictures alone, so without a folder for them the loop ends in
      // its first round.
      if (!std::getenv("GAME_PICTURE_FOLDER")) break;
      const auto before = Screen::Size();
      Screen::SetSize(size);
      FillNotices();
      Picture(Format("HudFullArmy{0}", size.x));
      Screen::SetSize(before);
    }
    isPhone ? Click("SquadSkill/ActivationButton") : Press(Key::T);
    Expect("SquadSkill/CooldownText");
    EXPECT_THAT(Commands<ActivateSquadSkillCommand>(), SizeIs(1));
    addTruck();
    Hover("SquadSkill");
    // The first truck's skill is cooling down. The second truck is selected and the button pressed
    // in the same frame, so the button must already act for the new selection.
    hud::Execute(
        input::SelectSquadsInputCommand{{Scenes::FindComponent<hud::UITroopsList>()->SquadItems().back()->Squad()}});
    Mouse::Press();
    Mouse::Release();
    Wait(kMoment);
    EXPECT_THAT(Commands<ActivateSquadSkillCommand>(), SizeIs(2)) << "the next one is ready in the same frame";
    Mouse::Move(Middle());
    if (!isPhone) {
      for (const auto* const button : {"SquadSkill", "Skill1"}) {
        Hover(button);
        Expect("SkillTooltip");
        Press(Key::Delete);
        Expect("DisbandConfirmationTip");
        ExpectGone("SkillTooltip");  // It would cover the question.
        Press(Key::Escape);
        ExpectGone("DisbandConfirmationTip");
      }
      Hover("SquadSkill");
      Expect("SkillTooltip");
      // Selects a squad without a skill. The pointer hasn't moved, so the tooltip has to go
      // together with the button under it.
      Press(Key::Digit9);
      ExpectGone("SquadSkill");
      ExpectGone("SkillTooltip");
      Press(Key::M);
      Wait(kMoment);
      EXPECT_THAT(Commands<SwitchDeploymentModeCommand>(), SizeIs(1));

      Press(Key::Escape);
      // The list was taken before the second truck came, so its last item is still the first
      // truck.
      TellOfCover(items.back()->Squad()->Entity());
      Expect("SquadSkill");
    }
    LeaveBattle();
  }
}

TEST_F(HudJourney, OnAPhoneAFirstTapExplainsAndASecondActs) {
  Fight(true);
  Use("usa_infantry/Card");
  Expect("Recruitment/Info", "Riflemen");
  ClickAt(Middle() + Vector2{300, 100});
  ExpectGone("Recruitment/Info");
  EXPECT_THAT(Commands<RecruitSquadCommand>(), IsEmpty());
  // Hovers just to learn where the button is. The explanation will cover it, and a tap there must
  // close the explanation without reaching the button, which would bring up Done.
  Hover("AddToGroupButton");
  const auto hidden = Mouse::Position();
  Use("usa_infantry/Card");
  Expect("Recruitment/Info", "Riflemen");
  ClickAt(hidden);  // below the explanation
  ExpectGone("Recruitment/Info");
  EXPECT_FALSE(Find("Done"));
  Use("usa_infantry/Card");
  Use("usa_infantry/Card");
  EXPECT_THAT(Commands<RecruitSquadCommand>(), SizeIs(1));

  // The mark is where a card is pulled, and not in the middle, where taps land others.
  Hover("usa_scout_car/Card");
  Pull(Middle() + Vector2{400, 150});
  EXPECT_FALSE(Find("ConfirmLanding"));
  Picture("HudPhonePull");
  // The other thumb pulls one, too, before this one lets go.
  const auto card = Expect("usa_infantry/Card")->GetComponent<RectTransform>()->WorldCorners();
  // Corners 0 and 2 lie opposite each other, so their mean is the middle of the card.
  Touches::Press(0, {(card[0].x + card[2].x) / 2, (card[0].y + card[2].y) / 2});
  Touches::Move(0, Middle() + Vector2{300, 150});
  LetGo();
  EXPECT_THAT(Commands<RecruitAndMoveSquadCommand>(), SizeIs(1));
  // The first landing is done but the second finger still aims, so clicks must stay taken until
  // that one lifts as well.
  EXPECT_TRUE(battle::CurrentActions::TakeClicks()) << "its mark has gone";
  Touches::Release(0);
  Wait(kMoment);
  EXPECT_THAT(Commands<RecruitAndMoveSquadCommand>(), SizeIs(2));
  EXPECT_FALSE(battle::CurrentActions::TakeClicks());

  Use("Group1");
  Expect("Group1/Count", "1");
  Hover("Group1");
  // A tap on the group has filled it; a press that is held opens its menu instead. The tap 120
  // below the menu's centre then empties the group.
  Mouse::Press();
  Expect("RadialMenu");
  LetGo();
  Picture("HudPhoneGroups");
  Hover("RadialMenu");
  ClickAt(Mouse::Position() - Vector2{0, 120});
  ExpectGone("Group1/Count");
  Use("TroopsList/Card");
  Use("AddToGroupButton");
  Picture("HudPhoneAdding");
  Use("Done/Button");
  ExpectGone("Done");

  Use("Tier2/Available");
  Expect("Tier2/TierTooltip");
  Picture("HudPhoneTier");
  Use("Tier2/AvailableSelected");
  EXPECT_THAT(Commands<TierUpgradeCommand>(), SizeIs(1));

  // While a landing is aimed, taps bring their place under its mark, and signs let them through.
  Use("TroopsList/Card");
  const auto covers = Scenes::FindComponents<views::CoverView>();
  const auto wayTo = [](const auto& cover) { return Distance(cover->GetTransform()->Position(), RallyPoint()); };
  // The cover nearest to the rally point is brought into view, so that its sign is there to be
  // tapped during the aiming.
  LookAt(std::ranges::min(covers, {}, wayTo)->GetTransform()->Position());
  Use("usa_machine_gun/Card");
  Use("usa_machine_gun/Card");
  Picture("HudPhoneLanding");
  const auto sign = Expect("GoIn")->GetTransform()->Position();
  ClickAt({sign.x, sign.y});
  LookAt(RallyPoint());
  Vector3 place;
  for (const auto& offset : {Vector2{250, 120}, Vector2{-150, 60}, Vector2{120, -40}}) {
    // Noted before the tap, because the tap moves the camera and the same screen point then lies
    // over other ground. The second of waiting lets the camera arrive. The last of the three
    // places is where the squad must land.
    place = *hud::GroundUnder(Middle() + offset);
    ClickAt(Middle() + offset);
    Wait(1s);
  }
  Use("ConfirmLanding");
  ASSERT_THAT(Commands<TargetedRecruitSquadCommand>(), SizeIs(1));
  EXPECT_LT(Distance(ToVector3(Commands<TargetedRecruitSquadCommand>()[0].target), place), 1);
  EXPECT_THAT(Commands<MoveCommand>(), IsEmpty());
  EXPECT_THAT(Commands<InCoverCommand>(), IsEmpty());

  LookAt({});
  Use("Skill2/AvailableNotSelected");
  Expect("SkillInfoBattleTooltip");
  Picture("HudPhoneSkill");
  Use("Skill2/AvailableSelected");
  // A tap on the joystick without a pull gives up the aim and spends nothing.
  Use("Joystick");
  ExpectGone("Joystick");
  EXPECT_THAT(Commands<ActivateSkillCommand>(), IsEmpty());
  Use("Skill2/AvailableNotSelected");
  Use("Skill2/AvailableSelected");
  Hover("Joystick");
  Pull(Middle() + Vector2{140, 0});
  Picture("HudPhoneArrow");
  LetGo();
  EXPECT_THAT(Commands<ActivateSkillCommand>(), SizeIs(1));

  Use("Exit");
  Click("ConfirmButton");
  Until([] { return !Commands<SurrenderCommand>().empty(); }, "the surrender");
  Until([&] { return TopWindow().find("GameOver") != std::string::npos; }, "the result");
}

// Most of the slow frame had passed before the finger came.
TEST_F(HudJourney, OnAPhoneASlowFrameMakesNoHoldOfATap) {
  Fight(true);
  const auto tap = [this](const char* name) {
    Hover(name);
    Mouse::Press();
    // The finger is already down when a frame of 600 ms is reported. Counted in full, it would
    // turn the tap into a hold, and open the menu or the hint in place of the order.
    FrameLoop::RunFrame(600ms);
    FrameLoop::RunFrame(16ms);
    LetGo();
  };
  Use("TroopsList/Card");
  Use("Group1");
  Expect("Group1/Count", "1");
  tap("Group1");
  EXPECT_FALSE(Find("RadialMenu"));
  tap("Retreat/Available");
  EXPECT_THAT(Commands<RetreatCommand>(), SizeIs(1));
}

// The hint goes with the finger, and also when something else happens meanwhile.
TEST_F(HudJourney, OnAPhoneAHoldExplainsAndGivesNoOrder) {
  Fight(true);
  constexpr auto kHint = "TooltipSystemMobile/SimpleTooltip";
  Subscription question;
  const std::pair<const char*, std::function<void()>> all[] = {
      {"the finger lifts", [&] { LetGo(); }},
      {"the finger leaves", [&] { Mouse::Move(Middle()); }},
      {"a question opens", [&] { question = battle::CurrentActions::Begin({.cancel = [] {}}); }},
      {"the squads are gone", [] { hud::Execute(input::DeselectAllInputCommand()); }},
      {"the battle ends", [&] { Win(); }},
  };
  for (const auto& [name, happen] : all) {
    SCOPED_TRACE(name);
    // One of the cases deselects the squads, and the retreat button needs a selection.
    if (!Find("TroopsList/Selected")) Use("TroopsList/Card");
    Hover("Retreat/Available");
    const auto button = Mouse::Position();
    Mouse::Press();
    Expect(kHint, "Retreat");
    Expect(kHint, "Squads run home to recover. A second tap stops them.");
    Picture("HudPhoneHint");
    happen();
    ExpectGone(kHint);
    // Brings the finger back over the button before it lifts. Even then the release must not count
    // as a tap, since the hold has already been answered with a hint.
    Mouse::Move(button);
    LetGo();
    question.End();
  }
  EXPECT_THAT(Commands<RetreatCommand>(), IsEmpty());
}

TEST_F(HudJourney, OnAPhoneAnExplanationEndsWithTheBattle) {
  Fight(true);
  Use("Score/VictoryPoints");
  Expect("SimpleTooltip", "Victory points");
  const auto cornersOf = [&](const char* name) { return Find(name)->GetComponent<RectTransform>()->WorldCorners(); };
  // The upper edge of the tooltip must not rise above the lower edge of the score.
  EXPECT_LE(cornersOf("SimpleTooltip")[2].y, cornersOf("Score/VictoryPoints")[0].y) << "it covers what it explains";
  Picture("HudPhoneScore");
  // The explanation is still open when the battle is won, and must not keep the result from coming
  // up on top.
  Win();
  Until([&] { return TopWindow().find("GameOver") != std::string::npos; }, "the result");
}

}  // namespace
}  // namespace game
