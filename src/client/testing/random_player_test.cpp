// Somebody who presses whatever can be pressed, for a developer who looks for crashes and dead ends. He plays only when
// GAME_RANDOM_SEED is set, and for GAME_RANDOM_STEPS steps. He prints his steps while he goes on, so that they are
// known after a crash too.
#include <cstdlib>
#include <iostream>
#include <map>
#include <random>
#include <thread>

#include "client/testing/journey.h"
#include "client/testing/seen_objects.h"
#include "platform/input/mouse.h"
#include "platform/ui/keyboard.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kMenu = "MetaMainUIWindow";

// Battles have journeys of their own.
constexpr std::string_view kNeverPressed[] = {"StartBattleButton", "ReadyButton"};

int NumberFrom(const char* variable, int otherwise) {
  const char* const value = std::getenv(variable);
  return value ? std::atoi(value) : otherwise;
}

struct Beginning {
  std::string player;
  bool isPhone = false;
};

class RandomPlayer : public Journey, public ::testing::WithParamInterface<Beginning> {
 protected:
  void Step() {
    Wait(Below(10) * 40ms);
    if (Below(8) == 0) {
      Tell("(close)");
      Close();
    } else if (Below(30) == 0) {
      Tell("(menu)");
      BackToMenu();
    } else {
      PressAnything();
    }
  }

  // Some screens can't be closed, but lead on: a reward that waits to be collected, for example.
  void BackToMenu() {
    for (int screens = 0; screens < 40; ++screens) {
      for (int i = 0; i < 25 && TopWindow() != kMenu; ++i) {
        Wait(40ms);
        std::this_thread::sleep_for(4ms);  // for the backend's answers
      }
      const auto window = TopWindow();
      if (window == kMenu) return;
      // What stands for other companies' windows has buttons of its own, and leaves the key to the game.
      if (window == "Sheet" || window == "Ad") {
        PressFirst({"First", "Close"});
      } else {
        Close();
      }
      Wait(400ms);
      if (TopWindow() == window)
        PressFirst({"CollectButton", "SkipButton", "FinalButton", "InvisibleBackgroundButton"});
    }
    FAIL() << "There is no way back to the main menu from " << TopWindow();
  }

 private:
  using Journey::Press;
  static void Press(Vector2 point) {
    Mouse::Move(point);
    Mouse::Press();
    Mouse::Release();
  }

  void PressFirst(std::initializer_list<const char*> names) {
    for (const auto* const name : names) {
      const auto button = Find(name);
      if (const auto point = button ? FreePointOf(button) : std::nullopt) return Press(*point);
    }
  }

  int Below(int end) { return static_cast<int>(_chance() % static_cast<unsigned>(end)); }

  static void Tell(const std::string& step) { std::cout << step << " > " << std::flush; }

  // Prefers what has been pressed less often, so that long lists don't keep the player from the rest.
  void PressAnything() {
    for (int attempt = 0; attempt < 20; ++attempt) {
      const auto controls = SeenControls();
      if (controls.empty()) return;
      const auto any = [&] { return controls[static_cast<std::size_t>(Below(static_cast<int>(controls.size())))]; };
      const auto one = any();
      const auto other = any();
      const auto control = _presses[one->Name()] <= _presses[other->Name()] ? one : other;
      if (std::ranges::count(kNeverPressed, control->Name()) > 0) continue;
      auto point = FreePointOf(control);
      if (!point) {
        ScrollTo(control);
        Wait(40ms);
        if (control) point = FreePointOf(control);
      }
      if (!point) continue;
      ++_presses[control->Name()];
      Tell(TopWindow() + "/" + control->Name());
      for (int times = Below(6) == 0 ? 2 : 1; times > 0; --times) Press(*point);
      Wait(40ms);
      return;
    }
  }

  std::mt19937 _chance{static_cast<unsigned>(NumberFrom("GAME_RANDOM_SEED", 1))};
  std::map<std::string, int> _presses;
};

INSTANTIATE_TEST_SUITE_P(, RandomPlayer,
                         ::testing::Values(Beginning{"recruit"}, Beginning{"climber", true}, Beginning{"veteran"},
                                           Beginning{"returning", true}, Beginning{"recruit", true},
                                           Beginning{"climber"}, Beginning{"veteran", true}, Beginning{"returning"}),
                         [](const auto& run) { return run.param.player + (run.param.isPhone ? "Phone" : "Desktop"); });

TEST_P(RandomPlayer, AlwaysFindsTheWayBackToTheMenu) {
  if (!std::getenv("GAME_RANDOM_SEED")) GTEST_SKIP() << "GAME_RANDOM_SEED says which game to play.";
  Start({.player = GetParam().player, .isPhone = GetParam().isPhone, .checksScreens = false});
  AllowError("Unknown Skill Type: InstantResources");  // Its description has no values to fill in.
  for (int steps = NumberFrom("GAME_RANDOM_STEPS", 40); steps > 0 && Errors().empty() && !HasFailure(); --steps) Step();
  BackToMenu();
  std::cout << std::endl;
}

}  // namespace
}  // namespace game
