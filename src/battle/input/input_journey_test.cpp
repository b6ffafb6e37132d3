// Battles played by real pointer, key and finger events. Orders are read from the battle's recording.
#include <gmock/gmock.h>

#include "battle/camera/home_camera_controller.h"
#include "battle/camera/plane_targeting_util.h"
#include "battle/contracts/battle_hud.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/contracts/current_action.h"
#include "battle/contracts/map_settings_holder.h"
#include "battle/input/input_controller.h"
#include "battle/input/input_helper.h"
#include "battle/input/standalone_input_controller.h"
#include "battle/plates/ui_cover_panel_item.h"
#include "battle/signals/signal_view.h"
#include "battle/signals/team_signalization_service.h"
#include "battle/views/building_view.h"
#include "battle/views/cover_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/squad_view.h"
#include "battle/views/unit_view.h"
#include "client/testing/battle_journey.h"
#include "framework/locators/global_services.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "simulation/bot/commands.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/teams.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_orders.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/input/input_actions.h"

namespace game::input {
namespace {

using namespace std::chrono_literals;
using battle::BattleMode;
using camera::HomeCameraController;
using lockstep::PlayerRef;
using simulation::MoveCommand;
using ::testing::AllOf;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Not;
using ::testing::SizeIs;
using ::testing::UnorderedElementsAre;

// The usual step of time in these tests. A Drag takes ten of them for its way, then 200 ms of rest
// and one more after the release: 640 ms.
constexpr auto kFrame = 40ms;
constexpr Vector3 kField{24, 0, -34};  // open ground, far from both sides' own squads

// Two squads of the player stand on the field, left and right of the view's middle. The bots do nothing.
class InputJourney : public BattleJourney {
 protected:
  void Begin(bool isPhone = false, BattleMode mode = BattleMode::AiMode1X1) {
    Start({.isPhone = isPhone});
    Enter(mode);
  }

  // Apart from Begin, so that a test can enter a second battle with the same client. The view must
  // be on the field before the squads are spawned, because Ground() casts its ray through the
  // current camera.
  void Enter(BattleMode mode = BattleMode::AiMode1X1) {
    StartBattle(mode, mode == BattleMode::PvpMode2X2 ? "ThreeBridges" : "Coastlane");
    simulation::FreezeBotLogicCommand freeze;
    freeze.freezeBotLogic = true;
    freeze.Execute(Stage(), Me());
    Rig().LookAt(kField, true, true);
    // The squads stand 260 pixels left and right of the screen's middle. The rectangles and clicks
    // of the tests are measured against these places.
    _left = Spawn("usa_infantry", Me(), Ground(Middle(-260, 0)));
    _right = Spawn("usa_anti_tank_gun", Me(), Ground(Middle(260, 0)));
  }

  void TearDown() override {
    Mouse::Leave();
    BattleJourney::TearDown();
  }

  static PlayerRef Me() { return Game().LocalPlayers().front(); }
  // Gives the first other player on the wanted side, or an empty reference if there is none, as
  // for an ally in a battle of one against one.
  static PlayerRef Other(bool isAlly) {
    for (const auto player : Game().LocalPlayers())
      if (player != Me() && simulation::ArePlayersInSameTeam(Frame(), player, Me()) == isAlly) return player;
    return {};
  }

  // Creates the squad straight in the simulation and waits for its view. Pass false for isSeen
  // when the squad stays hidden from the player, or the wait for its visibility would not end
  // well.
  SquadRef Spawn(const std::string& unit, PlayerRef owner, const Vector3& at, bool isSeen = true) {
    simulation::SquadSpawn spawn;
    spawn.player = owner;
    // Position and destination are the same, so the squad has nowhere to walk after it has
    // appeared.
    spawn.position = spawn.destination = {lockstep::ToFP(at.x), 0, lockstep::ToFP(at.z)};
    const auto entity = InstantiateUnitSquad(Stage(), {lockstep::AssetIdOf("Battle/Units/" + unit + "/Squad")}, spawn);
    // Looks the view up on each call, since it need not exist yet right after the spawn.
    const auto view = [=] {
      return BattleServices::Get<views::PooledEntityViewUpdater>()->GetView<views::SquadView>(entity);
    };
    Until([&] { return view() && (view()->IsVisibleOnMap() || !isSeen); }, "the squad's view");
    Wait(1s);
    return view();
  }

  static HomeCameraController& Rig() { return *HomeCameraController::Instance(); }
  static const std::vector<SquadRef>& Selected() { return InputController::Find()->SelectedSquads(); }
  // Offsets are in pixels, to the right and up. Middle(0, -200) lies below the middle, and many
  // tests use it as a free piece of ground.
  static Vector2 Middle(float right = 0, float up = 0) { return Screen::Size() * 0.5f + Vector2{right, up}; }
  static Vector3 Ground(Vector2 screenPoint) {
    // The result is dereferenced unchecked, so the point's ray has to meet the ground plane.
    return *camera::PlaneTargetingUtil::RaycastPlane(screenPoint, *Camera::Main());
  }
  static Vector2 OnScreen(const Component& view) {
    // Aims 0.8 units above the view's origin, so that the pointer meets the body and not the
    // ground at its foot.
    const auto point = Camera::Main()->WorldToScreenPoint(view.GetTransform()->Position() + kVectorUp * 0.8f);
    return {point.x, point.y};
  }
  // The squad must still have a leader; a squad that has been disbanded can't be aimed at.
  static Vector2 OnScreen(SquadRef squad) { return OnScreen(*squad->TryGetSquadLeader()); }

  void Drag(Vector2 from, Vector2 to, PointerButton button = PointerButton::Primary) {
    Mouse::Move(from);
    Mouse::Press(button);
    Glide([&](float part) { Mouse::Move(Lerp(from, to, part)); });
    // The pointer rests before the button goes up, so a drag of the view ends without the glide
    // that a release in movement would cause.
    Wait(200ms);
    Mouse::Release(button);
    Wait(kFrame);
  }

  // Calls moveTo with 0.1, 0.2 and so on up to 1, each after a frame. No frame follows the last
  // call, so a caller that needs the final position processed has to wait for one.
  void Glide(const std::function<void(float)>& moveTo) {
    for (int step = 1; step <= 10; ++step) {
      Wait(kFrame);
      moveTo(static_cast<float>(step) / 10);
    }
  }

  // Each touch lasts 80 ms with a gap of 80 ms, so two of them begin 160 ms apart and make a
  // double tap.
  void TapAt(Vector2 point, int times = 1) {
    for (; times > 0; --times) {
      Touches::Press(0, point);
      Wait(80ms);
      Touches::Release(0);
      Wait(80ms);
    }
    // Keeps the next call's touch from joining this one as a double tap.
    Wait(400ms);
  }

  // The wait after the release is part of the call, so consecutive Holds are separate key presses
  // with 200 ms between them.
  void Hold(Key key, std::chrono::milliseconds time = kFrame) {
    Keyboard::Press(key);
    Wait(time);
    Keyboard::Release(key);
    Wait(200ms);
  }

  // Where the view comes to rest.
  Vector3 Settled() {
    // After three seconds the centre is compared with the one a second later and may differ by
    // 0.05 units. Each call therefore lets four seconds of the battle pass, in which squads may
    // move, too.
    Wait(3s);
    const auto centre = Ground(Middle());
    Wait(1s);
    EXPECT_LT(Distance(Ground(Middle()), centre), 0.05f) << "the view doesn't rest";
    return centre;
  }

  SquadRef _left;
  SquadRef _right;
};

TEST_F(InputJourney, TheMouseSelectsAndOrders) {
  Begin();
  // HasTapMode asks for this setting just when there is no mouse, so it must not change anything
  // in this test.
  SettingsController::SetTapModeType(TapModeType::DoubleTapOnly);  // for fingers
  ClickAt(OnScreen(_left));
  EXPECT_THAT(Selected(), ElementsAre(_left));
  ClickAt(Middle(0, -200));
  EXPECT_THAT(Commands<MoveCommand>(), IsEmpty()) << "the left button gives no move";

  Mouse::Move(OnScreen(_right));
  Mouse::Press(PointerButton::Primary);
  // One long frame lies between press and release. The click has to count although the button was
  // down for half a second.
  FrameLoop::RunFrame(500ms);
  Mouse::Release(PointerButton::Primary);
  Wait(200ms);
  EXPECT_THAT(Selected(), ElementsAre(_right)) << "a slow frame lost the click";

  Keyboard::Press(Key::LeftCtrl);
  // A point on the squad's plate, so this click goes through the HUD; the next one on the same
  // squad meets its body in the scene.
  ClickAt(*battle::IBattleHud::Find()->TryGetPlatePosition(*_left) - Vector2{1, 0});
  EXPECT_THAT(Selected(), UnorderedElementsAre(_left, _right)) << "the key adds a click";
  // With the key held a click on a selected squad takes it out. The selection goes from both to
  // the right one, back to both by the rectangle, and to the right one again.
  ClickAt(OnScreen(_left));
  // A square of 240 pixels around the left squad. The right one stands 520 pixels away and is not
  // touched by it.
  Drag(OnScreen(_left) - Vector2{120, 120}, OnScreen(_left) + Vector2{120, 120});
  EXPECT_THAT(Selected(), UnorderedElementsAre(_left, _right)) << "and a rectangle";
  ClickAt(OnScreen(_left));
  EXPECT_THAT(Selected(), ElementsAre(_right)) << "and isn't over after that";
  Keyboard::Release(Key::LeftCtrl);

  // Without the key the rectangle replaces the selection. It spans 420 pixels to each side and so
  // holds both squads at 260.
  Drag(Middle(-420, -160), Middle(420, 160));
  EXPECT_THAT(Selected(), UnorderedElementsAre(_left, _right));
  // Drawing a rectangle takes the camera's input away, and its end must give it back.
  EXPECT_TRUE(Rig().IsInputActive());

  // The order's event comes with the press, ahead of any frame.
  const auto target = Ground(Middle(0, -200));
  int marks = 0;
  const auto listener = GameObject::Create("Listener");
  GlobalServices::Get<battle::InputEventBus>()->Subscribe<battle::MoveToEvent>(listener.Get(),
                                                                               [&](const auto&) { ++marks; });
  Mouse::Move(Middle(0, -200));
  Mouse::Press(PointerButton::Secondary);
  EXPECT_EQ(marks, 1);
  Mouse::Release(PointerButton::Secondary);
  Wait(200ms);
  Picture("input_move");
  // One command carries both squads; two commands of one squad each would fail here.
  const auto moves = Commands<MoveCommand>();
  ASSERT_THAT(moves, SizeIs(1));
  EXPECT_THAT(moves[0].selected, UnorderedElementsAre(_left->Entity(), _right->Entity()));
  EXPECT_LT(Distance(ToVector3(moves[0].target), target), 0.5f);
  EXPECT_TRUE(moves[0].attackAllowed);

  const auto enemy = Spawn("germany_heavy_tank", Other(false), Ground(Middle(0, 220)));
  // Both buttons attack an enemy. The secondary one comes first and the primary one must add a
  // second order, not a selection.
  for (const auto button : {PointerButton::Secondary, PointerButton::Primary}) ClickAt(OnScreen(enemy), button);
  Picture("input_attack");
  const auto attacks = Commands<simulation::AttackUnit>();
  ASSERT_THAT(attacks, SizeIs(2));
  // The order names the unit that was hit, here the leader, and not the squad's entity.
  EXPECT_EQ(attacks[0].unitRef, enemy->TryGetSquadLeader()->Entity());
  EXPECT_TRUE(Rig().IsInputActive()) << "the trembling click began a rectangle, and the attack ended its state";

  Hold(Key::Escape);
  EXPECT_THAT(Selected(), IsEmpty());
}

TEST_F(InputJourney, ModesAndBlockersChangeWhatAClickMeans) {
  Begin();
  const auto input = InputController::Find();
  // With nobody selected, the secondary button on free ground selects nobody either.
  ClickAt(Middle(0, -200), PointerButton::Secondary);
  EXPECT_THAT(Selected(), IsEmpty());
  const auto twin = Spawn("usa_infantry", Me(), Ground(Middle(-540, 0)));
  ClickAt(OnScreen(_left), PointerButton::Secondary);
  // The secondary button on an own squad acts as a double tap and takes the kind. A superset is
  // enough, since other infantry of the player may be on the map; the gun is of another kind and
  // must be missing.
  EXPECT_THAT(Selected(), AllOf(testing::IsSupersetOf({_left, twin}), Not(Contains(_right))));

  // A squad that is still landing hears no order, and neither does anybody else then.
  const auto landing = Spawn("usa_machine_gun", Me(), Ground(Middle(0, 200)));
  // Puts the squad into the landing state by hand: each unit gets its present position as target
  // and a running index, then the squad itself is marked.
  int place = 0;
  for (const auto unit : Frame().Resolve(landing->Read<simulation::Squad>()->units))
    Stage().Set(unit, simulation::DelayedAppearingUnit{
                          .targetPoint = Frame().Get<lockstep::Transform3D>(unit)->position, .index = place++});
  Stage().Set(landing->Entity(), simulation::DelayedAppearingSquad());
  // Others are selected first, so that the empty selection below shows that choosing the landing
  // squad has cleared them. Without that the order would go to the wrong squads.
  input->ExecuteCommand(SelectSquadsInputCommand{{_left, _right}});
  Wait(100ms);
  GameplayCommands::SelectSquad(landing, {});
  ClickAt(Middle(0, -200), PointerButton::Secondary);
  EXPECT_THAT(Selected(), IsEmpty());
  EXPECT_THAT(Commands<MoveCommand>(), IsEmpty());

  // The subscription belongs to the listener object and not to this scope. With a shared counter,
  // an event that comes after the locals have ended still finds one alive.
  const auto selections = std::make_shared<int>(0);
  const auto listener = GameObject::Create("Listener");
  GlobalServices::Get<battle::InputEventBus>()->Subscribe<battle::SquadSelectionChangedEvent>(
      listener.Get(), [selections](const auto&) { ++*selections; });
  // The corner moves 84 pixels right and 48 up per step. The left squad comes in at about the
  // fourth step and the right one at about the ninth, which makes two events. The landing squad at
  // (0, 200) lies inside as well but can't be selected.
  Drag(Middle(-420, -160), Middle(420, 320));
  EXPECT_THAT(Selected(), UnorderedElementsAre(_left, _right));
  EXPECT_EQ(*selections, 2) << "a rectangle around it selects the others anew with each movement";

  // The twin stands at -540, left of the rectangle, so it stays selected through the additive key
  // alone and not by being inside.
  input->ExecuteCommand(SelectSquadsInputCommand{{twin}});
  Keyboard::Press(Key::LeftCtrl);
  Mouse::Move(Middle(-420, -160));
  Mouse::Press();
  Glide([&](float part) {
    Mouse::Move(Lerp(Middle(-420, -160), Middle(420, 160), part));
    // The parts are step / 10 in float, which gives the same values as these literals, so each
    // comparison holds for exactly one step.
    if (part == 0.5f) simulation::Disband(Stage(), twin->Entity());
    // The reset comes after the ninth movement, so just the events of the last step are counted.
    // By then both squads are inside and nothing may change any more.
    if (part == 0.9f) *selections = 0;
  });
  EXPECT_EQ(*selections, 0) << "so does one that adds to a squad which has fallen meanwhile";
  Mouse::Release();
  Keyboard::Release(Key::LeftCtrl);
  // Leaves a known selection for the blocks below, which check that it survives them.
  ClickAt(OnScreen(_left));

  {
    // Both blocks end with this scope. That they worked shows further down, where the left squad
    // is still the selected one and no move has been recorded.
    const auto noSelection = input->componentsBlocker->allowSquadSelectionPredicate.Add([] { return false; });
    const auto noMoves = input->componentsBlocker->allowMoveTo.Subscribe([](auto&&...) { return false; });
    ClickAt(OnScreen(_right));
    ClickAt(Middle(0, -200), PointerButton::Secondary);
  }

  // While a target is chosen, the buttons confirm and cancel and do nothing else.
  std::string heard;
  Subscription aim, question;
  // Starts two actions on top of each other. The later one can be cancelled but has no confirm, so
  // a confirmation passes it and reaches the aim.
  const auto begin = [&] {
    aim = battle::CurrentActions::Begin({.cancel =
                                             [&] {
                                               heard += "cancel ";
                                               aim.End();
                                             },
                                         .confirm = [&] { heard += "confirm "; }});
    question = battle::CurrentActions::Begin({.cancel = [&] {
      heard += "no ";
      question.End();
    }});
  };
  begin();
  // Confirms the aim and must not select the right squad as well. The two secondary clicks then
  // end the question first and the aim second.
  ClickAt(OnScreen(_right));
  for (int i = 0; i < 2; ++i) ClickAt(Middle(0, -200), PointerButton::Secondary);
  // Begun anew, since both have ended. Escape has to take them off in the same order as the
  // secondary button did.
  begin();
  for (int i = 0; i < 2; ++i) Hold(Key::Escape);
  EXPECT_EQ(heard, "confirm no cancel no cancel ");

  // While an area is chosen the drag draws no rectangle. The click after it places the attack and
  // brings the state back to Default.
  input->ExecuteCommand(StartSelectingAreaInputCommand());
  Drag(Middle(-420, -160), Middle(420, 160));
  EXPECT_THAT(Selected(), ElementsAre(_left));
  EXPECT_THAT(Commands<MoveCommand>(), IsEmpty());
  ClickAt(Middle(0, -200));
  EXPECT_THAT(Commands<simulation::AttackOnArea>(), SizeIs(1));
  EXPECT_EQ(input->CurrentState(), InputState::Default);

  const auto cover = Scenes::FindComponent<views::CoverView>();
  ASSERT_TRUE(cover);
  // Puts the cover in the middle of the screen, so both clicks hit it. Just one of them, the
  // secondary, may send the squad in.
  Rig().LookAt(cover->GetTransform()->Position(), true, true);
  ClickAt(Middle());
  ClickAt(Middle(), PointerButton::Secondary);
  const auto entries = Commands<simulation::InCoverCommand>();
  ASSERT_THAT(entries, SizeIs(1));
  EXPECT_EQ(entries[0].coverEntity, cover->Entity());
}

TEST_F(InputJourney, TheRightButtonSendsSquadsWhateverStandsThere) {
  // The test needs an ally with a trench of his own, hence the battle of two against two.
  Begin(false, BattleMode::PvpMode2X2);
  const auto own = Spawn("usa_tank", Me(), Ground(Middle(0, 220)));
  auto trenches = Scenes::FindComponents<views::CoverView>();
  // Keeps the covers that hold a single squad, so that one squad fills them and there is no place
  // left for the selected ones.
  std::erase_if(trenches, [](auto cover) { return cover->template Read<simulation::Cover>()->squadCapacity > 1; });
  const auto buildings = Scenes::FindComponents<views::BuildingView>();
  const auto headquarters = *std::ranges::find_if(buildings, [](auto building) { return building->IsOwnedByTeam(); });

  // Puts a new squad into a trench and leaves the view there, so a click in the screen's middle
  // hits that trench. A squad of the other team isn't waited for on the map, as the player may not
  // see it.
  const auto sit = [&](PlayerRef player, Ref<views::CoverView> trench) {
    const auto place = trench->GetTransform()->Position();
    Rig().LookAt(place, true, true);
    const auto squad = Spawn("usa_infantry", player, place, simulation::ArePlayersInSameTeam(Frame(), player, Me()));
    simulation::InCoverCommand enter;
    enter.coverEntity = trench->Entity();
    enter.selected = {squad->Entity()};
    // Executed on the stage directly, so the order takes effect for a player who isn't the one at
    // the mouse.
    enter.Execute(Stage(), player);
    Until([&] { return squad->IsInCover(trench->Entity()); }, "the squad in its trench");
    return squad;
  };
  sit(Other(true), trenches.at(0));

  InputController::Find()->ExecuteCommand(SelectSquadsInputCommand{{_left, _right}});
  const struct {
    const char* what;
    Vector3 place;
  } targets[] = {{"an own tank", own->GetTransform()->Position()},
                 {"the headquarters", headquarters->GetTransform()->Position()},
                 {"an ally's trench", trenches[0]->GetTransform()->Position()}};
  // Each target must add exactly one move, so the expected number grows by one per round. The
  // place may differ by 8 units, as the click meets an object there and not open ground.
  for (std::size_t orders = 0; const auto& [what, at] : targets) {
    SCOPED_TRACE(what);
    Rig().LookAt(at, true, true);
    ClickAt(Middle(), PointerButton::Secondary);
    Picture(Format("input_{0}", what));
    const auto moves = Commands<MoveCommand>();
    ASSERT_THAT(moves, SizeIs(++orders));
    EXPECT_LT(Distance(ToVector3(moves.back().target), at), 8);
    EXPECT_THAT(Selected(), UnorderedElementsAre(_left, _right));
  }

  // Spawning the squad in trench 1 has also moved the view onto it. The click hits a trench that
  // the selected squad itself fills, so the left squad alone gets the move.
  InputController::Find()->ExecuteCommand(SelectSquadsInputCommand{{_left, sit(Me(), trenches.at(1))}});
  ClickAt(Middle(), PointerButton::Secondary);
  EXPECT_THAT(Commands<MoveCommand>().back().selected, ElementsAre(_left->Entity())) << "who sits there stays";

  // An enemy's trench passes for an empty one while nobody sees him in it.
  const auto far = *std::ranges::max_element(std::span(trenches).subspan(2), {}, [&](auto trench) {
    return Distance(trench->GetTransform()->Position(), headquarters->GetTransform()->Position());
  });
  sit(Other(false), far);
  InputController::Find()->ExecuteCommand(SelectSquadsInputCommand{{_left}});
  EXPECT_TRUE(Scenes::FindComponent<plates::UICoverShieldsPanel>()->FindByEntity(far->Entity())->IsFixed());
  ClickAt(Middle(), PointerButton::Secondary);
  // The orders that sit executed on the stage are not in the recording, so this counts the click's
  // order alone.
  EXPECT_THAT(Commands<simulation::InCoverCommand>(), SizeIs(1));
  EXPECT_THAT(Commands<simulation::AttackUnit>(), IsEmpty());
}

// Stands in for an entry of the HUD's troops list.
class Item final : public Component, public Implements<battle::ISquadItem> {
 public:
  Item(int index, SquadRef squad) : _index(index), _squad(squad) {}
  std::string hint;

  int SiblingIndex() const override { return _index; }
  UIElementId ElementId() const override { return {}; }
  SquadRef Squad() const override { return _squad; }
  void SetHint(InputAction* action) override { hint = HotkeyText(*action); }
  // The squad may have left the selection since the first press. In that case it is selected again
  // and the view stays where it is.
  void OnDoubleTap() override {
    _squad->IsSelected() ? GameplayCommands::LookAtSquad(_squad) : GameplayCommands::SelectSquad(_squad, {});
  }

 private:
  int _index;
  SquadRef _squad;
};

TEST_F(InputJourney, EachKeyGivesItsOwnOrderOnceAlsoInTheSecondBattle) {
  Begin();
  EXPECT_TRUE(PointerInput::IsConfined());
  LeaveBattle();
  EXPECT_FALSE(PointerInput::IsConfined());
  // From here on the second battle is played. A key handler left over from the first would give an
  // order twice and upset the counts below.
  Enter();

  // A battle that is set to another state doesn't announce that.
  const auto fought = Game().Snapshot();
  Stage().Globals<simulation::Globals>().gameState = simulation::GameState::Ready;
  // Restoring a snapshot of the changed state makes the input look at that state anew, although no
  // event has told of the change.
  Game().Restore(Game().Snapshot());
  EXPECT_FALSE(PointerInput::IsConfined());
  Game().Restore(fought);
  EXPECT_TRUE(PointerInput::IsConfined());

  const auto desktop = StandaloneInputController::Find();
  const auto list = GameObject::Create("Troops");
  const auto second = list->AddComponent<Item>(1, _right);
  // The entry of index 0 answers to the key 1 and that of index 1 to the key 2, which the hint
  // confirms.
  const Ref<battle::ISquadItem> items[] = {list->AddComponent<Item>(0, _left), second};
  desktop->SquadSelection().RecalculateHotkeys(items);
  EXPECT_EQ(second->hint, "2");

  // Nobody is selected yet, so this must give no order. The check for (0, 0) further down includes
  // it.
  Hold(Key::R);
  // The first press selects the squad, and the second brings the view to it.
  Hold(Key::Digit1);
  Hold(Key::Digit1);
  EXPECT_LT(Distance(Settled(), _left->GetTransform()->Position()), 1);
  // Moves the view off the squad, so that an unwanted leap back to it would show in the distances
  // below.
  Drag(Middle(), Middle(100, 0), PointerButton::Middle);
  const auto view = Settled();
  ClickAt(Middle(0, -200), PointerButton::Secondary);
  // The squad is selected already, yet this press follows an order and must not count as the
  // second of a pair.
  Hold(Key::Digit1);
  EXPECT_LT(Distance(Settled(), view), 0.1f) << "the next order's place moves away";
  Keyboard::Press(Key::LeftCtrl);
  Hold(Key::T);
  Keyboard::Release(Key::LeftCtrl);
  Hold(Key::Digit1);
  EXPECT_LT(Distance(Settled(), view), 0.1f) << "it leaps after a carrier's order";
  // With the modifier the digit adds the squad to the selection instead of replacing it.
  Keyboard::Press(Key::LeftCtrl);
  Hold(Key::Digit2);
  Keyboard::Release(Key::LeftCtrl);
  EXPECT_THAT(Selected(), ElementsAre(_left, _right));

  // The modifier has to be read when the digit goes down. Read at the release, the first call
  // would leave the right squad selected alone instead of taking it out.
  const auto pressFast = [this] {  // The modifier is let go first.
    Keyboard::Press(Key::LeftCtrl);
    Keyboard::Press(Key::Digit2);
    Keyboard::Release(Key::LeftCtrl);
    Keyboard::Release(Key::Digit2);
    Wait(200ms);
  };
  pressFast();
  EXPECT_THAT(Selected(), ElementsAre(_left));
  pressFast();
  EXPECT_THAT(Selected(), ElementsAre(_left, _right));

  std::string heard;
  // The array holds the subscriptions until the end of the test; they write into heard in the
  // later loop, too.
  const Subscription subscriptions[] = {desktop->SquadSkill().AddAction([&] { heard += "skill "; }),
                                        desktop->SquadSkill().SetAlternativeAction([&] { heard += "other "; }),
                                        desktop->OnDisbandButtonClickCanceled.Subscribe([&] { heard += "disband "; })};
  Hold(Key::T);
  // The other Ctrl key has to reach the alternative action just as well.
  Keyboard::Press(Key::RightCtrl);
  Hold(Key::T);
  Keyboard::Release(Key::RightCtrl);
  Hold(Key::Delete);
  EXPECT_EQ(heard, "skill other disband ");

  Hold(Key::Digit2);
  ClickAt(OnScreen(_right));
  const auto gun = _right->TryGetSquadLeader();
  // Read before the key is pressed, since the order must ask for the opposite of what the gun was
  // doing.
  const bool wasDeployed = gun->IsDeployedOrDeploying();
  Hold(Key::M);
  const auto switches = Commands<simulation::SwitchDeploymentModeCommand>();
  ASSERT_THAT(switches, SizeIs(1));
  EXPECT_NE(switches[0].deployed, wasDeployed);

  // The numbers of retreats and stops recorded so far, so one comparison shows which of the two
  // orders a key gave.
  const auto orders = [] {
    return std::pair(Commands<simulation::RetreatCommand>().size(), Commands<simulation::StopCommand>().size());
  };
  Hold(Key::Digit1);
  // A blocked action swallows its key, so both counts stay at zero until the block is cleared.
  desktop->Blocker().BlockAction("Retreat");
  Hold(Key::R);
  desktop->Blocker().ClearBlockedActions();
  EXPECT_THAT(orders(), testing::Pair(0, 0));
  Hold(Key::R);
  // The squad retreats already, so the same key now stops it: one retreat and one stop, not two
  // retreats.
  Hold(Key::R);
  EXPECT_THAT(orders(), testing::Pair(1, 1));

  // The override replaces the key. R must do nothing from here on, and G retreats again because
  // the squad was stopped before.
  desktop->RetreatAction().ApplyBindingOverride(0, PathOf(Key::G));
  Hold(Key::R);
  EXPECT_THAT(orders(), testing::Pair(1, 1));
  Hold(Key::G);
  EXPECT_THAT(orders(), testing::Pair(2, 1));

  // The left squad was selected until now. The retreat must name the right one, so the digit has
  // to work before it is released.
  Keyboard::Press(Key::Digit2);  // Fast fingers give the order before they let go of the squad's key.
  Hold(Key::G);
  Keyboard::Release(Key::Digit2);
  EXPECT_THAT(Commands<simulation::RetreatCommand>().back().selected, ElementsAre(_right->Entity()));

  for (const auto key : {Key::Escape, Key::T, Key::Delete}) {  // They also press the next key before that.
    SCOPED_TRACE(PathOf(key));
    Hold(Key::Digit1);
    heard.clear();
    Keyboard::Press(key);
    // T and Delete have written into heard by now, so they act on the press, while the left squad
    // is still selected. Escape writes nothing, as no action is listening for it.
    EXPECT_EQ(heard.empty(), key == Key::Escape) << "the next squad gets the order";
    Keyboard::Press(Key::Digit2);
    Keyboard::Release(key);
    Keyboard::Release(Key::Digit2);
    // An Escape that worked on its release would wipe out the selection that the digit has just
    // made.
    EXPECT_THAT(Selected(), ElementsAre(_right));
  }
}

// Fast fingers press the next key before they let go of the button.
TEST_F(InputJourney, AClickCountsBeforeTheKeyThatFollowsIt) {
  Begin();
  const auto list = GameObject::Create("Troops");
  const Ref<battle::ISquadItem> items[] = {list->AddComponent<Item>(0, _left), list->AddComponent<Item>(1, _right)};
  StandaloneInputController::Find()->SquadSelection().RecalculateHotkeys(items);
  // Does something while the button is still down over a squad. A click that waited for the
  // release would come after that and not before.
  const auto clickAnd = [&](SquadRef squad, const std::function<void()>& meanwhile) {
    Mouse::Move(OnScreen(squad));
    Wait(kFrame);
    Mouse::Press();
    Wait(kFrame);
    meanwhile();
    Mouse::Release();
    Wait(kFrame);
  };

  Hold(Key::Digit1);
  // The digit has selected the left squad. The click on the right one has to count first, or the
  // retreat would go to the wrong squad.
  clickAnd(_right, [&] { Keyboard::Press(Key::R); });
  Keyboard::Release(Key::R);
  Wait(200ms);
  ASSERT_THAT(Commands<simulation::RetreatCommand>(), SizeIs(1));
  EXPECT_THAT(Commands<simulation::RetreatCommand>()[0].selected, ElementsAre(_right->Entity()));
  // Stops the retreat that was just ordered, so the squad stays near its place for the clicks
  // below.
  Hold(Key::R);
  // The click selects the right squad and then the key the left one. The button's release must not
  // select the right one a second time.
  clickAnd(_right, [&] { Keyboard::Press(Key::Digit1); });
  Keyboard::Release(Key::Digit1);
  EXPECT_THAT(Selected(), ElementsAre(_left));
  Keyboard::Press(Key::LeftCtrl);
  // The modifier is gone before the button is released, and the click must still add to the
  // selection.
  clickAnd(_right, [&] { Keyboard::Release(Key::LeftCtrl); });
  EXPECT_THAT(Selected(), ElementsAre(_left, _right));

  std::string heard;
  auto aim =
      battle::CurrentActions::Begin({.cancel = [&] { heard += "cancel "; }, .confirm = [&] { heard += "confirm "; }});
  // The click confirms before the key cancels, so both are heard in this order.
  clickAnd(_right, [&] { Keyboard::Press(Key::Escape); });
  Keyboard::Release(Key::Escape);
  EXPECT_EQ(heard, "confirm cancel ");
  aim.End();

  Mouse::Move(OnScreen(_right) - Vector2{120, 120});
  Mouse::Press();
  // The digit selects the left squad while the button is down. The press must not be closed as a
  // click by that, because the movement after it still has to become a rectangle around the right
  // squad.
  Hold(Key::Digit1);
  Mouse::Move(OnScreen(_right) + Vector2{120, 120});
  Mouse::Release();
  EXPECT_THAT(Selected(), ElementsAre(_right)) << "a rectangle goes on";
}

TEST_F(InputJourney, AClickHitsWhatWasUnderThePointerWhileTheViewMoves) {
  Begin();
  for (const bool onPlate : {false, true}) {
    // Each round starts from the same view with nobody selected, so the second can't pass on the
    // selection of the first.
    Rig().LookAt(kField, true, true);
    Hold(Key::Escape);
    // The view is moving already when the pointer is placed, and goes on for 100 ms between press
    // and release. By then the squad has left the pointer, so the hit must be found at the press.
    Keyboard::Press(Key::W);
    Wait(400ms);
    Mouse::Move(onPlate ? *battle::IBattleHud::Find()->TryGetPlatePosition(*_right) : OnScreen(_right));
    Mouse::Press();
    Wait(100ms);
    Mouse::Release();
    Keyboard::Release(Key::W);
    EXPECT_THAT(Selected(), ElementsAre(_right)) << onPlate;
  }
}

TEST_F(InputJourney, TheViewStaysOnTheMapAndComesToRest) {
  Begin();
  Mouse::Move(Middle());
  EXPECT_NEAR(Rig().CurrentZoom(), 100, 0.1);
  EXPECT_NEAR(Camera::Main()->GetTransform()->Angles().x, 48, 0.1);

  // The ground under the pointer at the start. After 300 pixels to the right and 250 up the same
  // ground must lie under the pointer's end.
  const auto grabbed = Ground(Middle(-200, -100));
  Drag(Middle(-200, -100), Middle(100, 150), PointerButton::Middle);
  Settled();
  EXPECT_LT(Distance(Ground(Middle(100, 150)), grabbed), 0.1f) << "the ground sticks to the pointer";

  // Mice tell of their way every 8 ms, so on fast screens many frames bring no movement.
  const auto glideAt = [&](std::chrono::milliseconds frame) {
    Mouse::Move(Middle());
    Wait(kFrame);
    Mouse::Press(PointerButton::Middle);
    for (auto time = 0ms; time < 168ms; time += frame) {
      Mouse::Move(Middle(static_cast<float>((time / 8ms) * 4)));
      FrameLoop::RunFrame(frame);
    }
    Mouse::Release(PointerButton::Middle);
    FrameLoop::RunFrame(frame);
    // Read after the release, so the distance returned is that of the glide without the drag.
    const auto released = Ground(Middle());
    return Distance(Settled(), released);
  };
  const float glide = glideAt(16ms);
  EXPECT_GT(glide, 3);
  for (const auto frame : {4ms, 7ms}) EXPECT_NEAR(glideAt(frame), glide, glide / 4) << frame.count();

  // Where frames are slow, the button may go down and up again within one.
  auto rest = Settled();
  // No frame runs between press and release, so the whole drag of 200 pixels arrives in one frame
  // of 64 ms.
  Mouse::Move(Middle());
  Mouse::Press(PointerButton::Middle);
  Mouse::Move(Middle(200));
  Mouse::Release(PointerButton::Middle);
  FrameLoop::RunFrame(64ms);
  EXPECT_GT(Distance(Settled(), rest), 20) << "a quick drag in a slow frame moves nothing";

  Mouse::Press(PointerButton::Middle);
  Glide([&](float part) { Mouse::Move(Middle(200 * (1 - part))); });
  // The predicate takes the camera's input away in the middle of a drag, and the button goes up
  // while it holds. Its end must not set free the speed that the drag had.
  auto window = Rig().SetActiveInputAdditive([] { return false; });
  Wait(kFrame);
  Mouse::Release(PointerButton::Middle);
  rest = Settled();
  window.End();
  EXPECT_LT(Distance(Settled(), rest), 0.1f) << "a drag that a window has ended glides on after it";

  // An edge pans only while the pointer is in the window.
  const auto right = Camera::Main()->GetTransform()->Right();
  const auto before = Settled();
  // One pixel from the right edge. Leaving the window after 400 ms has to stop the panning, though
  // the last known position is still at the edge.
  Mouse::Move({Screen::Size().x - 1, Middle().y});
  Wait(400ms);
  Mouse::Leave();
  const float panned = Dot(Settled() - before, right);
  EXPECT_NEAR(panned, 22, 4) << "as far as at any other frame rate";
  Mouse::Move(Middle());

  const auto map = BattleServices::Get<battle::IMapSettingsHolder>()->GetBounds();
  // Four borders with the zoom at alternating ends: 30 of the wheel brings it to 55, -30 to 130.
  // How far the view may go has to hold at both.
  const std::pair<Key, float> moves[] = {{Key::W, 30}, {Key::RightArrow, -30}, {Key::S, 30}, {Key::LeftArrow, -30}};
  for (const auto& [key, wheel] : moves) {
    const auto from = Ground(Middle());
    for (int i = 0; i < 10; ++i, Wait(kFrame)) Mouse::Scroll({0, wheel / 10});
    // Long enough to run into the border, so that the checks below see the view where it is
    // stopped.
    Hold(key, 16s);
    const auto centre = Settled();
    EXPECT_NEAR(Rig().CurrentZoom(), wheel > 0 ? 55 : 130, 0.1);
    EXPECT_GT(Distance(centre, from), 40);
    constexpr float kPerspective = 12;  // the middle of the ground in view lies a little beyond the screen's middle
    EXPECT_LT(std::abs(centre.x - map.center.x), map.extents.x + kPerspective);
    EXPECT_LT(std::abs(centre.z - map.center.z), map.extents.z + kPerspective);
  }
  Picture("input_corner");
  // The last round left the zoom at 130, so 400 ms of this key take off about 27.
  Hold(Key::NumpadPlus, 400ms);
  Settled();
  EXPECT_NEAR(Rig().CurrentZoom(), 103, 6) << "as far as at any other frame rate";

  // One notch of the wheel, then a first frame of the given length and one second of short frames,
  // in which the zoom comes to rest. Gives how much the zoom has gone down.
  const auto zoomOfOneStep = [](std::chrono::milliseconds firstFrame) {
    const float before = Rig().CurrentZoom();
    Mouse::Scroll({0, 1});
    FrameLoop::RunFrame(firstFrame);
    for (int i = 0; i < 200; ++i) FrameLoop::RunFrame(5ms);
    return before - Rig().CurrentZoom();
  };
  const float step = zoomOfOneStep(5ms);
  EXPECT_GT(step, 5);
  EXPECT_NEAR(zoomOfOneStep(300ms), step, step / 4) << "a frame that takes long makes it no longer way";

  // The tutorial holds the camera, and moves it itself.
  const auto held = Rig().SetActiveInputAdditive([] { return false; });
  const auto there = Settled();
  Hold(Key::D, 1s);
  Rig().LookAt(kField, false, false);
  EXPECT_LT(Distance(Settled(), there), 0.1f);
  Rig().LookAt(kField, false, true);
  EXPECT_LT(Distance(Settled(), kField), 1.2f);
}

TEST_F(InputJourney, FingersMoveTheViewAsFarAtAnyFrameRate) {
  Begin(true);
  // Runs a swipe of 200 pixels in 64 ms. Frames of 16 ms see it in steps of 50. With one frame of
  // 64 ms the movement and the release both come after that frame, so the next one gets the whole
  // way at once.
  const auto swipeAt = [&](std::chrono::milliseconds frame) {
    Rig().LookAt(kField, true, true);
    const auto before = Settled();
    Touches::Press(0, Middle(0, -200));
    for (auto time = frame; time <= 64ms; time += frame) {
      FrameLoop::RunFrame(frame);
      Touches::Move(0, Middle(200 * static_cast<float>(time / 1ms) / 64, -200));
    }
    Touches::Release(0);
    FrameLoop::RunFrame(frame);
    return Distance(Settled(), before);
  };
  const float way = swipeAt(16ms);
  EXPECT_GT(way, 20);
  EXPECT_NEAR(swipeAt(64ms), way, way / 4) << "a slow frame sees only the end of a swipe";

  Touches::Press(0, Middle(0, -200));
  Glide([&](float part) { Touches::Move(0, Middle(100 * part, -200)); });
  Wait(300ms);
  const auto rested = Ground(Middle());
  // After 300 ms of rest the finger shifts by 8 pixels and lifts before another frame runs. That
  // short way must not be taken for the speed of a swipe.
  Touches::Move(0, Middle(108, -200));
  Touches::Release(0);
  EXPECT_LT(Distance(Settled(), rested), 0.1f) << "a finger that rolls as it lifts moves nothing";

  // Each finger moves 60 pixels in 2.4 seconds, so their distance grows from 200 to 320. In frames
  // of 40 ms that is one pixel per finger, in frames of 8 ms a fifth of one, which must add up
  // instead of being dropped as too small.
  const auto pinchAt = [&](std::chrono::milliseconds frame) {
    Rig().SetCameraValue(100);
    Touches::Press(0, Middle(-100, -200));
    Touches::Press(1, Middle(100, -200));
    for (auto time = 0ms; time <= 2400ms; time += frame) {
      const float way = static_cast<float>(time / 1ms) / 40;
      Touches::Move(0, Middle(-100 - way, -200));
      Touches::Move(1, Middle(100 + way, -200));
      FrameLoop::RunFrame(frame);
    }
    Touches::Release(0);
    Touches::Release(1);
    Settled();
    return 100 - Rig().CurrentZoom();
  };
  const float zoomed = pinchAt(40ms);
  EXPECT_GT(zoomed, 15);
  EXPECT_NEAR(pinchAt(8ms), zoomed, zoomed / 10) << "a slow pinch is lost on a fast screen";
}

TEST_F(InputJourney, FingersTapDragPinchAndDrawARectangle) {
  Begin(true);
  EXPECT_FALSE(StandaloneInputController::Find());
  constexpr auto kRest = 800ms;  // That begins a rectangle in slow frames, too.
  // The pause decides what the gesture becomes: after kRest a rectangle, with none a pinch or a
  // drag of the view.
  const auto twoFingers = [&](Vector2 a, Vector2 b, std::chrono::milliseconds pause, Vector2 moveA, Vector2 moveB) {
    Touches::Press(0, a);
    Touches::Press(1, b);
    Wait(pause);
    Glide([&](float part) {
      Touches::Move(0, a + moveA * part);
      Touches::Move(1, b + moveB * part);
    });
    Wait(kFrame);
    Touches::Release(0);
    Touches::Release(1);
  };

  // Close together they drag a rectangle; far apart they span it.
  const auto start = Settled();
  // The fingers stay 80 pixels apart and move 400 to the right, as far as the screen's middle. The
  // rectangle holds the left squad at -260 but not the right one at 260, and the view must not
  // follow.
  twoFingers(Middle(-480, -160), Middle(-400, -160), kRest, {400, 320}, {400, 320});
  EXPECT_LT(Distance(Settled(), start), 0.1f);
  EXPECT_THAT(Selected(), ElementsAre(_left));
  // On one side of the map the left squad has gone off by itself, to a package behind the field.
  twoFingers(Middle(-200, -160), Middle(200, 260), kRest, {-240, 0}, {240, 0});
  EXPECT_LT(Distance(Settled(), start), 0.1f);
  EXPECT_THAT(Selected(), UnorderedElementsAre(_left, _right));

  // Under an open question nothing moves.
  Click("Exit");
  Hover("ExitWindow/Back");
  // The gesture would draw a rectangle on the open field. With the window above it, both squads
  // must still be selected after the window has closed.
  twoFingers(Middle(-150, 120), Middle(150, 120), kRest, {0, 20}, {0, 20});
  Click("ExitWindow/Back");
  Hover("Exit");
  Wait(300ms);
  EXPECT_THAT(Selected(), SizeIs(2));

  const float pitch = Camera::Main()->GetTransform()->Angles().x;
  // Without a pause the same two fingers zoom. Their distance grows from 120 to 320 pixels, which
  // brings the view closer and makes it look less steeply down.
  twoFingers(Middle(-60, -200), Middle(60, -200), 0ms, {-100, 0}, {100, 0});
  Settled();
  EXPECT_LT(Rig().CurrentZoom(), 80);
  EXPECT_LT(Camera::Main()->GetTransform()->Angles().x, pitch - 3);

  const float zoom = Rig().CurrentZoom();
  Touches::Press(0, Middle(-160, -200));
  Touches::Press(1, Middle(160, -200));
  // Just three frames of 130 ms, with the fingers 320, 220 and 120 pixels apart. The long frames
  // must not pass for the rest that begins a rectangle.
  for (const float way : {0.0f, 50.0f, 100.0f}) {
    Touches::Move(0, Middle(-160 + way, -200));
    Touches::Move(1, Middle(160 - way, -200));
    FrameLoop::RunFrame(130ms);
  }
  Touches::Release(0);
  Touches::Release(1);
  Settled();
  EXPECT_GT(Rig().CurrentZoom(), zoom + 5) << "in slow frames a pinch is one, too";

  Touches::Press(0, Middle(0, -200));
  Glide([&](float part) { Touches::Move(0, Middle(100 * part, -200)); });
  FrameLoop::RunFrame(kFrame);  // He lifts it while it moves.
  Touches::Release(0);
  // Read before a frame follows the release, so the distance below is the way of the glide.
  const auto released = Ground(Middle());
  EXPECT_GT(Distance(Settled(), released), 0.5f) << "the view glides on";
  EXPECT_THAT(Selected(), SizeIs(2));
  // None of the gestures so far may have been taken for a tap on the ground.
  EXPECT_THAT(Commands<MoveCommand>(), IsEmpty());

  // This finger stays down during the three taps. The squads alternate, so each tap has to change
  // the selection to pass.
  Touches::Press(0, Middle(-420, -200));
  for (const auto squad : {_right, _left, _right}) {
    Wait(400ms);
    Touches::Press(1, *battle::IBattleHud::Find()->TryGetPlatePosition(*squad));
    Wait(80ms);
    Touches::Release(1);
    Wait(kFrame);
    EXPECT_THAT(Selected(), ElementsAre(squad)) << "beside a thumb that rests, the other one taps only once";
  }
  Touches::Release(0);
  Wait(400ms);

  TapAt(OnScreen(_left));
  EXPECT_THAT(Selected(), ElementsAre(_left));
  Picture("input_selected");
  const struct {
    TapModeType mode;
    std::vector<bool> attacksOfDoubleTap;  // its first touch is a single tap
  } modes[] = {{SettingsController::TapModeType(), {true, false}},
               {TapModeType::Original, {false, true}},
               {TapModeType::DoubleTapOnly, {false}}};
  for (const auto& [mode, expected] : modes) {
    SettingsController::SetTapModeType(mode);
    const auto earlier = Commands<MoveCommand>().size();
    TapAt(Middle(200, -220), 2);
    std::vector<bool> attacks;
    for (const auto& move : Commands<MoveCommand>()) attacks.push_back(move.attackAllowed);
    // The recording keeps growing over the rounds, so the moves of earlier modes are cut off the
    // front.
    attacks.erase(attacks.begin(), attacks.begin() + static_cast<std::ptrdiff_t>(earlier));
    EXPECT_EQ(attacks, expected) << "mode " << static_cast<int>(mode);
  }

  const float unzoomed = Rig().CurrentZoom();
  Touches::Press(0, Middle(-200, -160));
  Touches::Press(1, Middle(200, 160));
  Wait(kRest);
  // No frame runs between these movements and the release. The fingers end up to 800 pixels apart
  // within the frame that closes the rectangle, and that must not zoom.
  Touches::Move(0, Middle(-400, -160));
  Touches::Move(1, Middle(400, 160));
  Touches::Release(0);
  Touches::Release(1);
  Settled();
  EXPECT_NEAR(Rig().CurrentZoom(), unzoomed, 0.1) << "the last frame of a rectangle is none of a pinch";

  // Brings the battle to its end. The closing scene is recognised by the camera's input being
  // switched off.
  simulation::GetTeam(Stage(), 1).state.victoryPoints = 1;
  Until([] { return !Rig().IsInputActive(); }, "the closing scene");
  // The whole gesture is made while the scene has the camera, so the end of a rectangle must not
  // simply switch the input on again.
  twoFingers(Middle(-200, -160), Middle(200, 160), kRest, {-240, 0}, {240, 0});
  Wait(kFrame);
  EXPECT_FALSE(Rig().IsInputActive()) << "a rectangle's end takes the camera from the closing scene";
}

TEST_F(InputJourney, ADoubleTapSelectsTheKindButNotTheAllysSquads) {
  Begin(true, BattleMode::PvpMode2X2);
  SettingsController::SetTapModeType(TapModeType::Original);
  const auto own = Spawn("usa_infantry", Me(), Ground(Middle(0, 220)));
  // The same kind of unit as the player's own, so nothing but the owner tells them apart for the
  // double tap.
  const auto allys = Spawn("usa_infantry", Other(true), Ground(Middle(0, -220)));
  TapAt(OnScreen(_left), 2);
  EXPECT_THAT(Selected(), Contains(own));
  EXPECT_THAT(Selected(), Not(Contains(allys)));

  const auto input = InputController::Find();
  input->ExecuteCommand(AddToGroupInputCommand{0, {_left}});
  TapAt(OnScreen(_left));
  input->ExecuteCommand(SelectGroupInputCommand{0});
  // The recruit is selected while the additive mode is on and a group is selected. That must
  // neither put him into the group nor end the mode, so that the right squad, which the player
  // chooses next, still joins.
  input->ExecuteCommand(AwaitRecruitInputCommand());
  GameplayCommands::SwitchAdditiveSelectionMode(true);
  input->ExecuteCommand(SelectSquadInputCommand{.view = own, .RecruitedUnitSelection = true});
  GameplayCommands::SelectSquad(_right, {});
  EXPECT_THAT(input->Groups()[0].Squads(), UnorderedElementsAre(_left, _right)) << "a recruit has joined in his place";
}

TEST_F(InputJourney, SignalsArePlacedByKeysUntilThereAreTooMany) {
  Begin(false, BattleMode::PvpMode2X2);
  std::vector<battle::SignalEventData> signals;
  const auto listening = BattleServices::Get<battle::ITeamSignalizationService>()->OnSignalReceived.Subscribe(
      [&](const auto& signal, auto) { signals.push_back(signal); });
  const auto markers = [] {
    // The second function turns each found reference into the pointer on which the member function
    // is called.
    return std::ranges::count_if(Scenes::FindComponents<signals::SignalView>(), &Component::IsActiveAndEnabled,
                                 [](auto view) { return view.Get(); });
  };
  // Something has to be selected, or the checks for a kept selection and for missing orders would
  // prove nothing.
  ClickAt(OnScreen(_left));

  // Dropping a signal gives no order and keeps the selection.
  Hold(Key::Z);
  EXPECT_EQ(markers(), 1);
  // Drops the signal that the first key began. The order which this button gives otherwise must
  // stay out.
  ClickAt(Middle(0, -200), PointerButton::Secondary);
  Hold(Key::C);
  Keyboard::Press(Key::Escape);
  // Escape has to drop the signal when it goes down; otherwise this click would still place it.
  ClickAt(Middle(0, 200));  // Fast fingers do that before they let go of the key.
  Keyboard::Release(Key::Escape);
  EXPECT_EQ(markers(), 0);
  Hold(Key::Z);
  // An action begun later takes over the click, so the waiting signal is not placed by it.
  auto next = battle::CurrentActions::Begin({.confirm = [] {}});
  ClickAt(Middle(0, 200));
  EXPECT_THAT(signals, IsEmpty()) << "the click belonged to what began last";
  next.End();

  // Another key changes the kind of the waiting signal, so the click places what the second key
  // stands for, and one signal instead of two.
  Hold(Key::Z);
  Hold(Key::X);
  ClickAt(Middle(0, 200));
  Hold(Key::X);
  // The signal takes the squad that was hit as its target. The click must not select that squad,
  // so the left one is still selected below.
  ClickAt(OnScreen(_right));
  Mouse::Move(Middle(0, -200));
  Hold(Key::C);
  // The same key pressed again places the signal at the pointer without a click.
  Hold(Key::C);
  Picture("input_signals");
  ASSERT_THAT(signals, SizeIs(3));
  EXPECT_EQ(signals[0].signalType, SignalType::Attack);
  // The signal's position has two coordinates, and the second holds the ground's z.
  EXPECT_NEAR(signals[0].position._y, Ground(Middle(0, 200)).z, 0.5);
  EXPECT_FALSE(signals[0].entityRef.ToSimEntityRef());
  EXPECT_EQ(signals[1].entityRef.ToSimEntityRef(), _right->Entity());
  EXPECT_EQ(markers(), 3);
  EXPECT_THAT(Selected(), ElementsAre(_left));
  EXPECT_THAT(Commands<simulation::MoveCommand>(), IsEmpty());

  bool isLocked = false;
  const auto antispam = BattleServices::Get<battle::ITeamCommunicationsAntispamService>();
  const auto locks = antispam->ProtectionActivated.Subscribe([&](float) { isLocked = true; });
  const auto unlocks = antispam->ProtectionDeactivated.Subscribe([&] { isLocked = false; });
  const auto isSent = [&] {
    const auto before = signals.size();
    Hold(Key::Z);
    Hold(Key::Z);
    return signals.size() > before;
  };
  // The signal that sets off the protection still goes out itself. The loop ends there, and the
  // next attempt has to fail; if eight signals bring no lock, the check after the loop fails.
  for (int tries = 0; tries < 8 && !isLocked; ++tries) EXPECT_TRUE(isSent());
  EXPECT_FALSE(isSent());
  Until([&] { return !isLocked; }, "the cooldown's end");
  // The refused attempt must leave no marker behind, and those of the earlier signals have gone by
  // now.
  EXPECT_EQ(markers(), 0);
  EXPECT_TRUE(isSent());
}

TEST_F(InputJourney, MalformedSignalsAndThoseOfStrangersAreDropped) {
  // The room sends nothing. The test raises Arrivals itself and so plays what other devices might
  // send.
  struct Room final : Implements<signals::ISignalRoom> {
    void Broadcast(const battle::SignalEventData&) override {}
  };
  Begin(false, BattleMode::PvpMode2X2);
  const auto room = New<Room>();
  // A service of its own besides the battle's, so the signals reach it from this room alone.
  const auto service = New<signals::TeamSignalizationService>(room);
  int shown = 0;
  const auto listening = service->OnSignalReceived.Subscribe([&](auto&&...) { ++shown; });
  const int actor = Frame().ActorOf(Me());
  const struct {
    int actor;
    battle::SignalEventData signal;
    int shown;
  } cases[] = {{actor, {SignalType::Attention}, 1},
               {actor, {SignalType::None}, 0},
               {actor, {SignalType{4}}, 0},
               {actor, {SignalType::Attack, {NAN, 0}}, 0},
               {actor + 40, {SignalType::Attack}, 0}};
  for (const auto& one : cases) {
    room->Arrivals.Raise(one.actor, one.signal);
    // Reading the counter also resets it, so each case is judged by itself and the flood below
    // starts from zero.
    EXPECT_EQ(std::exchange(shown, 0), one.shown) << "case " << &one - cases;
  }
  // So many no sound client sends at once.
  for (int i = 0; i < 50; ++i) room->Arrivals.Raise(actor, {SignalType::Attention});
  // With the one from the first case, eight signals of this sender have been shown since the
  // service was made; the other 43 of the flood are dropped.
  EXPECT_EQ(shown, 7);
}

}  // namespace
}  // namespace game::input
