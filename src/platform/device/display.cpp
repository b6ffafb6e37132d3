/*
 * Writes resolutions as text and brings the display's modes together with the player's settings.
 * SetResolutions and Change each store their values first and then raise the same event, so a
 * listener that asks the getters already sees the new state.
 */
#include "platform/device/display.h"

#include "platform/core/format.h"

namespace game {

// Some displays don't tell their rate.
std::string ToString(const Resolution& resolution) {
  const auto size = Format("{0} x {1}", resolution.width, resolution.height);
  return resolution.refreshRate > 0 ? Format("{0} @ {1}Hz", size, resolution.refreshRate) : size;
}

void Display::SetResolutions(std::vector<Resolution> all, const Resolution& current) {
  s_resolutions = std::move(all);
  s_current = current;
  Changes().Raise();
}

Resolution Display::PictureResolution() {
  // The first mode of the chosen size wins, whatever its refresh rate. A size of 0 x 0 or one that
  // isn't listed falls through to the display's own resolution.
  for (const auto& one : s_resolutions)
    if (s_settings.mode == FullScreenMode::ExclusiveFullScreen && one.width == s_settings.width &&
        one.height == s_settings.height)
      return one;
  return s_current;
}

void Display::Change(const DisplaySettings& settings) {
  s_settings = settings;
  Changes().Raise();
}

Event<>& Display::Changes() {
  static Event<> s_changes;
  return s_changes;
}

}  // namespace game
