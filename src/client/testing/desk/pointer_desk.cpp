/*
 * Moves the desktop's real pointer with xdotool against a game window that confines it, and checks
 * where it ends up and which presses reach Mouse. The fixture opens the window with confinement on
 * and lifts it after each test. Use sends a command and then runs frames, so that the window can
 * react. Call alone runs none, which shows whether the pointer is stopped at once or only fetched
 * back later.
 */
#include <SDL.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <string>

#include "client/testing/program.h"
#include "platform/input/mouse.h"
#include "platform/picture/window.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/pointer.h"
#include "platform/ui/ui_classes.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// The assertion leaves only this function: after a command that fails, the test counts as failed
// but goes on.
void Call(const char* command) { ASSERT_EQ(std::system(command), 0) << command; }

// A battle's window.
class PointerDesk : public ::testing::Test {
 protected:
  void SetUp() override {
    PlayerPrefs::Open(_folder.Path() / "preferences.json");
    RegisterUIClasses();
    _window = Window::Open("Test", 640, 360);
    ASSERT_TRUE(_window);
    PointerInput::SetConfined(true);
  }
  void TearDown() override { PointerInput::SetConfined(false); }

  void Use(const std::string& command) {
    Call(("xdotool " + command).c_str());
    for (int i = 0; i < 20; ++i) {
      _window->HandleEvents();
      FrameLoop::RunFrame(16ms);
      _window->Draw();
    }
  }

 private:
  const TemporaryFolder _folder;
  std::unique_ptr<Window> _window;
};

TEST_F(PointerDesk, ABattleHoldsThePointerWhereItsWindowIs) {
  auto* const itself = SDL_GetWindowFromID(1);
  const auto isHeld = [&](bool isExpected) {
    return Eventually([&] {
      Use("mousemove 1750 300");
      // No frame runs between this and the reading. A free pointer gets from 1750 to 750, while a
      // held one stops at the window's left edge, such as 1700.
      Call("xdotool mousemove_relative -- -1000 0");
      int left = 0;
      int pointer = 0;
      SDL_GetWindowPosition(itself, &left, nullptr);
      SDL_GetGlobalMouseState(&pointer, nullptr);
      return pointer == (isExpected ? left : 750);
    });
  };
  // At both places, as at 1200 below, a window 640 wide has 1750 inside it.
  for (const int x : {1700, 1600}) {
    SDL_SetWindowPosition(itself, x, 200);
    EXPECT_TRUE(isHeld(true)) << x;
  }
  Call("xrandr --output DUMMY1 --off");
  EXPECT_TRUE(isHeld(false)) << "by a window whose title bar the player needs";
  SDL_SetWindowPosition(itself, 1200, 200);
  EXPECT_TRUE(isHeld(true));
  // The layout of the monitors outlives the test, so the second one has to come back.
  Call("xrandr --output DUMMY1 --mode 1280x720 --right-of DUMMY0");
}

// As from a remote desktop: no barrier stops it.
TEST_F(PointerDesk, ABattleHoldsAPointerThatComesAsAPlace) {
  SDL_SetWindowPosition(SDL_GetWindowFromID(1), 300, 200);
  int clicks = 0;
  const auto presses = Mouse::Presses().Subscribe([&](PointerButton) { ++clicks; });
  EXPECT_TRUE(Eventually([&] {
    Use("mousemove 600 400");
    Use("mousemove 20 400");
    return Mouse::IsInWindow();
  }));
  // The window begins at 300, so the click at 10 falls outside it and still has to count once in
  // each round.
  for (const int count : {1, 2}) {
    Use("mousemove 20 400");
    Use("mousemove 10 400 click 1");
    EXPECT_EQ(clicks, count) << "the desktop got it";
  }
  for (const bool isOver : {false, true}) {
    Use("mousemove 600 400 mousedown 1");
    Use("mousemove 20 400");
    // Here the battle ends while the button is down and the pointer is outside; the release has to
    // arrive all the same.
    if (isOver) PointerInput::SetConfined(false);
    Use(isOver ? "sleep 0" : "sleep 3.2");  // longer than the pointer is fetched for
    Use("mousemove 10 400 mouseup 1");
    EXPECT_FALSE(Mouse::IsPressed(PointerButton::Primary)) << "a drag never ends; the battle has: " << isOver;
  }
  for (const auto* const command : {"mousemove 600 400", "mousemove 20 400"}) Use(command);
  EXPECT_FALSE(Mouse::IsInWindow()) << "the title bar is out of reach";
}

}  // namespace
}  // namespace game
