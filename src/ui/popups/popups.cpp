/*
 * Makes the popups known to the program in two ways: their component classes to the scene system,
 * and their controllers, views and events to the container.
 */
#include "ui/popups/popups.h"

#include "framework/utils/register_each.h"
#include "platform/scene/component_classes.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/popup_message.h"
#include "ui/popups/reconnect_widget.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/vertical_buttons.h"
#include "ui/popups/waiting_screen.h"

namespace game {

void RegisterPopups(ContainerBuilder& builder) {
  // Windows and widgets that are registered here directly. PopupMessageUIWindow isn't among them,
  // because RegisterPopupMessage brings it along with its widget.
  ComponentClasses::Register<LoadingScreenMainUIWindowCritical, UILoadingScreenMainWidget, IdVersionView,
                             MaintenancePopup, UpdateRequiredPopup, NotEnoughRAMPopup, WidgetPopupInfo,
                             ConcurrentAccessPopup, FailedStartPopup, PayForPurchaseUIWindow, ConfirmPurchaseUIWindow,
                             ReconnectUIWindowCritical, ReconnectMetaUIWindowCritical, TermsOfUseUIWindowCritical,
                             UIWaitingServerWidget, UIReconnectWidget, UIReconnectButtonsHandler>();
  // Both events are registered under the one interface, so whoever handles them can ask for them
  // together.
  RegisterEach<IUIControllerEvent, UIRetryReconnectEvent, UIExitReconnectEvent>(builder);
  RegisterConfirmation(builder);
  RegisterPopupMessage(builder);
  RegisterSomethingWentWrong(builder);
  RegisterUniversalVerticalButtons(builder);
}

}  // namespace game
