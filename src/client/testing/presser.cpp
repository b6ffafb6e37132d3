/*
 * Plays the game at random for tests. A step waits, notes which windows are open and draws one
 * number that picks what to do: a press, a key, the way to a screen or a battle, a friend's
 * request, news. The choices come from one seeded generator, _chance, so a draw added or removed
 * in one place changes the whole game that follows. MakeTrouble stands apart from Step and spoils
 * the backend or the relay, while BackToMenu and StartAgain mend both before they go on.
 */
#include "client/testing/presser.h"

#include <algorithm>
#include <iostream>

#include "backend/backend.h"
#include "client/testing/held_profile.h"
#include "client/testing/number_from.h"
#include "client/testing/partner.h"
#include "client/testing/screens.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "net/calls/friend_calls.h"
#include "platform/device/application.h"
#include "platform/input/mouse.h"
#include "platform/scene/scenes.h"
#include "platform/ui/input_field.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/screen.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game {

using namespace std::chrono_literals;

// Has to be built while a test runs, since current_test_info() is null otherwise. The test's name
// goes into the seed, so that tests which share a number still play different games. The listener
// writes to the two counters, and _clock is declared after them: it is built last and destroyed
// first, while they still exist.
Presser::Presser()
    : _chance(NumberFrom("GAME_RANDOM_SEED", 1) +
              std::hash<std::string>()(testing::UnitTest::GetInstance()->current_test_info()->name())),
      _clock(FrameLoop::AddListener(
          FramePhase::Last, [this] { (IsBattleOpen() ? _inBattles : _inMenus) += GameTime::FrameDuration(); })) {}

// Defaulted here, where partner.h is included, because the unique_ptr needs the complete Partner
// to delete it.
Presser::~Presser() = default;

void Presser::Step() {
  if (Below(5) == 0)
    Watch(Below(40) * 1s);
  else
    Wait(Below(10) * 40ms);
  for (const auto& window : SeenWindows()) _screens.insert(window->Name());
  // The bounds are cumulative. In a battle the branches for the menus fail, and their share passes
  // to the next one that fits. With 30 a player in the menus goes back to the main menu, while one
  // in a battle gets past 29 and the three menu branches and sends a key. With 120 he presses a
  // control in the menus, but the ground in a battle.
  const int choice = Below(270);
  if (choice < 28) {
    Tell("(close)");
    Send(Key::Escape);
  } else if (choice < (IsBattleOpen() ? 29 : 36)) {  // He seldom gives a battle up.
    Tell("(menu)");
    BackToMenu();
  } else if (choice < 40 && !IsBattleOpen()) {
    StartAgain();
  } else if (choice < 46 && !IsBattleOpen()) {
    GoToBattle();
  } else if (choice < 60 && !IsBattleOpen()) {
    GoToAnyScreen();
  } else if (choice < 70) {
    SendAnyKey();
  } else if (choice < 78) {
    LookAway();
  } else if (choice < 86) {
    MeetSomebody();
  } else if (choice < 88) {
    GetNews();
  } else if (choice < (IsBattleOpen() ? 156 : 104)) {
    PressAnywhere();
  } else {
    PressAnything();
  }
}

// A long wait in which little happens needn't give way to the other threads in every frame.
void Presser::Watch(std::chrono::seconds time) {
  constexpr auto kFrame = 40ms;
  constexpr int kFramesBetween = 4;
  Tell("(watches)");
  // A round is four frames and a Wait of one more, so 200 ms go off each time: 1 s takes five
  // rounds, and 0 s none.
  for (GameTime::Duration left = time; left > 0s; left -= (kFramesBetween + 1) * kFrame) {
    for (int frame = 0; frame < kFramesBetween; ++frame) FrameLoop::RunFrame(kFrame);
    Wait(kFrame);
  }
}

void Presser::MakeTrouble() {
  using enum Backend::Trouble;
  _acquaintance = nullptr;  // Only the player has to get along with it.
  // Out of ten, two restart the backend, one the relay, two change the relay's weather and five
  // set the backend's trouble. Both lists contain "well", so a call may also end what an earlier
  // one began.
  switch (Below(10)) {
    case 0:
    case 1:
      Tell("(the backend starts again)");
      RestartBackend();
      ServeMatches();
      return;
    case 2:
      Tell("(the relay starts again)");
      Relay.Restart();
      return;
    case 3:
    case 4: {
      const std::pair<relay::MemoryRelay::Weather, const char*> weathers[] = {
          {{}, "well"},
          {{.delay = 400ms, .jitter = 300ms}, "late"},
          {{.delay = 50ms, .loss = 0.3}, "lossy"},
          {{.isCut = true}, "cut"}};
      const auto& [weather, name] = weathers[Below(std::size(weathers))];
      Tell(std::string("(the relay is ") + name + ")");
      // The whole value is replaced, so weathers don't add up: lossy after late has a delay of 50
      // ms, not 450.
      Weather = weather;
      return;
    }
    default: {
      static constexpr std::pair<Backend::Trouble, const char*> kTroubles[] = {
          {None, "well"}, {Late, "late"}, {Silent, "silent"}, {Cut, "cut"}, {Refused, "refused"}};
      const auto& [trouble, name] = kTroubles[Below(std::size(kTroubles))];
      Tell(std::string("(the backend is ") + name + ")");
      StandIn().SetTrouble(trouble);
    }
  }
}

void Presser::BackToMenu() {
  // Both are mended first, so that the way back goes over working connections. GoToBattle and
  // GoToAnyScreen begin with this method and rely on it.
  StandIn().SetTrouble(Backend::Trouble::None);
  Weather = {};
  ReturnToMenu(*this);
  SendEverybodyAway();
}

void Presser::StartAgain() {
  // Three of the six entries are 0h, so half of the restarts follow at once. The last is nine days
  // and is told as 216 hours.
  static constexpr std::chrono::hours kPauses[] = {0h, 0h, 0h, 5h, 24h, 24h * 9};
  const auto pause = kPauses[Below(std::size(kPauses))];
  Tell("(ends the game, and starts it again " + std::to_string(pause.count()) + " hours later)");
  // Trouble has to end before the restart: the comparison at the end would otherwise report a cut
  // connection as a difference.
  StandIn().SetTrouble(Backend::Trouble::None);
  Weather = {};
  SendEverybodyAway();
  _acquaintance = nullptr;
  Restart(pause);
  ServeMatches();
  ExpectWhatTheBackendHolds();
}

// Looks every half second for up to 10 s and is content with the first look that finds no
// difference. Otherwise it reports what the last look found. ADD_FAILURE marks the test as failed
// without leaving it, so the player goes on.
void Presser::ExpectWhatTheBackendHolds() {
  std::string differences;
  for (int tries = 0; tries < 20; ++tries) {  // A payment from before the restart may still be on its way.
    Wait(500ms);
    differences = DifferencesFromHeldProfile(*this);
    if (differences.empty()) return;
  }
  ADD_FAILURE() << "The client shows something else than the backend holds:\n" << differences;
}

// Flushed at once, since text still in the buffer is lost when the process dies. It has to be
// called before the act that it announces.
void Presser::Tell(const std::string& step) { std::cout << step << " > " << std::flush; }

void Presser::TearDown() {
  _acquaintance = nullptr;
  OnlineJourney::TearDown();
  std::cout << "Screens:";
  for (const auto& screen : _screens) std::cout << " " << screen;
  const auto seconds = [](auto time) { return std::chrono::round<std::chrono::seconds>(time).count(); };
  std::cout << "\nGame time: " << seconds(_inMenus) << " s in menus, " << seconds(_inBattles) << " s in battles"
            << std::endl;
}

// Unlike a journey's key it doesn't wait until the screen is at rest.
void Presser::Send(Key key) {
  // The key stays down for 40 ms of game, so that it is seen as held before it is released.
  Keyboard::Press(key);
  Wait(40ms);
  Keyboard::Release(key);
}

void Presser::SendAnyKey() {
  // Covers the codes from 4 up to and including NumpadPeriod: for a last code n, Below(n - 3)
  // gives at most n - 4, and adding 4 gives n.
  const auto key = static_cast<Key>(4 + Below(static_cast<std::size_t>(Key::NumpadPeriod) - 3));
  const auto held = Below(4) == 0 ? Key::LeftCtrl : Key::None;
  Tell("key " + std::to_string(static_cast<int>(key)));
  if (held != Key::None) Keyboard::Press(held);
  Send(key);
  if (held != Key::None) Keyboard::Release(held);
}

// Chance alone would seldom take this way.
void Presser::GoToBattle() {
  Tell("(to battle)");
  BackToMenu();
  // Comes after BackToMenu, which sends everybody away and would take the new opponents along.
  if (Below(2) == 0) FindOpponents();
  const auto* const last = Below(4) == 0 ? "FindGameButton" : "StartBattleButton";
  // The way through the windows, in this order. A name for which nothing can be pressed is passed
  // over without the wait, so the walk may end early and leave the player wherever he got to.
  for (const auto* const name : {"BattleButton", "Available", last}) {
    auto buttons = SeenObjects(name);
    std::ranges::shuffle(buttons, _chance);
    if (PressAnyOf(buttons)) Wait(2s);
  }
  // FindOpponents may have raised this to two minutes. It is lowered only after the presses, so
  // that the others don't give up meanwhile.
  StandIn().SetLongestSearch(100ms);
  if (Below(4) != 0) Watch(5s);  // He seldom takes it back while the battle is loaded.
}

// Nor would it often find the way to the screens that lie deep. Each has its turn, over all games of this process.
void Presser::GoToAnyScreen() {
  static std::map<std::string, int> s_visits;
  BackToMenu();
  Wait(600ms);  // The menu is seen a moment before its state hears requests.
  auto screens = Screens("usa_tank", "usa_general_scout", "usa_tank_winter", "ThreeBridges");
  // min_element returns the first of equals, so shuffling is what makes the choice among equally
  // visited screens random. With visits of 2, 1 and 1, either of the last two may come.
  std::ranges::shuffle(screens, _chance);
  const auto visits = [](const auto& screen) { return s_visits[screen.first]; };
  const auto& [name, instruction] = *std::ranges::min_element(screens, {}, visits);
  ++s_visits[name];
  Tell("(to " + name + ")");
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(instruction);
  Wait(1s);
}

// Other players search in both modes, so that a search of the presser finds an opponent.
void Presser::FindOpponents() {
  Tell("(others search)");
  // Has to precede the requests, so that the others are still searching when the player has found
  // his way to the button.
  StandIn().SetLongestSearch(2min);
  for (const auto mode : {battle::BattleMode::PvpMode1X1, battle::BattleMode::PvpMode2X2})
    AddPerson(mode).partner->Ask(calls::StartSoloGameSearching, "", battle::BattleModeExtension::ToProtocol(mode),
                                 false, {});
}

// Other windows come before the game's, it is minimised, and its own window gets another size.
void Presser::LookAway() {
  Tell("(looks away)");
  // Kept now, because SetSize below replaces what Screen::Size() returns.
  const auto size = Screen::Size();
  const bool isMinimised = Below(2) == 0;
  Mouse::Leave();
  Application::Focuses().Raise(false);
  Scenes::TellFocus(false);
  // The return mirrors the departure: focus goes before the pause begins and comes back after it
  // ends. Application and Scenes are told separately, so a change to one needs the same for the
  // other.
  if (isMinimised) {
    Application::Pauses().Raise(true);
    Scenes::TellPause(true);
  }
  Wait(Below(30) * 1s);
  if (isMinimised) {
    Application::Pauses().Raise(false);
    Scenes::TellPause(false);
  }
  Application::Focuses().Raise(true);
  Scenes::TellFocus(true);
  // Width and height are drawn independently, from 640 to 3839 and from 480 to 2179, so the window
  // may also be taller than wide.
  Screen::SetSize({static_cast<float>(640 + Below(3200)), static_cast<float>(480 + Below(1700))});
  Wait(Below(10) * 200ms);
  Screen::SetSize(size);
}

void Presser::MeetSomebody() {
  // Ends the backend's trouble only; the relay keeps its weather.
  StandIn().SetTrouble(Backend::Trouble::None);
  const auto profile = MetaServer::Profile();
  if (!profile) return;
  const auto& player = profile->Id();
  // The first meeting creates the partner and sends the invitation, later ones draw from the
  // answers below. MakeTrouble and StartAgain drop the partner, after which it begins anew.
  if (!_acquaintance) {
    Tell("(somebody asks for friendship)");
    _acquaintance = std::make_unique<Partner>(Settings());
    _acquaintance->Ask(calls::SendFriendInvite, player);
    return;
  }
  Tell("(a friend answers or invites)");
  // Nothing checks whether the request fits the moment: a team invitation may be accepted that
  // nobody sent.
  switch (Below(6)) {
    case 0: _acquaintance->Ask(calls::ApplyFriendInvite, player); break;
    case 1: _acquaintance->Ask(calls::SendTeamInvite, player, {}); break;
    case 2: _acquaintance->Ask(calls::ApplyTeamInvite, player, player, {}); break;
    case 3:
      _acquaintance->Ask(calls::ChangeLobbyMemberStatus, protomodel::lobbymember::LobbyMemberStatus::Ready);
      break;
    case 4: _acquaintance->Ask(calls::RemoveLobbyMember, _acquaintance->Id); break;
    default:
      _acquaintance->Ask(calls::SendCustomMatchInvite, player, "1234",
                         protomodel::requests::BattleMode::CustomPvpMode2X2);
  }
}

// He comes to the next league and is asked what he thinks of the game, as after some victories, or gets mail.
void Presser::GetNews() {
  const auto profile = MetaServer::Profile();
  if (!profile) return;
  Tell("(news)");
  MetaServer::ModifyClientInfo([](auto& info) { info.rateUsNeedToShow = true; });
  StandIn().EditProfile(profile->Id(), [this](Profile& held) {
    if (Below(2) == 0) {
      held.SetCurrentRating(held.CurrentRating() + 100);
      // Read after the rating is raised, and the maximum never falls: with a maximum of 1500, a
      // new total of 1300 leaves it, and one of 1550 replaces it.
      held.ratingTotalMax = std::max<int>(held.ratingTotalMax, held.RatingTotalCurrent());
      return;
    }
    using protomodel::player::mail::ParcelType;
    protomodel::player::mail::Parcel parcel;
    parcel.id = "parcel" + std::to_string(Below(1000));
    parcel.type = Below(2) == 0 ? ParcelType::TextNotification : ParcelType::AdminMessage;
    parcel.title = "News";
    parcel.message = "Good morning, commander.";
    parcel.items = "Tokens#100,usa_tank#5";
    held.mailbox.Set().new_.Set(parcel.id, parcel);
  });
}

Vector2 Presser::AnyPoint() {
  const auto size = Screen::Size();
  // Hundredths from 0 to 99, so the far edges are never hit: on a width of 1920, 50 gives 960 and
  // 99 gives 1900.8.
  return {size.x * static_cast<float>(Below(100)) / 100, size.y * static_cast<float>(Below(100)) / 100};
}

// With Ctrl a phone has a second finger.
void Presser::Drag(PointerButton button) {
  const bool hasCtrl = Below(4) == 0;
  if (hasCtrl) Keyboard::Press(Key::LeftCtrl);
  // Starts wherever the pointer is, so callers move it there first.
  Mouse::Press(button);
  for (int moves = 1 + Below(4); moves > 0; --moves) {
    Wait(Below(4) * 40ms);
    Mouse::Move(AnyPoint());
  }
  // The last point is held for a moment, so that the game sees the pointer there before the button
  // goes up.
  Wait(80ms);
  Mouse::Release(button);
  if (hasCtrl) Keyboard::Release(Key::LeftCtrl);
}

void Presser::PressAnywhere() {
  Tell("(ground)");
  static constexpr PointerButton kButtons[] = {PointerButton::Primary, PointerButton::Primary, PointerButton::Secondary,
                                               PointerButton::Secondary, PointerButton::Middle};
  const auto button = kButtons[Below(std::size(kButtons))];
  Mouse::Move(AnyPoint());
  switch (Below(6)) {
    case 0: Drag(button); break;
    case 1:
      // From -4 to 4, and 0 is possible.
      Mouse::Scroll({0, static_cast<float>(Below(9) - 4)});
      Wait(40ms);
      break;
    default:
      Mouse::Press(button);
      // Three times in four no frame runs between press and release.
      if (Below(4) == 0) Wait(Below(20) * 80ms);
      Mouse::Release(button);
  }
}

// Whatever a player may have on the clipboard, too.
void Presser::TypeAnything() {
  // Among them are markup with a placeholder, blanks, letters outside ASCII, a number too large
  // for a signed 64-bit integer and a text too wide for its field.
  static const std::string kTexts[] = {"A",
                                       "Anna",
                                       "12",
                                       "1234",
                                       "#",
                                       "  ",
                                       "<b>{0}</b>\\n\"",
                                       "Zoë Łukasz Ивáн 😀",
                                       "\n\t",
                                       "9999999999999999999",
                                       std::string(500, 'W')};
  Tell("(types)");
  TextInput::Type(kTexts[Below(std::size(kTexts))]);
  Wait(40ms);
  // The + 1 includes Submit itself, so a text may be submitted twice in a row.
  TextInput::Press(static_cast<EditKey>(Below(static_cast<std::size_t>(EditKey::Submit) + 1)));
  if (Below(2) == 0) TextInput::Press(EditKey::Submit);
}

// Prefers what has been pressed less often, so that long lists don't keep the player from the rest.
void Presser::PressAnything() {
  for (int attempt = 0; attempt < 20; ++attempt) {
    // Asked anew in each attempt, since the frame after scrolling may have changed what is seen.
    const auto controls = SeenControls();
    if (controls.empty()) return;
    const auto any = [&] { return controls[Below(controls.size())]; };
    const auto one = any();
    const auto other = any();
    // Two draws, and the less pressed name wins. One new control among three is taken in 5 of 9
    // cases instead of 1 in 3, yet the others still get their turn. Controls of the same name
    // share a count, even across windows.
    const auto control = _presses[one->Name()] <= _presses[other->Name()] ? one : other;
    auto point = FreePointOf(control);
    if (!point) {
      ScrollTo(control);
      Wait(40ms);
      // The control may have gone during the wait, so it is checked before it is used again.
      // Without a point the next attempt draws another.
      if (control) point = FreePointOf(control);
    }
    if (!point) continue;
    ++_presses[control->Name()];
    Tell(TopWindow() + "/" + control->Name());
    if (Below(12) == 0) {
      Mouse::Move(*point);
      Drag(PointerButton::Primary);
    } else {
      const auto button = Below(12) == 0 ? PointerButton::Secondary : PointerButton::Primary;
      // Both presses go to the same point, even if the first has opened something over it.
      for (int times = Below(6) == 0 ? 2 : 1; times > 0; --times) PressAt(*point, button);
    }
    Wait(40ms);
    if (TextInput::IsWanted() && Below(4) != 0) TypeAnything();
    return;
  }
}

}  // namespace game
