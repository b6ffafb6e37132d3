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
  const auto forward = [this](Ref<UIButton> button, Event<>& event) {
    if (button) _clicks.push_back(button->Clicked.Subscribe([&event] { event.Raise(); }));
  };
  for (const auto& button : _cancelButtons) forward(button, OnCancelClick);
  forward(_dontAskAnymoreButton, OnDontAskAnymoreClick);
  forward(_acceptButton, OnAcceptClick);
}

}  // namespace game::reminders
