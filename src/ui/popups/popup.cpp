/*
 * Runs the shared life of a popup: showing its window, listening to its close event and ending
 * with a result. ShowPopup counts the popup on its window and subscribes, Close runs the close
 * action and sets the result that WaitForEnd hands out, and HidePopup lets go of the window.
 * Several controllers may share one window, which is why the count lives there.
 */
#include "ui/popups/popup.h"

#include "platform/core/fields.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/combine.h"

namespace game {

ButtonConfig ButtonConfig::Of(std::string_view term, std::function<void()> action) {
  return {Translate(term), [action = std::move(action)] {
            // An empty action is allowed, and the button still gets something that can be called.
            if (action) action();
            return CompletedTask();
          }};
}

void ButtonUIConfig::Show(const ButtonConfig& config) const {
  Text->SetText(config.Text);
  ButtonObject->SetActive(true);
}

void ButtonUIConfig::Visit(Fields& fields) {
  fields("Style", Style);
  fields("Button", Button);
  fields("ButtonObject", ButtonObject, "Button");
  fields("Text", Text, "Button/");
}

void TextPopupWindow::InitText(const std::string& title, const std::string& text) {
  _titleText->SetText(title);
  _textText->SetText(text);
  _textText->GetGameObject()->SetActive(!text.empty());
}

void TextPopupWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_titleText", _titleText);
  fields("_textText", _textText);
  fields("_backgroundButton", _backgroundButton);
}

Task<> PopupController::ShowPopup(Ref<IPopupWindow> view, std::function<void()> onClose,
                                  std::optional<int> sortingOrder, ResourcesPtr resources, CancellationToken token) {
  _view = view;
  _onClose = std::move(onClose);
  resources->Attach([self = SharedOf(this)] { self->_subscriptions.clear(); });  // also when it is never stopped
  ++view->popups;
  // The count goes down with the subscriptions, however the popup ends. The window may be gone by
  // then, hence the check.
  _subscriptions.emplace_back([view] {
    if (view) --view->popups;
  });
  Listen(view->OnCloseClick, [this] { Close(); });
  // In place of the one that it is given, which happens later where the popup before it is still closing.
  const auto setOrder = [&] {
    if (sortingOrder) view->SetSortingOrder(*sortingOrder);
  };
  const auto showing = view->ShowView(token, true);
  setOrder();
  co_await showing;
  setOrder();
}

Task<> PopupController::HidePopup(CancellationToken token) {
  // Must come first, as it takes this popup off the count. Of two popups on one window, the first
  // to hide finds 1 and leaves it open, the second finds 0 and hides it.
  _subscriptions.clear();
  return _view && _view->popups == 0 ? _view->HideView(std::move(token), true) : CompletedTask();
}

Task<InstructionPtr> PopupController::WaitForEnd(CancellationToken token) const {
  return WithCancellation(_stateResult.Task(), std::move(token));
}

void PopupController::Listen(Event<>& event, std::function<void()> handler) {
  _subscriptions.push_back(event.Subscribe([this, handler = std::move(handler)] {
    const auto self = SharedOf(this);  // the handler may end the popup
    handler();
  }));
}

void PopupController::Close() {
  // A second close finds the result set and doesn't run the action again.
  if (_onClose && !HasEnded()) _onClose();
  GoBack();
}

}  // namespace game
