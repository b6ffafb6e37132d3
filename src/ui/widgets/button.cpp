/*
 * Turns pointer input into the click events of a button and keeps a second click out while the
 * first one's task runs. Down and up note which pointer button is used and pass what the plain
 * button wouldn't take by itself on to it; the click then picks the plain and the async event by
 * that note. Click raises the plain event first and leaves the async one to RunClick. The
 * notificators show or hide a mark, with or without a number.
 */
#include "ui/widgets/button.h"

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "platform/core/errors.h"

namespace game {
namespace {

const LoggerOf<UIButton> s_log;

}  // namespace

Ref<Button> UIButton::GetButton() const {
  if (!_button) _button = GetComponent<Button>();
  return _button;
}

void UIButton::RemoveOnClickActions() {
  Clicked.Clear();
  ClickedAsync.Clear();
  RightClicked.Clear();
  RightClickedAsync.Clear();
}

// The plain button hears of the primary button by itself. For the others it is told that they are the primary one.
void UIButton::OnPointerDown(PointerEvent& event) {
  // Read before the exchange below overwrites it. OnPointerClick goes by this flag alone and not
  // by its event.
  _isRightClick = event.Button == PointerButton::Secondary;
  if (std::exchange(event.Button, PointerButton::Primary) != PointerButton::Primary) GetButton()->OnPointerDown(event);
}

void UIButton::OnPointerUp(PointerEvent& event) {
  _isRightClick = event.Button == PointerButton::Secondary;
  if (std::exchange(event.Button, PointerButton::Primary) != PointerButton::Primary) GetButton()->OnPointerUp(event);
}

void UIButton::OnPointerEnter(PointerEvent& event) {
  event.Button = PointerButton::Primary;
  GetButton()->OnPointerEnter(event);
  PointerEntered.Raise();
}

void UIButton::OnPointerExit(PointerEvent& event) {
  event.Button = PointerButton::Primary;
  GetButton()->OnPointerExit(event);
  PointerExited.Raise();
}

void UIButton::OnPointerClick(PointerEvent& /*event*/) {
  if (_isRightClick)
    Click(RightClicked, RightClickedAsync);
  else
    Click(Clicked, ClickedAsync);
}

void UIButton::Click(const Event<>& clicked, const AsyncEvent<>& clickedAsync) {
  // Both kinds of click share the one flag, so a running left click also blocks a right one. A
  // blocked click is dropped, not kept for later.
  if (!GetButton()->CanInteract() || _isClickProcessing) return;
  clicked.Raise();
  RunClick(&clickedAsync).Forget();
}

Task<> UIButton::RunClick(const AsyncEvent<>* clicked) {
  // Without handlers the flag is never set. Since the plain event has been raised by now, handlers
  // that it added count too.
  if (!clicked->HasHandlers()) co_return;
  _isClickProcessing = true;
  try {
    co_await clicked->Raise();
  } catch (...) {  // The click's work may be cancelled when its screen is left.
    // The error goes no further, so the flag is reset below and the button takes clicks again. A
    // cancellation isn't logged.
    if (const auto error = std::current_exception(); !IsCausedByCancellation(error))
      s_log.Write(LogLevel::Critical, nullptr, "{0} {1}", ClassNameOf(*this), Describe(error));
  }
  _isClickProcessing = false;
}

void UINotificator::SetActive(bool value) { SetVisible(this, value); }

void UINumericNotificator::SetValue(int value) {
  // At 0 or less the label keeps its old number, which is hidden with the mark.
  if (value > 0) _value->SetText(ToShortString(value));
  SetActive(value > 0);
}

void UIButtonWithNumericNotificator::Visit(Fields& fields) {
  fields("_button", _button);
  fields("_uiNumericNotificator", _uiNumericNotificator);
}

void UIButtonWithNumericNotificator::OnWake() {
  _button->Clicked.PassTo(this, OnClick);
  _button->ClickedAsync.PassTo(this, OnClickAsync);
}

}  // namespace game
