// The place of the game's window on the display. The player's choice is kept; the window, if there is one, follows it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/core/event.h"

namespace game {

struct Resolution {
  int width = 0;
  int height = 0;
  int refreshRate = 0;
  bool operator==(const Resolution&) const = default;
};

std::string ToString(const Resolution& resolution);  // "1920 x 1080 @ 60Hz"

enum class FullScreenMode : std::uint8_t { ExclusiveFullScreen, FullScreenWindow, MaximizedWindow, Windowed };

struct DisplaySettings {
  int width = 0;  // of the window, or in full screen of the picture; 0 for the usual size
  int height = 0;
  FullScreenMode mode = FullScreenMode::Windowed;
  bool hasVSync = true;
};

class Display {
 public:
  static const std::vector<Resolution>& Resolutions() { return s_resolutions; }
  static const Resolution& CurrentResolution() { return s_current; }  // of the display itself
  static Resolution PictureResolution();  // that the player has chosen for full screen, or the display's own
  static void SetResolutions(std::vector<Resolution> all, const Resolution& current);

  static const DisplaySettings& Current() { return s_settings; }
  static bool IsFullScreen() { return s_settings.mode <= FullScreenMode::FullScreenWindow; }
  static void Change(const DisplaySettings& settings);
  static Event<>& Changes();

 private:
  static inline std::vector<Resolution> s_resolutions{{1920, 1080, 60}};
  static inline Resolution s_current{1920, 1080, 60};
  static inline DisplaySettings s_settings;
};

}  // namespace game
