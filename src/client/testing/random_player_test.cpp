// Somebody who presses whatever can be pressed and sends any key, in the menus and in battles. A short game is always
// played. For a long one a developer sets GAME_RANDOM_SEED, and GAME_RANDOM_STEPS. The steps are printed while it goes
// on, so that they are known after a crash too.
#include <cstdlib>
#include <iostream>
#include <map>
#include <random>
#include <set>
#include <thread>

#include "backend/backend.h"
#include "client/testing/battle_journey.h"
#include "client/testing/number_from.h"
#include "client/testing/seen_objects.h"
#include "framework/locators/battle_services.h"
#include "meta/server/meta_server.h"
#include "platform/input/mouse.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/screen.h"
#include "protomodel/all_messages.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto kMenu = "MetaMainUIWindow";
constexpr auto kLongestWayBack = 5min;  // of real time, because battles are loaded on it

struct Beginning {
  std::string player;
  bool isPhone = false;
};

// Presses without looking whether anything comes of it.
class Presser : public BattleJourney {
 protected:
  void Step() {
    // Now and then he watches for a while.
    Wait(Below(5) == 0 ? Below(30) * 1s : Below(10) * 40ms);
    const int choice = Below(240);
    if (choice < 28) {
      Tell("(close)");
      Send(Key::Escape);
    } else if (choice < 36) {
      Tell("(menu)");
      BackToMenu();
    } else if (choice < 40 && !IsInBattle()) {
      Tell("(ends the game, and starts it again)");
      StandIn().SetTrouble(Backend::Trouble::None);
      Restart();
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

  // Whatever happens to the connection, the player goes on pressing.
  void MakeTrouble() {
    using enum Backend::Trouble;
    if (Below(5) == 0) {
      Tell("(the backend starts again)");
      RestartBackend();
    } else {
      static constexpr std::pair<Backend::Trouble, const char*> kTroubles[] = {
          {None, "well"}, {Late, "late"}, {Silent, "silent"}, {Cut, "cut"}, {Refused, "refused"}};
      const auto& [trouble, name] = kTroubles[Below(std::size(kTroubles))];
      Tell(std::string("(") + name + ")");
      StandIn().SetTrouble(trouble);
    }
  }

  // Some screens can't be closed, but lead on: a reward that waits to be collected, for example.
  void BackToMenu() {
    StandIn().SetTrouble(Backend::Trouble::None);
    std::string seen;
    int questions = 0;
    for (const auto end = Clock::now() + kLongestWayBack; Clock::now() < end;) {
      for (int i = 0; i < 25 && TopWindow() != kMenu; ++i) {
        Wait(40ms);
        std::this_thread::sleep_for(4ms);  // for the backend's answers
      }
      const auto window = TopWindow();
      if (window == kMenu) return;
      seen += " " + window;
      // What stands for other companies' windows has buttons of its own, and leaves the key to the game.
      if (window == "Sheet" || window == "Ad") {
        PressFirst({"First", "Close"});
      } else if (window.starts_with("TooltipSystem")) {
        Click({1, 1});
      } else if (window == "ConfirmPopupUIWindow" && ++questions > 2) {
        PressFirst({"Accept"});  // Some ask before they let the player go.
      } else if (!IsInBattle()) {
        Send(Key::Escape);
      } else if (!PressText("Settings/LEAVE_BATTLE") && !PressFirst({"ExitBattleUIWindow/ConfirmButton", "Exit"})) {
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

  // After whatever went wrong both sides agree again.
  void ExpectWhatTheBackendHolds() {
    std::string held;
    StandIn().EditProfile(MetaServer::Profile()->Id(),
                          [&](const Profile& profile) { held = protomodel::ToJson(*profile.inventory); });
    EXPECT_EQ(protomodel::ToJson(*MetaServer::Profile()->inventory), held);
  }

  int Below(std::size_t end) { return static_cast<int>(_chance() % end); }

  static bool IsInBattle() { return BattleServices::GetBattleCancellationToken().CanBeCancelled(); }

  bool PressFirst(std::initializer_list<const char*> names) const {
    for (const auto* const name : names)
      if (PressAnyOf(SeenObjects(name))) return true;
    return false;
  }

  static void Tell(const std::string& step) { std::cout << step << " > " << std::flush; }

  void TearDown() override {
    BattleJourney::TearDown();
    const auto seconds = [](auto time) { return std::chrono::round<std::chrono::seconds>(time).count(); };
    std::cout << "Game time: " << seconds(_inMenus) << " s in menus, " << seconds(_inBattles) << " s in battles"
              << std::endl;
  }

 private:
  static void Click(Vector2 point, PointerButton button = PointerButton::Primary) {
    Mouse::Move(point);
    Mouse::Press(button);
    Mouse::Release(button);
  }

  static bool PressText(std::string_view term) { return PressAnyOf(SeenObjectsWithText(Translate(term))); }
  static bool PressAnyOf(const std::vector<Ref<GameObject>>& objects) {
    for (const auto& object : objects) {
      auto point = FreePointOf(object);
      if (!point) {
        ScrollTo(object);
        point = FreePointOf(object);
      }
      if (!point) continue;
      Click(*point);
      return true;
    }
    return false;
  }

  // Unlike a journey's key it doesn't wait until the screen is at rest.
  void Send(Key key) {
    Keyboard::Press(key);
    Wait(40ms);
    Keyboard::Release(key);
  }

  void SendAnyKey() {
    const auto key = static_cast<Key>(4 + Below(static_cast<std::size_t>(Key::NumpadPeriod) - 3));
    const auto held = Below(4) == 0 ? Key::LeftCtrl : Key::None;
    Tell("key " + std::to_string(static_cast<int>(key)));
    if (held != Key::None) Keyboard::Press(held);
    Send(key);
    if (held != Key::None) Keyboard::Release(held);
  }

  // Chance alone would seldom take this way.
  void GoToBattle() {
    Tell("(to battle)");
    BackToMenu();
    for (const auto* const name : {"BattleButton", "Available", "StartBattleButton"}) {
      auto buttons = SeenObjects(name);
      std::ranges::shuffle(buttons, _chance);
      if (PressAnyOf(buttons)) Wait(2s);
    }
  }

  void PressAnywhere() {
    Tell("(ground)");
    const auto size = Screen::Size();
    const Vector2 point{size.x * static_cast<float>(Below(100)) / 100, size.y * static_cast<float>(Below(100)) / 100};
    Click(point, Below(2) == 0 ? PointerButton::Primary : PointerButton::Secondary);
  }

  // Prefers what has been pressed less often, so that long lists don't keep the player from the rest.
  void PressAnything() {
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
      for (int times = Below(6) == 0 ? 2 : 1; times > 0; --times) Click(*point);
      Wait(40ms);
      return;
    }
  }

  std::mt19937 _chance{static_cast<unsigned>(NumberFrom("GAME_RANDOM_SEED", 1))};
  std::map<std::string, int> _presses;
  GameTime::Duration _inMenus{}, _inBattles{};
  const Subscription _clock = FrameLoop::AddListener(
      FramePhase::Last, [this] { (IsInBattle() ? _inBattles : _inMenus) += GameTime::RealFrameDuration(); });
};

class RandomPlayer : public Presser, public ::testing::WithParamInterface<Beginning> {
 protected:
  void Begin() {
    Start({.player = GetParam().player, .isPhone = GetParam().isPhone, .checksScreens = false});
    AllowError("Unknown Skill Type: InstantResources");  // Its description has no values to fill in.
    AllowError("There is no root controller yet");       // An answer that comes while the client ends asks for a popup.
    // Of two clicks in one frame the first counts.
    AllowError("Try to open ShopState while ShopState is active");
    AllowError("The deck already contains card");
  }
};

std::vector<Beginning> Beginnings() {
  if (!std::getenv("GAME_RANDOM_SEED")) return {{"veteran"}, {"climber", true}};
  return {{"recruit"},       {"climber", true}, {"veteran"},       {"returning", true},
          {"recruit", true}, {"climber"},       {"veteran", true}, {"returning"}};
}

INSTANTIATE_TEST_SUITE_P(, RandomPlayer, ::testing::ValuesIn(Beginnings()),
                         [](const auto& run) { return run.param.player + (run.param.isPhone ? "Phone" : "Desktop"); });

TEST_P(RandomPlayer, AlwaysFindsTheWayBackToTheMenu) {
  Begin();
  for (int steps = NumberFrom("GAME_RANDOM_STEPS", 20); steps > 0 && Errors().empty() && !HasFailure(); --steps) Step();
  BackToMenu();
  std::cout << std::endl;
}

TEST_P(RandomPlayer, OutlastsABadConnection) {
  Begin();
  for (int steps = NumberFrom("GAME_RANDOM_STEPS", 20); steps > 0 && !HasFailure(); --steps) {
    if (Below(12) == 0) MakeTrouble();
    Step();
  }
  BackToMenu();
  ExpectWhatTheBackendHolds();
  std::cout << std::endl;
  for (const auto& error : Errors()) std::cout << "ERROR " << error << std::endl;
  AllowError("");  // of calls that have failed
  Restart();
  ExpectWhatTheBackendHolds();
}

// Empties every part of the message, but for those that say who and when.
template <class M>
void Hollow(M& message) {
  M::VisitFields([&](int, std::string_view name, auto field) {
    if (name != "info" && name != "id") message.*field = std::remove_cvref_t<decltype(message.*field)>();
  });
}

template <class K, class T>
void AddUnknown(protomodel::Map<K, protomodel::Part<T>>& entries) {
  if constexpr (std::is_same_v<K, std::string>) {
    if (entries.empty()) return;
    auto copy = entries.begin()->second;
    if constexpr (requires { copy->id = ""; }) copy->id = "from_tomorrow";
    entries.Set("from_tomorrow", std::move(copy));
  }
}
void AddUnknown(auto&) {}

// As a newer backend would send it: each map has one more entry, of whose id the client has never heard.
template <class M>
void AddUnknownIds(M& message) {
  M::VisitFields([&](int, std::string_view, auto field) { AddUnknown(message.*field); });
}

TEST_F(Presser, EveryScreenOpensOrDeclinesWhateverTheDataLacks) {
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"ids without a look",
       [] {
         AddUnknownIds(*MetaServer::Config());
         AddUnknownIds(*MetaServer::Profile()->inventory);
       }},
      {"a hollow profile", [] { Hollow(*MetaServer::Profile()); }},
      {"an empty configuration", [] { Hollow(*MetaServer::Config()); }},
  };
  for (const auto& [name, damage] : cases) {
    SCOPED_TRACE(name);
    Start({.player = "veteran", .checksScreens = false, .endsInMenu = false});
    BackToMenu();
    std::set<std::string> buttons;
    for (const auto& control : SeenControls()) buttons.insert(control->Name());
    damage();
    for (const auto& button : buttons) {
      Tell(button);
      if (PressFirst({button.c_str()})) Wait(1s);
      BackToMenu();
      if (HasFailure()) return;
    }
    std::cout << std::endl;
    AllowError("");  // A screen that declines may say why.
  }
}

}  // namespace
}  // namespace game
