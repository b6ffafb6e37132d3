#include "client/testing/presser.h"

#include <algorithm>
#include <iostream>
#include <thread>

#include "backend/backend.h"
#include "client/testing/number_from.h"
#include "client/testing/seen_objects.h"
#include "framework/locators/battle_services.h"
#include "meta/server/meta_server.h"
#include "net/calls/friend_calls.h"
#include "platform/input/mouse.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/screen.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"

#include "client/testing/partner.h"

#include <nlohmann/json.hpp>

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto kMenu = "MetaMainUIWindow";
constexpr auto kLongestWayBack = 5min;  // of real time, because battles are loaded on it

bool IsInBattle() { return BattleServices::GetBattleCancellationToken().CanBeCancelled(); }

void ClickAt(Vector2 point, PointerButton button = PointerButton::Primary) {
  Mouse::Move(point);
  Mouse::Press(button);
  Mouse::Release(button);
}

bool PressAnyOf(const std::vector<Ref<GameObject>>& objects) {
  for (const auto& object : objects) {
    auto point = FreePointOf(object);
    if (!point) {
      ScrollTo(object);
      point = FreePointOf(object);
    }
    if (!point) continue;
    ClickAt(*point);
    return true;
  }
  return false;
}

bool PressText(std::string_view term) { return PressAnyOf(SeenObjectsWithText(Translate(term))); }

// Who asks for a count gets an entry for it.
void DropZeros(nlohmann::json& json) {
  if (!json.is_object()) return;
  for (auto entry = json.begin(); entry != json.end();) {
    DropZeros(*entry);
    entry = *entry == 0 || entry->empty() ? json.erase(entry) : std::next(entry);
  }
}

// The client alone decides on some parts, and saves them later.
std::string DifferencesOf(const Profile& shown, const Profile& held) {
  const auto parts = [](const Profile& profile) {
    auto json = nlohmann::json::parse(protomodel::ToJson(profile));
    for (const auto* const own : {"info", "clientInfo", "offersCollection", "eventsCollection"}) json.erase(own);
    DropZeros(json);
    return json;
  };
  std::string differences;
  for (const auto& change : nlohmann::json::diff(parts(held), parts(shown))) differences += change.dump() + "\n";
  return differences;
}

}  // namespace

Presser::Presser()
    : _chance(static_cast<unsigned>(NumberFrom("GAME_RANDOM_SEED", 1))),
      _clock(FrameLoop::AddListener(
          FramePhase::Last, [this] { (IsInBattle() ? _inBattles : _inMenus) += GameTime::RealFrameDuration(); })) {}

void Presser::Step() {
  if (Below(5) == 0)
    Watch(Below(40) * 1s);
  else
    Wait(Below(10) * 40ms);
  const int choice = Below(240);
  if (choice < 28) {
    Tell("(close)");
    Send(Key::Escape);
  } else if (choice < 36) {
    Tell("(menu)");
    BackToMenu();
  } else if (choice < 40 && !IsInBattle()) {
    StartAgain();
  } else if (choice < 48 && !IsInBattle()) {
    GoToBattle();
  } else if (choice < 60) {
    SendAnyKey();
  } else if (choice < 128 && IsInBattle()) {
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
  for (GameTime::Duration left = time; left > 0s; left -= (kFramesBetween + 1) * kFrame) {
    for (int frame = 0; frame < kFramesBetween; ++frame) FrameLoop::RunFrame(kFrame);
    Wait(kFrame);
  }
}

void Presser::MakeTrouble() {
  using enum Backend::Trouble;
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
  StandIn().SetTrouble(Backend::Trouble::None);
  Weather = {};
  std::string seen;
  int questions = 0;
  for (const auto end = Clock::now() + kLongestWayBack; Clock::now() < end;) {
    for (int i = 0; i < 25 && TopWindow() != kMenu; ++i) {
      Wait(40ms);
      std::this_thread::sleep_for(4ms);  // for the backend's answers
    }
    const auto window = TopWindow();
    if (window == kMenu) return SendEverybodyAway();
    seen += " " + window;
    // What stands for other companies' windows has buttons of its own, and leaves the key to the game.
    if (window == "Sheet" || window == "Ad") {
      PressFirst({"First", "Close"});
    } else if (window.starts_with("TooltipSystem")) {
      ClickAt({1, 1});
    } else if (window == "ConfirmPopupUIWindow" && ++questions > 2) {
      PressFirst({"Accept"});  // Some ask before they let the player go.
    } else if (!IsInBattle()) {
      Send(Key::Escape);
    } else if (!PressText("Settings/LEAVE_BATTLE") && !PressFirst({"ExitWindow/ConfirmButton", "Exit"})) {
      PressFirst({"ContinueButton", "ExitButton", "Back"});
    }
    Wait(400ms);
    if (TopWindow() == window &&
        !PressFirst({"CollectButton", "SkipButton", "FinalButton", "InvisibleBackgroundButton"}) && seen.size() > 400)
      PressAnything();
  }
  for (const auto& window : SeenWindows())
    for (const auto& text : SeenTexts(*window)) seen += "\n" + window->Name() + ": " + text;
  FAIL() << "There is no way back to the main menu:" << seen;
}

void Presser::StartAgain() {
  Tell("(ends the game, and starts it again)");
  StandIn().SetTrouble(Backend::Trouble::None);
  Weather = {};
  SendEverybodyAway();
  Restart();
  ServeMatches();
  ExpectWhatTheBackendHolds();
}

void Presser::ExpectWhatTheBackendHolds() {
  std::string differences;
  for (int tries = 0; tries < 20; ++tries) {  // A payment from before the restart may still be on its way.
    Wait(500ms);
    StandIn().EditProfile(MetaServer::Profile()->Id(),
                          [&](const Profile& held) { differences = DifferencesOf(*MetaServer::Profile(), held); });
    if (differences.empty()) return;
  }
  ADD_FAILURE() << "The client shows something else than the backend holds:\n" << differences;
}

bool Presser::PressFirst(std::initializer_list<const char*> names) {
  return std::ranges::any_of(names, [](const char* name) { return PressAnyOf(SeenObjects(name)); });
}

void Presser::Tell(const std::string& step) { std::cout << step << " > " << std::flush; }

void Presser::TearDown() {
  OnlineJourney::TearDown();
  const auto seconds = [](auto time) { return std::chrono::round<std::chrono::seconds>(time).count(); };
  std::cout << "Game time: " << seconds(_inMenus) << " s in menus, " << seconds(_inBattles) << " s in battles"
            << std::endl;
}

// Unlike a journey's key it doesn't wait until the screen is at rest.
void Presser::Send(Key key) {
  Keyboard::Press(key);
  Wait(40ms);
  Keyboard::Release(key);
}

void Presser::SendAnyKey() {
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
  if (Below(2) == 0) FindOpponents();
  for (const auto* const name : {"BattleButton", "Available", "StartBattleButton"}) {
    auto buttons = SeenObjects(name);
    std::ranges::shuffle(buttons, _chance);
    if (PressAnyOf(buttons)) Wait(2s);
  }
  StandIn().SetLongestSearch(100ms);
}

// They wait for somebody who chooses their mode.
void Presser::FindOpponents() {
  Tell("(others search)");
  StandIn().SetLongestSearch(2min);
  for (const auto mode : {battle::BattleMode::PvpMode1X1, battle::BattleMode::PvpMode2X2})
    AddPerson(mode).partner->Ask(calls::StartSoloGameSearching, "", battle::BattleModeExtension::ToProtocol(mode),
                                 false, {});
}

void Presser::PressAnywhere() {
  Tell("(ground)");
  const auto size = Screen::Size();
  const auto any = [&] {
    return Vector2{size.x * static_cast<float>(Below(100)) / 100, size.y * static_cast<float>(Below(100)) / 100};
  };
  const auto button = Below(2) == 0 ? PointerButton::Primary : PointerButton::Secondary;
  Mouse::Move(any());
  Mouse::Press(button);
  if (Below(4) == 0) {  // drags
    Wait(80ms);
    Mouse::Move(any());
    Wait(80ms);
  }
  Mouse::Release(button);
}

// Prefers what has been pressed less often, so that long lists don't keep the player from the rest.
void Presser::PressAnything() {
  for (int attempt = 0; attempt < 20; ++attempt) {
    const auto controls = SeenControls();
    if (controls.empty()) return;
    const auto any = [&] { return controls[Below(controls.size())]; };
    const auto one = any();
    const auto other = any();
    const auto control = _presses[one->Name()] <= _presses[other->Name()] ? one : other;
    auto point = FreePointOf(control);
    if (!point) {
      ScrollTo(control);
      Wait(40ms);
      if (control) point = FreePointOf(control);
    }
    if (!point) continue;
    ++_presses[control->Name()];
    Tell(TopWindow() + "/" + control->Name());
    for (int times = Below(6) == 0 ? 2 : 1; times > 0; --times) ClickAt(*point);
    Wait(40ms);
    return;
  }
}

}  // namespace game
