/*
 * Hooks the tutorials into the interface: constructing the decorator subscribes to switching
 * buttons and installs it in UIObject.
 */
#include "ui/guidance/ui_object_decorator.h"

#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "services/guidance/game_triggers.h"
#include "ui/guidance/ui_object_button_click_handler.h"
#include "ui/screens/switching_button.h"

namespace game {

UIObjectDecorator::UIObjectDecorator()
    : _switchingButtonClicks(SwitchingButton::ButtonClicked().Subscribe(&ReportButtonClick)) {
  UIObject::SetDecorator(SharedOf(this));
}

void RegisterGuidanceElements(ContainerBuilder& builder) {
  ComponentClasses::Register<UIObjectButtonClickHandler>();
  // Eager, because the constructor does the joining and can't wait until somebody asks for the
  // object.
  builder.Register<UIObjectDecorator>(Lifetime::Singleton).Eager();
}

}  // namespace game
