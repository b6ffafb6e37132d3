/*
 * Waits for the click that closes the hint, then hides the window, unsubscribes and calls back
 * once.
 */
#include "ui/guidance/window_closer.h"

#include "framework/ui/ui_element_id.h"
#include "platform/scene/class_reference.h"
#include "ui/windows/critical_service.h"

namespace game {

void WindowCloser::CheckNeedEvent(simulation::NeedType type, const NeedParam* param) {
  if (type != simulation::NeedType::ButtonClicked || !param ||
      UIElementId{param->value} != UIElementId::WidgetTutorial_Close)
    return;
  // The hiding isn't awaited, and without such a window the rest still happens.
  if (const auto window = ClassReference("TutorialUIWindow").Get()) UIServiceCritical::Hide(window, true).Forget();
  NeedEventSender::Unsubscribe(this);
  if (const auto callback = std::exchange(_callback, nullptr)) callback();
}

}  // namespace game
