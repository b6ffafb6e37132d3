#include "platform/device/display.h"

#include "platform/core/format.h"

namespace game {

std::string ToString(const Resolution& resolution) {
  return Format("{0} x {1} @ {2}Hz", resolution.width, resolution.height, resolution.refreshRate);
}

void Display::SetResolutions(std::vector<Resolution> all, const Resolution& current) {
  s_resolutions = std::move(all);
  s_current = current;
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
