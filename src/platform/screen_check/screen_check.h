// Finds what is wrong with the interface as it stands: cut, overlapping, raw and unwritten texts, unknown terms,
// missing pictures, empty fields, plain templates, and controls that are small, covered or off the screen. In the
// phone's variant it also finds what fingers can't hit and eyes can't read on a phone.
//
//   EXPECT_THAT(CheckScreen(), IsEmpty());
//
// Call it when the window is at rest. It needs no display, and runs no frame. What scrolls, and what has the tag
// "Loose" or stands below such an object, may be off the screen.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "platform/scene/game_object.h"

namespace game {

struct ScreenShape {
  Vector2 size;
  float notch = 0;  // on the left and on the right

  void Apply() const;
};
inline constexpr std::array<ScreenShape, 4> kScreenShapes{
    {{{1920, 1080}}, {{1280, 720}}, {{2340, 1080}, 100}, {{1440, 1080}}}};

// A line for each fault at any of the shapes above, which names the object. Without a top it looks at the uppermost
// canvas that shows anything.
std::vector<std::string> CheckScreen(Ref<GameObject> top = {});

// The same at the screen's present shape alone, for what code has placed for that shape.
std::vector<std::string> CheckScreenAsItIs(Ref<GameObject> top = {});

}  // namespace game
