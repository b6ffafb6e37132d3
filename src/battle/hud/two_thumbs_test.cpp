// A player who is good at it holds his phone in both hands. Each touch has a purpose, his thumbs overlap, roll and miss
// a little, and frames last as long as they like. His orders, his selection and his view have to be what he meant. He
// does everything once or, with GAME_RANDOM_STEPS, so often; GAME_RANDOM_SEED makes him another one.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <random>

#include "battle/camera/home_camera_controller.h"
#include "battle/contracts/battle_hud.h"
#include "battle/contracts/skill_events.h"
#include "battle/hud/hud_helpers.h"
#include "battle/hud/troops_list.h"
#include "battle/input/input_helper.h"
#include "battle/input/tap_ray.h"
#include "battle/views/squad_view.h"
#include "client/testing/battle_journey.h"
#include "client/testing/number_from.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "platform/input/touches.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "simulation/bot/commands.h"
#include "simulation/economy/commands.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/commands.h"
#include "simulation/skills/general.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad_orders.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using namespace simulation;
using input::SquadRef;
using lockstep::EntityRef;
using std::chrono::milliseconds;

constexpr Vector3 kField{24, 0, -34};  // open ground, far from both sides' own squads

// A purpose first plans its touches: Press, Slide, Lift and Tap put acts into _acts by their time,
// and nothing is touched yet. Play then runs them in frames of random length, and the Expect
// methods compare the commands, selection and view with what was meant. Where chance has got in
// the way, such as a squad walking onto the target, _isSpoiled makes those methods skip their
// comparison.
class TwoThumbs : public BattleJourney {
 public:
  enum Thumb : std::uint8_t { Left, Right };
  using Place = std::function<Vector2()>;

  // A move that he means. The second tap of a double tap means the same move with attacks false.
  struct Order {
    std::vector<EntityRef> squads;
    Vector3 place;
    bool attacks = true;
  };

  void Enter() {
    StartBattle();
    // New cuts off as many commands as are counted here, so the counts start again with the
    // battle.
    _seen.clear();
    FreezeBotLogicCommand freeze;
    freeze.freezeBotLogic = true;
    freeze.Execute(Stage(), Me());
    // The battle's own squads go, so that the four below are the whole list and the purposes can
    // count on indices 0 to 3.
    for (const auto [entity, squad, owner] : Stage().Filter<Squad, PlayerComponent>()) Disband(Stage(), entity);
    LookAt(kField);
    for (const auto& [unit, right, up] : {std::tuple{"usa_infantry", -300, 0},
                                          {"usa_anti_tank_gun", 300, 0},
                                          {"usa_scout_car", -80, 200},
                                          {"usa_infantry", 100, -80}}) {
      // The offsets are pixels on the screen, so the view has to be on kField before they are
      // turned into ground.
      const auto at = GroundAt(Middle() + Vector2{static_cast<float>(right), static_cast<float>(up)});
      SquadSpawn spawn;
      spawn.player = Me();
      spawn.position = spawn.destination = lockstep::ToFPVector3(at);
      InstantiateUnitSquad(Stage(), {lockstep::AssetIdOf(std::string("Battle/Units/") + unit + "/Squad")}, spawn);
    }
    // The squads are spawned in the simulation; the list shows them some frames later.
    Until([] { return Squads().size() == 4; }, "the squads");
    Wait(1s);
  }

  // Everything can be done again.
  void Prepare() {
    auto& frame = Stage();
    auto& state = *TryGetPlayerState(frame, Me());
    state.supply = 5000;
    state.battlePoints = 100;
    const auto cooldowns = frame.Resolve(TryGetRecruiter(frame, Me())->recruitCooldowns);
    // These are the cards that the purposes recruit. Without this a repeated step would find them
    // cooling down.
    for (const auto* const card : {"usa_infantry", "usa_scout_car", "usa_machine_gun"})
      cooldowns.GetOrAdd(IdHash(card)) = {};
    const auto skills = frame.Resolve(frame.Get<SkillStates>(TryGetPlayerAvatarRef(frame, Me()))->skillStates);
    for (const auto skill : frame.PlayerData<RuntimePlayer>(Me())->general.skillIds)
      skills.Find(skill)->activateTime = lockstep::FP::kMin;
    // The list is in the order of coming, so taking from its end removes earlier steps' recruits
    // and leaves the first four.
    for (auto squads = Squads(); squads.size() > 4; squads.pop_back()) Disband(frame, squads.back()->Entity());
    for (const auto squad : Squads()) {
      // A squad still walking from the last step could come under a thumb or leave the view.
      StopCommand stop;
      stop.selected = {squad->Entity()};
      stop.Execute(frame, Me());
    }
    // What the last purpose left selected or open would change the meaning of the next taps, so
    // all of it is cancelled before the view is set back.
    hud::Execute(input::DeselectAllInputCommand());
    PointerInput::Select(nullptr);
    UIService::RaiseNew<MissClicked>();
    UIService::RaiseNew<battle::OnGeneralSkillCancelClick>();
    UIService::RaiseNew<battle::RecruitmentTargetingCancelledEvent>();
    View().SetCameraValue(100);
    LookAt(kField);
    _isSpoiled = false;
    _touches.clear();
    // The result is thrown away: this marks all moves so far as seen, and ExpectOrders gets those
    // of this step alone.
    New<MoveCommand>();
  }

  static lockstep::PlayerRef Me() { return Game().LocalPlayers().front(); }
  static camera::HomeCameraController& View() { return *camera::HomeCameraController::Instance(); }
  static Vector2 Middle() { return Screen::Size() * 0.5f; }
  static Vector3 GroundAt(Vector2 point) { return *hud::GroundUnder(point); }
  void LookAt(const Vector3& place) {
    View().LookAt(place, true, true);
    Wait(300ms);
  }

  static std::vector<SquadRef> Squads() {
    std::vector<SquadRef> squads;
    // A lost squad's item stays in the list for a while without a squad, and is passed over here.
    for (const auto& item : Scenes::FindComponent<hud::UITroopsList>()->SquadItems())
      if (item->Squad()) squads.push_back(item->Squad());
    return squads;
  }
  // Needs at least one squad, as Below can't draw from an empty range.
  SquadRef AnySquad() {
    const auto squads = Squads();
    return squads.at(static_cast<std::size_t>(Below(static_cast<int>(squads.size()))));
  }
  // Without a plate on the screen this is the corner (0, 0), so callers turn the view to the squad
  // first.
  static Vector2 PlateOf(SquadRef squad) {
    return battle::IBattleHud::Find()->TryGetPlatePosition(*squad).value_or(Vector2());
  }

  // Gives 0 to end - 1; end has to be above 0. All chance in the class is drawn here, so the order
  // of the calls decides what a seed plays.
  int Below(int end) { return static_cast<int>(_chance() % static_cast<unsigned>(end)); }
  // Both ends are included: Between(60, 150) draws from 91 values.
  milliseconds Between(int from, int to) { return milliseconds(from + Below(to - from + 1)); }
  // An inch has 25.4 mm, so at 254 dpi 7 mm are 70 pixels.
  static float Millimetres(float way) { return way / 25.4f * Touches::Dpi(); }
  // A random direction, 0 to 6.27 radians, and a random length of 0 to 99 % of the given
  // millimetres.
  Vector2 Error(float millimetres) {
    const auto angle = static_cast<float>(Below(628)) / 100;
    return Vector2{std::cos(angle), std::sin(angle)} *
           (Millimetres(millimetres) * static_cast<float>(Below(100)) / 100);
  }

  // What he touches, and when, counted from the beginning of his purpose. A place is looked for in that moment.
  void At(milliseconds time, std::function<void()> act) { _acts.emplace(time, std::move(act)); }

  // The place is a function because a button may not exist, or a plate may have moved, when the
  // touch is planned. The finger is kept so that Tap can ask later where it started.
  void Press(Thumb thumb, milliseconds time, const Place& place) {
    At(time, [=, this] {
      const auto at = place();
      _touches += Format("\n  {0} ms: {1} {2:F0}, {3:F0}", time / 1ms, thumb == Left ? "left" : "right", at.x, at.y);
      Touches::Press(thumb, at);
      _fingers[thumb] = Touches::Newest();
    });
  }
  // Moves a thumb that is already down, and neither presses nor lifts it. The last step is cut to
  // the end: for 250 ms the parts are 8, 16 and so on to 248, then 250 instead of 256, so the
  // thumb arrives exactly at its goal. Returns the time of arrival.
  milliseconds Slide(Thumb thumb, milliseconds time, milliseconds lasting, Vector2 from, Vector2 to) {
    for (auto part = 8ms; part < lasting + 8ms; part += 8ms)
      At(time + std::min(part, lasting), [=] {
        const auto way = static_cast<float>(std::min(part, lasting) / 1ms) / static_cast<float>(lasting / 1ms);
        Touches::Move(thumb, Lerp(from, to, way));
      });
    return time + lasting;
  }
  void Lift(Thumb thumb, milliseconds time) {
    At(time, [=, this] {
      _touches += Format("\n  {0} ms: {1} lifts", time / 1ms, thumb == Left ? "left" : "right");
      Touches::Release(thumb);
    });
  }
  // Returns when he lifts the thumb.
  milliseconds Tap(Thumb thumb, milliseconds time, const Place& place, std::function<void(Vector2)> onLift = {}) {
    const auto lifted = time + Between(60, 150);
    // One tap in twelve misses by up to 1.8 mm, the others by up to 0.7 mm. While it is down, the
    // thumb rolls up to 1.4 mm further.
    const auto miss = Error(Below(12) == 0 ? 1.8f : 0.7f), roll = Error(1.4f);
    // Shared, because the acts run long after Tap has returned: the press finds the place, and the
    // moves and onLift start from it.
    const auto at = std::make_shared<Vector2>();
    Press(thumb, time, [=] { return *at = place() + miss; });
    for (int part = 1; part <= 8; ++part)
      At(time + (lifted - time) * part / 8, [=] { Touches::Move(thumb, *at + roll * (static_cast<float>(part) / 8)); });
    // Given for taps on the field. It runs after the last move and before the release, since acts
    // of the same time keep the order in which they were added; so the target is looked up before
    // the order can change anything.
    if (onLift)
      At(lifted, [=, this] {
        _isSpoiled |= _fingers[thumb]->StartedOverGui;  // A squad has walked there, whose plate takes the tap.
        onLift(*at + roll);
      });
    Lift(thumb, lifted);
    return lifted;
  }

  void Play() {
    std::vector<EntityRef> squads;
    for (const auto squad : Squads()) squads.push_back(squad->Entity());
    // The time after the last touch lets delayed reactions and commands come through. At least one
    // act has to be planned, or there is no last one.
    const auto end = _acts.rbegin()->first + 900ms;
    for (auto now = 0ms; now < end;) {
      // Repeated entries make 16 and 33 ms more likely. In a frame of 90 ms a whole tap of 60 ms
      // can begin and end.
      constexpr milliseconds kFrames[] = {8ms, 16ms, 16ms, 16ms, 17ms, 33ms, 33ms, 50ms, 90ms};
      const auto frame = kFrames[Below(std::size(kFrames))];
      // Runs all acts that have come due before the frame, with their own times. Touches 20 ms
      // apart keep that distance even if one frame takes in both.
      for (now += frame; !_acts.empty() && _acts.begin()->first <= now;) {
        // Taken out of the map before it is called, so the loop goes on with the next one whatever
        // the act does.
        const auto act = _acts.extract(_acts.begin());
        Touches::SetTime(_clock + act.key());
        act.mapped()();
      }
      FrameLoop::RunFrame(frame);
    }
    // Each play starts where the last one ended, so the touches' time never runs backwards between
    // two plays.
    _clock += end;
    Touches::SetTime({});
    // A squad that was there at the beginning and has been lost since can't be expected to obey.
    _isSpoiled |= !std::ranges::all_of(squads, [](EntityRef squad) { return Frame().IsValid(squad); });
  }

  // Looked up when the thumb comes down, so a button that an earlier tap brings up can be named
  // before it exists. Expect makes its absence a failure.
  Place On(const std::string& name) {
    return [=, this] { return PlaceOf(*Expect(name)); };
  }
  static Place OnCard(SquadRef squad) {
    return [=] {
      const auto& items = Scenes::FindComponent<hud::UITroopsList>()->SquadItems();
      const auto item = std::ranges::find(items, squad, [](const auto& one) { return one->Squad(); });
      return item == items.end() ? Vector2() : PlaceOf(*(*item)->GetGameObject());
    };
  }
  // Corners 0 and 2 lie opposite each other, so their mean is the centre wherever the pivot is.
  static Vector2 PlaceOf(const GameObject& object) {
    const auto corners = object.GetComponent<RectTransform>()->WorldCorners();
    return {(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2};
  }

  // If the ray hits nothing, the tag stays empty and the point isn't ground.
  static bool IsGround(Vector2 point) {
    const auto hit = input::CastTapRay(point);
    const auto tag = hit ? hit->collider->GetGameObject()->Tag : std::string();
    return !Touches::IsOverGui(point) && (tag == "Ground" || tag == "Environment");
  }
  // Looks in the middle of the screen, at 28 to 72 % of its width and 32 to 66 % of its height.
  // The 7 mm kept free in four directions are more than a tap can stray, 1.8 mm of miss and 1.4 mm
  // of roll. If 500 tries find nothing, the step is spoiled and the middle merely gives the thumb
  // a place.
  Vector2 AnyGround() {
    for (int tries = 0; tries < 500; ++tries) {
      const Vector2 part{static_cast<float>(28 + Below(45)) / 100, static_cast<float>(32 + Below(35)) / 100};
      const Vector2 point{Screen::Size().x * part.x, Screen::Size().y * part.y};
      const auto isFree = [&](Vector2 way) { return IsGround(point + way * Millimetres(7)); };
      if (IsGround(point) && std::ranges::all_of(std::array<Vector2, 4>{{{1, 0}, {-1, 0}, {0, 1}, {0, -1}}}, isFree))
        return point;
    }
    _isSpoiled = true;
    return Middle();
  }
  // Asked again at the lift, because a squad may have walked there since AnyGround chose the
  // point.
  Vector3 Target(Vector2 point) {
    _isSpoiled |= !IsGround(point);
    return GroundAt(point);
  }

  template <class T>
  std::vector<T> New() {
    // Returns the commands of this type that came after the last call, and marks them as seen.
    // With 3 seen and 5 there now, it gives the last 2. Calling it for the mark alone, before
    // Play, drops older commands.
    auto all = Commands<T>();
    all.erase(all.begin(),
              all.begin() + static_cast<std::ptrdiff_t>(std::exchange(_seen[typeid(T).name()], all.size())));
    return all;
  }

  static std::string Describe(const Order& order) {
    return Format("{0}to {1:F0}, {2:F0}{3}\n", Describe(order.squads), order.place.x, order.place.z,
                  order.attacks ? "" : " without fighting");
  }
  static std::string Describe(std::vector<EntityRef> squads) {
    // Sorted, so that the same squads make the same text in whatever order they were selected.
    std::ranges::sort(squads, {}, &EntityRef::index);
    std::string text;
    for (const auto squad : squads) text += Format("{0} ", squad.index);
    return text;
  }

  void ExpectOrders(const std::vector<Order>& meant) {
    const auto moves = New<MoveCommand>();
    if (_isSpoiled) return;
    std::string wanted, given;
    for (const auto& order : meant) wanted += Describe(order);
    for (std::size_t i = 0; i < moves.size(); ++i) {
      Order order{moves[i].selected, lockstep::ToVector3(moves[i].target), moves[i].attackAllowed};
      // A target less than 1 away from the meant one takes its exact place. Otherwise 10.4 and
      // 10.6 would be printed as 10 and 11 and look like different orders.
      if (i < meant.size() && Distance(order.place, meant[i].place) < 1) order.place = meant[i].place;
      given += Describe(order);
    }
    // Compared as one text, so a missing, extra or swapped order fails as well, and the message
    // shows all of them next to the touches.
    EXPECT_EQ(given, wanted) << _touches;
  }
  void ExpectSelected(const std::vector<EntityRef>& meant) {
    std::vector<EntityRef> selected;
    for (const auto squad : hud::SelectedSquads()) selected.push_back(squad->Entity());
    if (!_isSpoiled) EXPECT_EQ(Describe(selected), Describe(meant)) << _touches;
  }
  void ExpectView(const Vector3& place) {
    if (!_isSpoiled) EXPECT_LT(Distance(GroundAt(Middle()), place), 0.5f) << "the view has moved" << _touches;
  }

  // One thumb chooses, the other sends off. He chooses again to be sure, also whom he has just sent.
  void Send(Thumb chooser, const std::function<std::pair<Place, std::vector<EntityRef>>()>& choose) {
    const auto view = GroundAt(Middle());
    // The senders' taps fill this by reference while Play runs, in the order of their lifts.
    std::vector<Order> meant;
    milliseconds chooserFree{}, senderFree{}, sent{};
    for (int i = 0; i < 4; ++i) {
      const auto [place, squads] = choose();
      // The choosing thumb comes down up to 40 ms before the other one has lifted from the last
      // order, but not before it is free itself.
      const auto time = std::max(chooserFree, sent - Between(0, 40));  // Fast thumbs overlap.
      const auto chosen = Tap(chooser, time, place);
      chooserFree = chosen + Between(100, 200);
      const auto target = std::make_shared<std::optional<Vector2>>();
      // The sender may come down 40 ms before the choice is lifted. As a tap lasts at least 60 ms,
      // it still lifts 20 ms or more after the choice, and the order goes to the new squads.
      senderFree = std::max(senderFree, chosen - 40ms);
      // One tap or two. The first one finds the ground and stores it in target, so that the second
      // one goes to the same point and not to another random one; just its own miss and roll
      // differ.
      for (int tap = 0; tap < 1 + Below(2); ++tap) {
        sent = std::max(Tap(
                            chooser == Left ? Right : Left, senderFree,
                            [=, this] { return *target ? **target : target->emplace(AnyGround()); },
                            [=, this, &meant](Vector2 at) { meant.push_back({squads, Target(at), tap == 0}); }),
                        chosen + 1ms);
        senderFree = sent + Between(100, 200);
      }
    }
    Play();
    ExpectOrders(meant);
    ExpectView(view);
  }

  void SendSquads() {
    // The lambda keeps the squad from call to call. In about half of the calls it isn't drawn
    // again, so the same squad is chosen twice in a row.
    Send(Right, [this, squad = AnySquad()]() mutable {
      if (Below(2) == 0) squad = AnySquad();
      return std::pair(OnCard(squad), std::vector{squad->Entity()});
    });
  }

  void SendGroups() {
    const auto squads = Squads();
    // Group 0 gets squads 0 and 2, group 1 gets 1 and 3. They are cleared first, since members
    // from an earlier step would be sent too. The buttons count from 1, so group 0 is Group1.
    for (const int group : {0, 1}) {
      hud::Execute(input::ClearGroupInputCommand{group});
      hud::Execute(input::AddToGroupInputCommand{group, {squads[group], squads[group + 2]}});
    }
    Send(Left, [=, this] {
      const int group = Below(2);
      return std::pair(On(Format("Group{0}", group + 1)),
                       std::vector{squads[group]->Entity(), squads[group + 2]->Entity()});
    });
  }

  void RecruitWhilePanning() {
    New<RecruitSquadCommand>();
    const auto* const card = Below(2) == 0 ? "usa_infantry" : "usa_scout_car";
    const auto from = AnyGround(), to = from + Vector2{static_cast<float>(Below(400) - 200), 150};
    Vector3 grabbed, held;
    // Notes which ground lies below the thumb as it comes down. Dragging should keep that ground
    // there.
    Press(Left, 0ms, [&] { return grabbed = GroundAt(from), from; });
    const auto end = Slide(Left, 0ms, 900ms, from, to);
    // 200 ms after the drag has ended the view has had time to follow, and the thumb is still down
    // for 1 ms more.
    At(end + 200ms, [&] { held = GroundAt(to); });
    Lift(Left, end + 201ms);
    // The first tap on the card chooses it and the second recruits, so two taps make one command,
    // while the left thumb goes on dragging.
    const auto first = Tap(Right, Between(100, 200), On(std::string(card) + "/Card"));
    Tap(Right, first + Between(100, 200), On(std::string(card) + "/Card"));
    Play();
    const auto orders = New<RecruitSquadCommand>();
    ASSERT_EQ(orders.size(), 1u) << _touches;
    EXPECT_EQ(orders[0].squadHash, IdHash(card));
    EXPECT_LT(Distance(grabbed, held), 2.5f) << "the ground has slipped from below the thumb";
  }

  // At once after a zoom, whose thumbs don't leave together, an order.
  void ZoomAndSend() {
    const auto middle = AnyGround();
    // The direction has length 1, so the thumbs go from 16 mm apart to 44 mm.
    const auto from = Vector2{0.8f, 0.6f} * Millimetres(8), to = Vector2{0.8f, 0.6f} * Millimetres(22);
    const auto squad = AnySquad();
    std::vector<Order> meant;
    Press(Left, 0ms, [=] { return middle - from; });
    // The second thumb is down after 60 ms at the latest, and both begin to move at 70 ms.
    Press(Right, Between(0, 60), [=] { return middle + from; });
    Slide(Left, 70ms, 250ms, middle - from, middle - to);
    const auto end = Slide(Right, 70ms, 250ms, middle + from, middle + to);
    Lift(Left, end + Between(1, 60));
    Lift(Right, end + Between(1, 60));
    const auto chosen = Tap(Right, end + 180ms, OnCard(squad));
    Tap(
        Left, chosen + Between(1, 100), [this] { return AnyGround(); },
        [&](Vector2 at) { meant.push_back({{squad->Entity()}, Target(at)}); });
    Play();
    // Prepare has set the zoom to 100, and spreading the thumbs lowers it.
    EXPECT_LT(View().CurrentZoom(), 95) << _touches;
    ExpectOrders(meant);
  }

  // The thumb that pans, or rests for a rectangle, has come down on a plate, and the plate stays below it.
  void DragFromPlate() {
    const auto squad = AnySquad();
    // Brings the squad's plate onto the screen, so it has to come before PlateOf.
    LookAt(squad->GetTransform()->Position());
    const auto from = PlateOf(squad);
    const bool isRectangle = Below(2) == 0;
    Press(Left, 0ms, [=] { return from; });
    if (isRectangle) {
      const auto other = from + Vector2{300, 0};
      Press(Right, 100ms, [=] { return other; });
      Slide(Right, 350ms, 250ms, other, from + Vector2{300, 60});  // beside its feet
      Lift(Right, 800ms);
      Lift(Left, 800ms + Between(0, 60));
    } else {
      Lift(Left, Slide(Left, 0ms, Between(250, 700), from, from + Vector2{static_cast<float>(Below(600) - 300), 120}));
    }
    Play();
    // The drag began where a tap would have selected the squad, and still must not select it.
    if (!isRectangle) ExpectSelected({});
  }

  void TapPlateWhilePanning() {
    const auto squad = AnySquad();
    LookAt(squad->GetTransform()->Position());
    const auto from = AnyGround();
    Press(Left, 0ms, [=] { return from; });
    Lift(Left, Slide(Left, 0ms, 900ms, from, from + Vector2{80, 30}));
    // The plate moves with the view, so its place is asked for at the press, while the other thumb
    // is 300 ms into its drag of 900 ms.
    Tap(Right, 300ms, [=] { return PlateOf(squad); });
    Play();
    ExpectSelected({squad->Entity()});
  }

  // One thumb draws the arrow, and the other chooses a squad meanwhile.
  void AimAndSelect() {
    New<ActivateSkillCommand>();
    const auto first = Tap(Right, 0ms, On("Skill2/AvailableNotSelected"));
    // The first tap selects the skill and the second one, on the button's other look, starts the
    // aiming.
    const auto aimed = Tap(Right, first + Between(100, 200), On("Skill2/AvailableSelected")) + Between(100, 200);
    const auto squad = AnySquad();
    Press(Left, aimed, [] { return Middle(); });
    const auto end = Slide(Left, aimed, 350ms, Middle(), Middle() + Vector2{130, static_cast<float>(Below(160) - 80)});
    // Starts at most 200 ms after the aiming thumb and lasts at most 150 ms, so it is over before
    // that thumb lifts, at 370 ms or later.
    Tap(Right, aimed + Between(20, 200), OnCard(squad));
    Lift(Left, end + Between(20, 200));
    Play();
    EXPECT_EQ(New<ActivateSkillCommand>().size(), 1u) << _touches;
    ExpectSelected({squad->Entity()});
  }

  void RecruitAndSend() {
    const auto first = Tap(Left, 0ms, On("usa_infantry/Card"));
    const auto squad = AnySquad();
    std::vector<Order> meant;
    const auto second = Tap(Left, first + Between(100, 200), On("usa_infantry/Card"));
    const auto chosen = Tap(Right, second - Between(0, 40), OnCard(squad));
    // The same thumb has just tapped the card, so it needs 100 ms to be free, and it doesn't come
    // down earlier than 40 ms before the choice is lifted.
    Tap(
        Left, std::max(second + 100ms, chosen - 40ms), [this] { return AnyGround(); },
        [&](Vector2 at) { meant.push_back({{squad->Entity()}, Target(at)}); });
    Play();
    ExpectOrders(meant);
  }

  void DropAndSend() {
    const auto squad = AnySquad();
    const auto card = PlaceOf(*Expect("usa_infantry/Card")), ground = AnyGround();
    std::vector<Order> meant;
    Press(Left, 0ms, [=] { return card; });
    const auto dropped = Slide(Left, 0ms, 300ms, card, ground);
    Lift(Left, dropped);
    // Down 60 ms before the card is dropped and up 20 ms after it: the squad is chosen across the
    // drop.
    Press(Right, dropped - 60ms, OnCard(squad));
    Lift(Right, dropped + 20ms);
    Tap(
        Left, dropped + 250ms, [this] { return AnyGround(); },
        [&](Vector2 at) { meant.push_back({{squad->Entity()}, Target(at)}); });
    Play();
    ExpectOrders(meant);
  }

  // Held, a button explains itself; tapped at once after that, it acts.
  void AskAndOrder() {
    hud::Execute(input::SelectSquadsInputCommand{{AnySquad()}});
    New<RetreatCommand>();
    Press(Right, 200ms, On("Retreat/Available"));
    Lift(Right, 1100ms);
    std::size_t asked = 0;
    // Between the end of the hold and the tap at 1200 ms. It also marks what has come so far as
    // seen, so the last count is that of the tap alone.
    At(1190ms, [&] { asked = New<RetreatCommand>().size(); });
    Tap(Right, 1200ms, On("Retreat/Available"));
    Play();
    if (_isSpoiled) return;
    EXPECT_EQ(asked, 0u);
    EXPECT_EQ(New<RetreatCommand>().size(), 1u) << _touches;
  }

  // What he taps is paid for while his thumb is down, or between two taps.
  void TapAsItIsPaid() {
    auto& state = *TryGetPlayerState(Stage(), Me());
    state.supply = state.battlePoints = 0;
    // Gives the buttons time to show that they can't be paid for.
    Wait(1s);
    const bool isSkill = Below(2) == 0;
    // A fixed point, as the object found by this name gives way to another one once the price can
    // be paid.
    const auto at = PlaceOf(*Expect(isSkill ? "Skill2/NotAvailableNotSelected" : "Tier2/Unavailable"));
    const auto first = Tap(Right, 0ms, [=] { return at; });
    const auto second = Tap(Right, first + (isSkill ? Between(100, 200) : 600ms), [=] { return at; });
    // For a skill the money comes at any time before the second lift, for a tier while the first
    // thumb is down. Even at 0 ms it comes after the press, which was added earlier. The tier's
    // first tap therefore has to count, and the second must not order it again.
    At(Between(0, static_cast<int>((isSkill ? second : first) / 1ms) - 1),
       [&] { state.supply = state.battlePoints = 5000; });
    New<TierUpgradeCommand>();
    Play();
    if (isSkill) {
      EXPECT_TRUE(Find("Joystick")) << _touches;
    } else {
      EXPECT_EQ(New<TierUpgradeCommand>().size(), 1u) << _touches;
      // Ends the upgrade, so that a later step can order one again.
      state.tierUpgrading = false;
    }
  }

  // He draws the arrow, and doesn't look where that thumb lifts. The other one taps the field or the minimap.
  void AimWhileBusy() {
    New<ActivateSkillCommand>();
    const auto first = Tap(Right, 0ms, On("Skill2/AvailableNotSelected"));
    const auto aimed = Tap(Right, first + Between(100, 200), On("Skill2/AvailableSelected")) + Between(100, 200);
    const char* const ends[] = {"usa_infantry/Card", "Minimap", "Exit", "Group2"};
    const auto to = PlaceOf(*Expect(ends[Below(4)]));
    // The arrow points away from the pull: a thumb drawn 400 pixels to the right aims left, and
    // the ground 40 pixels left of the middle gives the direction.
    const auto way = GroundAt(Middle() + (Middle() - to) * 0.1f) - GroundAt(Middle());
    Press(Left, aimed, [] { return Middle(); });
    const auto pulled = Slide(Left, aimed, 350ms, Middle(), to);
    const bool usesMap = Below(2) == 0;
    const auto other = usesMap ? PlaceOf(*Expect("Minimap")) - Vector2{40, 40} : AnyGround();
    // With an onLift, even an empty one, Tap spoils the step if the touch began over the GUI. That
    // fits the field but not the minimap, which belongs to the GUI.
    const auto tapped = Tap(
        Right, aimed + Between(20, 200), [=] { return other; },
        usesMap ? std::function<void(Vector2)>() : [](Vector2) {});
    // He rests for 300 ms after both thumbs are done and moves by one pixel before he lifts, which
    // should not change the aim.
    Lift(Left, Slide(Left, std::max(pulled, tapped) + 300ms, 16ms, to, to + Vector2{1, 1}));
    Play();
    if (_isSpoiled) return;
    const auto skills = New<ActivateSkillCommand>();
    ASSERT_EQ(skills.size(), 1u) << _touches;
    const auto direction = skills[0].skillInput.direction;
    const Vector2 drawn{lockstep::ToFloat(direction.x), lockstep::ToFloat(direction.y)}, meant{way.x, way.z};
    // The cosine has to be above 0.9, which allows about 25 degrees between the two directions. A
    // direction of length 0 fails.
    EXPECT_GT(Dot(drawn, meant), 0.9f * Length(drawn) * Length(meant)) << _touches;
  }

  // A thumb that slides off a group's button means nothing by it, nor does one that comes there from the field, nor one
  // whose touch the phone takes for itself.
  void PassGroupButton() {
    const auto squads = Squads();
    hud::Execute(input::ClearGroupInputCommand{0});
    hud::Execute(input::AddToGroupInputCommand{0, {squads[0]}});
    // Group 1's button would select squad 0, so squad 1 staying selected shows that none of the
    // three touches has acted.
    hud::Execute(input::SelectSquadsInputCommand{{squads[1]}});
    const auto button = PlaceOf(*Expect("Group1"));
    const auto ground = AnyGround();
    Press(Left, 0ms, [=] { return button; });
    Lift(Left, Slide(Left, 0ms, 200ms, button, ground));
    Press(Left, 300ms, [=] { return ground; });
    Slide(Left, 300ms, 200ms, ground, button);
    // Rests on the button from 500 to 1200 ms, since a long hold there could open the radial menu.
    Lift(Left, 1200ms);
    Press(Left, 1500ms, [=] { return button; });
    At(1550ms, [] { Touches::Cancel(Left); });
    Play();
    EXPECT_FALSE(Find("RadialMenu")) << _touches;
    ExpectSelected({squads[1]->Entity()});

    // Now the opposite: a thumb that starts 2 pixels inside the edge and slips by half of the
    // allowed roll still means a tap, and the group is selected.
    const Vector2 edge{Expect("Group1")->GetComponent<RectTransform>()->WorldCorners()[2].x - 2, button.y};
    Press(Left, 0ms, [=] { return edge; });
    Lift(Left, Slide(Left, 0ms, 80ms, edge, edge + Vector2{Touches::Roll() / 2, 0}));
    Play();
    ExpectSelected({squads[0]->Entity()});
  }

  // He knows where the button comes that lands a squad, and his other thumb is there already.
  void LandAtOnce() {
    const auto* const card = "usa_machine_gun/Card";
    const auto first = Tap(Left, 0ms, On(card));
    const auto opened = Tap(Left, first + Between(100, 200), On(card));
    New<TargetedRecruitSquadCommand>();
    // Comes down as early as 60 ms after the second tap on the card has lifted. On looks for the
    // button at that moment, so it has to be there by then.
    Tap(Right, opened + Between(60, 200), On("ConfirmLanding"));
    Play();
    EXPECT_EQ(New<TargetedRecruitSquadCommand>().size(), 1u) << _touches;
  }

  // One thumb opens something, and the other one goes on until he sees it.
  void OpenWhileBusy() {
    hud::Execute(input::SelectSquadsInputCommand{{AnySquad()}});
    const bool isMenu = Below(2) == 0;
    const auto* const card = "usa_machine_gun/Card";
    auto opened = Tap(Left, 300ms, On(isMenu ? "Exit" : card));
    if (!isMenu) opened = Tap(Left, opened + 120ms, On(card));
    // The right thumb goes on tapping until 250 ms after the other one has opened something. Tap
    // returns the time of the lift, and the step adds the pause.
    for (auto time = 0ms; time < opened + 250ms; time += Between(120, 220)) {
      const Vector2 at{Screen::Size().x * static_cast<float>(20 + Below(60)) / 100,
                       Screen::Size().y * static_cast<float>(22 + Below(55)) / 100};
      // Whoever has just hit a control, or what the first tap has explained, isn't busy on the field.
      time = Tap(Right, time, [=, this] { return time < opened ? AnyGround() : at; });
    }
    // Remembered before Play, because a blind tap may land on what has opened and must not change
    // this setting, nor land a squad or surrender.
    const bool ordersByDoubleTap = input::InputHelper::HasTapMode(TapModeType::DoubleTapOnly);
    New<TargetedRecruitSquadCommand>();
    Play();
    EXPECT_EQ(New<TargetedRecruitSquadCommand>().size(), 0u) << _touches;
    EXPECT_EQ(New<SurrenderCommand>().size(), 0u) << _touches;
    EXPECT_EQ(input::InputHelper::HasTapMode(TapModeType::DoubleTapOnly), ordersByDoubleTap) << _touches;
    if (!isMenu) return;
    EXPECT_TRUE(Find("ConfirmButton")) << _touches;
    // The next step needs the field, so the window is closed and given time to go.
    Click("ExitWindow/Back");
    ExpectGone("ConfirmButton");
    Wait(500ms);
  }

  std::mt19937 _chance{static_cast<unsigned>(NumberFrom("GAME_RANDOM_SEED", 2))};

 private:
  // Sorted by time; acts of the same time stay in the order in which they were added, on which Tap
  // and Slide followed by Lift rely.
  std::multimap<milliseconds, std::function<void()>> _acts;
  milliseconds _clock{1000s};
  std::array<std::shared_ptr<Finger>, 2> _fingers;
  // For each command type, how many commands New has already gone through.
  std::map<std::string, std::size_t> _seen;
  std::string _touches;
  bool _isSpoiled = false;
};

TEST_F(TwoThumbs, DoWhatTheyMean) {
  constexpr std::pair<const char*, void (TwoThumbs::*)()> kPurposes[] = {
      {"squads are sent", &TwoThumbs::SendSquads},
      {"groups are sent", &TwoThumbs::SendGroups},
      {"a squad is sent before the recruit has come", &TwoThumbs::RecruitAndSend},
      {"a squad is sent before the dropped recruit has come", &TwoThumbs::DropAndSend},
      {"a card is recruited while the view is dragged", &TwoThumbs::RecruitWhilePanning},
      {"a squad is sent after a zoom", &TwoThumbs::ZoomAndSend},
      {"a drag begins on a plate", &TwoThumbs::DragFromPlate},
      {"a plate is tapped while the view is dragged", &TwoThumbs::TapPlateWhilePanning},
      {"a squad is selected while a skill is aimed", &TwoThumbs::AimAndSelect},
      {"a button is asked, then pressed", &TwoThumbs::AskAndOrder},
      {"something is tapped as it is paid for", &TwoThumbs::TapAsItIsPaid},
      {"a skill is aimed while the other thumb is busy", &TwoThumbs::AimWhileBusy},
      {"a thumb passes a group's button", &TwoThumbs::PassGroupButton},
      {"a squad lands at once", &TwoThumbs::LandAtOnce},
      {"something opens while the other thumb is busy", &TwoThumbs::OpenWhileBusy}};
  // Four rounds of the fifteen purposes, then a fresh battle.
  constexpr int kStepsOfBattle = 60;
  Start({.player = "veteran", .isPhone = true, .config = R"({"generalCards": {"usa_general_scout": {"nation": "USA",
             "rarity": "Common", "passiveSkillsIds": ["passive_speed", "passive_health"],
             "skillIds": ["skill_direct_strike", "skill_sky_fall", "skill_point_shelling"]}}})"});
  const int steps = NumberFrom("GAME_RANDOM_STEPS", std::size(kPurposes));
  for (int step = 0; step < steps && !HasFailure(); ++step) {
    // A new battle also begins when a squad has been lost, because the purposes need all four.
    if (step % kStepsOfBattle == 0 || Squads().size() < 4) {
      if (step > 0) LeaveBattle();
      Enter();
    }
    const auto& [name, act] = kPurposes[static_cast<std::size_t>(step) % std::size(kPurposes)];
    SCOPED_TRACE(Format("step {0}: {1}", step, name));
    Prepare();
    if (Squads().size() == 4) (this->*act)();  // His last strike may have hit one of them.
  }
}

}  // namespace
}  // namespace game
