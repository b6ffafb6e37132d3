/*
 * Takes a game window through several full-screen resolutions on each of two monitors, and checks
 * what the X server shows and that the desktop's layout stays the same. The test runs PlayOn in a
 * child process, once for each monitor, and the child ends while it is still in full screen. Its
 * failures reach the parent through the exit code. Both compare the output of Monitors before and
 * after, and IsFilled tells from pixels on the screen whether the monitor is covered.
 */
#include <SDL.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

#include "client/testing/program.h"
#include "platform/device/display.h"
#include "platform/picture/window.h"
#include "platform/scene/scenes.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/screen.h"
#include "platform/ui/ui_classes.h"

#include <X11/Xlib.h>  // last: it brings macros like None
#include <X11/Xutil.h>
#undef None

namespace game {
namespace {

using namespace std::chrono_literals;

// Takes at most 1000 bytes of the output; the text is copied before pclose runs.
std::string Monitors() {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> pipe(popen("xrandr --listactivemonitors", "r"), &pclose);
  std::array<char, 1000> text{};
  return {text.data(), std::fread(text.data(), 1, text.size(), pipe.get())};
}

// Whether all of its corners are white.
bool IsFilled(const SDL_Rect& monitor) {
  const std::unique_ptr<::Display, int (*)(::Display*)> server(XOpenDisplay(nullptr), &XCloseDisplay);
  for (const int x : {monitor.x, monitor.x + monitor.w - 1})
    for (const int y : {monitor.y, monitor.y + monitor.h - 1}) {
      // The root window gives what the desktop shows at that place, whichever window drew it.
      auto* const pixel = XGetImage(server.get(), DefaultRootWindow(server.get()), x, y, 1, 1, AllPlanes, ZPixmap);
      const auto color = XGetPixel(pixel, 0, 0);
      XDestroyImage(pixel);
      // The low 24 bits hold the color; what is above them doesn't count.
      if ((color & 0xFFFFFF) != 0xFFFFFF) return false;
    }
  return true;
}

// Ends as a crash would, in full screen.
[[noreturn]] void PlayOn(int display) {
  alarm(120);  // A game that holds the X server waits for ever, and so would the test.
  auto folder = std::make_unique<TemporaryFolder>();
  PlayerPrefs::Open(folder->Path() / "preferences.json");
  RegisterUIClasses();
  const auto window = Window::Open("Test", 640, 360);
  const auto canvas = GameObject::Create("Canvas");
  canvas->AddComponent<Canvas>();
  const auto ground = GameObject::Create("Ground", canvas->GetTransform())->AddComponent<Image>()->GetRect();
  // Anchors at both ends and no size of its own stretch the image over the canvas, whatever the
  // resolution.
  ground->SetAnchors({0, 0}, {1, 1});
  ground->SetSizeDelta({0, 0});

  SDL_Rect monitor;
  SDL_GetDisplayBounds(display, &monitor);
  // From here a window of 640 x 360 leaves the monitor's corners uncovered, and lies on the
  // monitor that full screen has to take.
  SDL_SetWindowPosition(SDL_GetWindowFromID(1), monitor.x + 100, monitor.y + 100);
  const auto before = Monitors();
  const auto shows = [&](int height, bool isFullScreen) {
    return Eventually([&] {
      window->HandleEvents();
      FrameLoop::RunFrame(16ms);
      window->Draw();
      return Screen::Size().y == static_cast<float>(height) && IsFilled(monitor) == isFullScreen;
    });
  };
  EXPECT_TRUE(shows(360, false));
  struct Choice {
    int width, height;
    FullScreenMode mode;
  };
  using enum FullScreenMode;
  // The window comes between two full-screen choices, so that the way back is taken too, and the
  // last choice leaves the process in full screen.
  for (const auto& [width, height, mode] : {Choice{monitor.w, monitor.h, ExclusiveFullScreen},
                                            {1024, 576, ExclusiveFullScreen},
                                            {800, 600, ExclusiveFullScreen},
                                            {1920, 1200, ExclusiveFullScreen},
                                            {640, 360, Windowed},
                                            {1024, 576, ExclusiveFullScreen}}) {
    Display::Change({.width = width, .height = height, .mode = mode});
    window->Draw();  // at once, as after a click
    EXPECT_TRUE(shows(height, mode != Windowed)) << width << " x " << height;
    EXPECT_EQ(Monitors(), before);
  }
  // _Exit runs no destructors, so the folder has to be deleted before it.
  folder = nullptr;
  std::_Exit(::testing::Test::HasFailure());
}

TEST(ScreenDesk, FullScreenHasEveryResolutionOnEachMonitorAndLeavesTheDesktopAsItIs) {
  // In this style the child runs the test program anew up to this statement, instead of going on
  // with a forked copy of the parent's state.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto before = Monitors();
  for (const int display : {0, 1}) {
    EXPECT_EXIT(PlayOn(display), ::testing::ExitedWithCode(0), "");
    EXPECT_EQ(Monitors(), before);
  }
}

}  // namespace
}  // namespace game
