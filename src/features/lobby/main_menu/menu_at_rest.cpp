/*
 * Judges from polled input and the stack of windows whether the menu has been quiet long enough,
 * and from the tutorial's state whether popups are allowed at all. The call operator changes its
 * object: it keeps the place and time of the last activity from one call to the next. The two
 * checks don't consult each other, so a caller that needs both has to ask both.
 */
#include "features/lobby/main_menu/menu_at_rest.h"

#include "features/lobby/main_menu/meta_main_ui_window.h"
#include "framework/locators/global_services.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/screen.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_facade.h"
#include "services/guidance/tutorial_step_data.h"
#include "ui/windows/ui_service.h"

namespace game::lobby {
namespace {

constexpr float kRest = 0.7f;      // seconds
constexpr float kTremble = 0.01f;  // of the screen's height: a hand that holds the mouse is never quite still

}  // namespace

// The rest is counted from construction, so even an untouched menu waits it out first.
MenuAtRest::MenuAtRest() : _place(Mouse::Position()), _lastMove(GameTime::Now()) {}

bool MenuAtRest::operator()() {
  const auto place = Mouse::Position();
  const bool hasMoved = Distance(place, _place) > kTremble * Screen::Size().y;
  // The old place stays while the pointer is within the tremble, so a slow drift adds up: on a
  // screen 1080 high it counts as a move once it is more than 10.8 away.
  if (hasMoved) _place = place;
  if (hasMoved || !Touches::Fingers().empty() || Mouse::IsPressed(PointerButton::Primary)) _lastMove = GameTime::Now();
  // Friends, profiles and questions lie above the menu without a state of their own.
  const auto top = UIService::TryGetTopWindow();
  return GameTime::Now() - _lastMove > kRest && !UIService::IsBusy() && top && top->As<MetaMainUIWindow>();
}

bool TutorialAllowsPopups() {
  const auto tutorials = GlobalServices::Get<INewTutorialFacade>();
  if (tutorials->IsMetaTutorialInProgress() && !tutorials->IsMetaTutorialInProgress(simulation::TutorialId::GoToBattle))
    return false;
  if (!TutorialController::IsCompleted(simulation::TutorialId::FTUE2, true)) return false;
  const auto step = TutorialController::Instance()->CurrentTutorialStep;
  return !step || step->allowPopupsInOffer;
}

}  // namespace game::lobby
