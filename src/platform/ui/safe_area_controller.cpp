#include "platform/ui/safe_area_controller.h"

#include "platform/ui/screen.h"

namespace game {

void SafeAreaController::OnEnable() {
  _onScreenChange = Screen::Changed().Subscribe([this] { Fit(); });
  Fit();
}

void SafeAreaController::Fit() {
  const auto size = Screen::Size();
  const auto area = Screen::SafeArea();
  if (area.width <= 0 || area.height <= 0) return;  // a device reports that while it is being turned
  GetRect()->SetAnchors({area.x / size.x, area.y / size.y}, {area.Max().x / size.x, area.Max().y / size.y});
}

}  // namespace game
