/*
 * Shows a notice either as a window with header and button or as a plain panel. Tell drops a
 * repeated notice and picks the token that ends it, then RunPopupMessage runs a controller, which
 * loads the view, fills it and hands it to the base for showing and closing. A click on the
 * background and one on the button end in the same handler.
 */
#include "ui/popups/popup_message.h"

#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "platform/core/fields.h"
#include "platform/scene/component_classes.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

// Owned by the running Tell, so it expires by itself when that ends, by an exception too.
std::weak_ptr<const std::string> s_told;  // the text of the last notice, until that is gone

}  // namespace

void UIPopupFullScreenWidget::Visit(Fields& fields) {
  fields("_window", _window);
  fields("_panel", _panel);
  fields("_header", _header, "_window/");
  fields("_message", _message);
  fields("_buttonGotIt", _buttonGotIt, "_window/");
}

void UIPopupFullScreenWidget::OnWake() { _buttonGotIt->Clicked.PassTo(this, OnButtonGotIt); }

void UIPopupFullScreenWidget::SetStyle(PopupStyle style, const std::string& text) {
  // Both are set on each call, so a reused view doesn't keep its former look.
  _window->SetActive(style == PopupStyle::Window);
  _panel->SetActive(style == PopupStyle::Panel);
  // The labels of both looks get the text, the hidden one's too.
  for (const auto& label : _message) label->SetText(text);
}

void UIPopupFullScreenWidget::ShowPanel(const std::string& text) { SetStyle(PopupStyle::Panel, text); }

void UIPopupFullScreenWidget::ShowWindow(const std::string& text, const std::string& header,
                                         const std::string& button) {
  SetStyle(PopupStyle::Window, text);
  _header->SetText(header);
  _buttonGotIt->GetGameObject()->SetActive(!button.empty());
  _buttonGotIt->GetComponentInChildren<Label>(true)->SetText(button);
}

void PopupMessageUIWindow::OnAwake() {
  _backgroundButton->Clicked.Subscribe(this, &PopupMessageUIWindow::OnBackClick);
  _widget->OnButtonGotIt.Subscribe(this, &PopupMessageUIWindow::OnBackClick);
}

void PopupMessageUIWindow::SetStyle(PopupStyle style, const std::string& header, const std::string& text,
                                    const std::string& buttonText) {
  switch (style) {
    case PopupStyle::Window: _widget->ShowWindow(text, header, buttonText); return;
    case PopupStyle::Panel: _widget->ShowPanel(text); return;
  }
  // Reached by a value outside the enum, as both named styles return above.
  throw ArgumentOutOfRangeException("style");
}

void PopupMessageUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_widget", _widget);
  fields("_backgroundButton", _backgroundButton);
}

Task<> PopupMessageController::OnStart(PopupMessageStatePayload payload, ResourcesPtr resources,
                                       ChildrenPtr /*children*/, CancellationToken token) {
  const auto view = co_await _viewLoader->Load(resources, token, _uiContainer->GetTransform());
  // Filled before it is shown, so the player doesn't see the template's texts.
  view->SetStyle(payload.Style, payload.HeaderText, payload.ContentText, payload.ButtonText);
  co_await ShowPopup(view, payload.OnCloseAction, payload.SortingOrder, resources, token);
}

Task<> Tell(PopupMessageStatePayload notice, CancellationToken asker) {
  const auto last = s_told.lock();
  // The text alone is compared, not header or style. The second caller returns at once and doesn't
  // wait for the popup.
  if (last && *last == notice.ContentText) co_return;  // a double click
  const auto told = std::make_shared<const std::string>(notice.ContentText);
  // A different text takes the place of the one before, so just the latest is remembered.
  s_told = told;
  // The default token can't be cancelled, and the notice would outlive the screen it belongs to.
  if (!asker.CanBeCancelled()) asker = UIService::UntilLeft();
  co_await RunPopupMessage(GlobalServices::Get<IStateRunner>(), std::move(notice), std::move(asker));
}

Task<> RunPopupMessage(const std::shared_ptr<IStateRunner>& runner, PopupMessageStatePayload payload,
                       CancellationToken asker) {
  return runner->RunControllerToDispose(
      GoTo<PopupMessageController>(GlobalServices::Get<Resolver>(), std::move(payload)), std::move(asker));
}

void RegisterPopupMessage(ContainerBuilder& builder) {
  ComponentClasses::Register<PopupMessageUIWindow, UIPopupFullScreenWidget>();
  RegisterController<PopupMessageController>(builder);
  RegisterViewLoader<PopupMessageUIWindow, IPopupMessageWindow>(builder);
}

}  // namespace game
