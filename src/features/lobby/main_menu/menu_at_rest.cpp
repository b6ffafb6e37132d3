#include "features/lobby/main_menu/menu_at_rest.h"

#include <utility>

#include "features/lobby/main_menu/meta_main_ui_window.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/tasks/frame_loop.h"
#include "ui/windows/ui_service.h"

namespace game::lobby {
namespace {

constexpr float kRest = 0.7f;  // seconds

}  // namespace

MenuAtRest::MenuAtRest() : _place(Mouse::Position()), _lastMove(GameTime::RealNow()) {}

bool MenuAtRest::operator()() {
  const auto place = Mouse::Position();
  const bool isBusy =
      !Touches::Fingers().empty() || Mouse::IsPressed(PointerButton::Primary) || place != std::exchange(_place, place);
  if (isBusy) _lastMove = GameTime::RealNow();
  // Friends, profiles and questions lie above the menu without a state of their own.
  const auto top = UIService::TryGetTopWindow();
  return GameTime::RealNow() - _lastMove > kRest && !UIService::IsBusy() && top && top->As<MetaMainUIWindow>();
}

}  // namespace game::lobby
