/*
 * Fills the four labels of a dialog and passes its button clicks on to the three events of its
 * interface, so that a listener deals with the interface and not with the buttons.
 */
#include "features/reminders/notification_enable_request_view.h"

#include "platform/ui/label.h"
#include "ui/widgets/button.h"

namespace game::reminders {

void LocalNotificationEnableRequestView::SetText(const std::string& title, const std::string& body,
                                                 const std::string& accept, const std::string& cancel) {
  _title->SetText(title);
  _body->SetText(body);
  _acceptText->SetText(accept);
  _cancelText->SetText(cancel);
}

void LocalNotificationEnableRequestView::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_cancelButtons", _cancelButtons);
  fields("_dontAskAnymoreButton", _dontAskAnymoreButton);
  fields("_acceptButton", _acceptButton);
  fields("_title", _title);
  fields("_body", _body);
  fields("_acceptText", _acceptText);
  fields("_cancelText", _cancelText);
}

void LocalNotificationEnableRequestView::OnAwake() {
  // More than one button may cancel. They all raise the same event, so a listener can't tell which
  // was pressed.
  for (const auto& button : _cancelButtons) button->Clicked.PassTo(this, OnCancelClick);
  if (_dontAskAnymoreButton) _dontAskAnymoreButton->Clicked.PassTo(this, OnDontAskAnymoreClick);
  // Unlike the button above, this one is used without a check, so it must be assigned.
  _acceptButton->Clicked.PassTo(this, OnAcceptClick);
}

}  // namespace game::reminders
