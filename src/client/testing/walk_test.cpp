// A player who goes every way once: from the main menu he presses every control of every screen, and from there every
// control of the next. After each way he goes back as a player would, and the menu has to answer as before. Chance
// doesn't find such ways: it misses one of four clicks for hours.
//
// He always walks for a while. A developer sets GAME_WALK_DEPTH, the most clicks of a way, and has him walk to the end.
#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <deque>
#include <iostream>
#include <set>

#include "client/testing/number_from.h"
#include "client/testing/online_journey.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "framework/locators/global_services.h"
#include "platform/ui/canvas.h"
#include "ui/routes/state_switcher.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto kMenu = "MetaMainUIWindow";

struct Beginning {
  std::string player;
  bool isPhone = false;
};

// The names of the controls that he presses, with all above them.
using Way = std::vector<std::string>;

std::string TextOf(const Way& way) {
  std::string text;
  for (const auto& control : way) text += (text.empty() ? "" : " > ") + control;
  return text;
}

// From its window on. The cards of a list share their names, and one stands for all.
std::string PathOf(const GameObject& control) {
  std::string path = control.Name();
  for (auto above = control.GetTransform()->Parent(); above; above = above->Parent()) {
    path = above->Name() + "/" + path;
    if (const auto canvas = above->GetComponent<Canvas>(); canvas && canvas->IsRoot()) break;
  }
  return path;
}

class Walker : public OnlineJourney, public ::testing::WithParamInterface<Beginning> {
 protected:
  void Begin() {
    StartClient({.player = GetParam().player, .isPhone = GetParam().isPhone, .checksScreens = false}, true);
    ReturnToMenu(*this);
  }

  // Takes the way, and gives the controls at its end; empty when it is closed, as for a reward that is collected.
  std::vector<std::string> Follow(const Way& way) {
    for (const auto& control : way)
      if (!Press(control)) return {};
    std::vector<std::string> controls;
    if (IsBattleOpen()) return controls;
    const auto window = TopWindow();
    for (const auto& control : SeenControls()) {
      const auto path = PathOf(*control);
      if (path.starts_with(window + "/") && FreePointOf(control)) controls.push_back(path);
    }
    return controls;
  }

  void GoBack(const Way& way) {
    SCOPED_TRACE(TextOf(way));
    try {
      ReturnToMenu(*this);
      // A reward may come a moment later.
      for (int tries = 0; tries < 10 && !IsMenuAtRest(); ++tries) ReturnToMenu(*this);
      ExpectMenuToAnswer();
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what();
      Recover();
    }
    for (const auto& error : Errors()) {
      ADD_FAILURE() << "Error in the log: " << error;
      AllowError(error);
    }
  }

 private:
  bool Press(const std::string& path) {
    for (int tries = 0; tries < 30; ++tries, Wait(80ms)) {
      if (UIService::IsBusy()) continue;
      for (const auto& control : SeenControls()) {
        if (PathOf(*control) != path || !PressAnyOf({control})) continue;
        Settle();
        return true;
      }
    }
    return false;
  }

  void Settle() {
    Wait(200ms);
    for (int i = 0; i < 50 && UIService::IsBusy(); ++i) Wait(40ms);
    Wait(200ms);
  }

  bool IsMenuAtRest() {
    Settle();
    return TopWindow() == kMenu && GlobalServices::Get<IStateSwitcherObserver>()->OnStateRequested.HasHandlers();
  }

  void ExpectMenuToAnswer() {
    EXPECT_TRUE(IsMenuAtRest()) << "The menu stands there and hears nothing.";
    constexpr int kOrderOfTheOnlyWindow = 10;
    EXPECT_EQ(UIService::CurrentSortingOrder(), kOrderOfTheOnlyWindow) << "Another window is open below the menu.";
    // One after the other: each way meets one of them, and the close key.
    static constexpr const char* kAnswers[] = {"TroopsButton", "ShopButton", "SettingsButton", "BattleButton"};
    Click(kAnswers[_ways++ % std::size(kAnswers)]);
    Until([this] { return TopWindow() != kMenu; }, "the menu to answer");
    Settle();
    Close();
    Until([this] { return TopWindow() == kMenu; }, "the close key to lead back");
    if (GetParam().isPhone) return;
    Until([] { return GlobalServices::Get<IStateSwitcherObserver>()->OnStateRequested.HasHandlers(); },
          "the menu to hear requests");
    Close();
    Until([this] { return TopWindow() != kMenu; }, "the close key to ask whether to end the game");
    Settle();
    Close();
    Until([this] { return TopWindow() == kMenu; }, "the question to go");
  }

  void Recover() {
    Restart();
    ServeMatches();
    ReturnToMenu(*this);
  }

  int _ways = 0;
};

std::vector<Beginning> Beginnings() {
  if (!std::getenv("GAME_WALK_DEPTH")) return {{"veteran"}, {"climber", true}};
  return {{"recruit"},       {"climber"},       {"returning"},       {"veteran"},
          {"recruit", true}, {"climber", true}, {"returning", true}, {"veteran", true}};
}

INSTANTIATE_TEST_SUITE_P(, Walker, ::testing::ValuesIn(Beginnings()),
                         [](const auto& run) { return run.param.player + (run.param.isPhone ? "Phone" : "Desktop"); });

TEST_P(Walker, EveryWayLeadsBack) {
  Begin();
  const int depth = NumberFrom("GAME_WALK_DEPTH", 3);
  const bool isLong = std::getenv("GAME_WALK_DEPTH") != nullptr;
  const auto end = Clock::now() + 25s;
  std::set<std::string> pressed;
  std::deque<Way> ways{{}};
  while (!ways.empty() && (isLong || Clock::now() < end)) {
    const auto way = ways.front();
    ways.pop_front();
    const auto controls = Follow(way);
    if (!way.empty()) {
      std::cout << TextOf(way) << std::endl;
      GoBack(way);
    }
    if (std::cmp_greater_equal(way.size(), depth)) continue;
    for (const auto& control : controls) {
      if (!pressed.insert(control).second) continue;
      ways.push_back(way);
      ways.back().push_back(control);
    }
  }
  std::cout << pressed.size() << " controls" << std::endl;
}

}  // namespace
}  // namespace game
