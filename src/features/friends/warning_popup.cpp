/*
 * Opens a popup that shows one of several prepared elements on a green or red background. The type
 * travels through a static variable, which Show sets before it opens the window and OnBeforeShow
 * reads, so a type set in between wins.
 */
#include "features/friends/warning_popup.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "ui/windows/ui_service.h"

namespace game::friends {
namespace {

const LoggerOf<WarningPopup> s_log;

}  // namespace

Task<> WarningPopup::Show(WarningPopupType type) {
  SetupPopup(type);
  co_await UIService::OpenWindow<WarningPopup>(true);
}

Task<> WarningPopup::ShowNotFound(Verdict verdict) {
  // Only an answered search can say that the player wasn't found; other verdicts get the general
  // error.
  return Show(verdict == Verdict::Answered ? WarningPopupType::IdNotFounds : WarningPopupType::UniversalError);
}

void WarningPopup::OnAwake() {
  _acceptButton->Clicked.Subscribe(this, &WarningPopup::InvokeBackButton);
  for (const auto& item : _items) SetVisible(item.reference, false);
}

Task<> WarningPopup::OnBeforeShow() {
  const auto shown = std::ranges::find(_items, s_warningPopupType, &Item::type);
  // Every element is set again, so that the line of an earlier opening disappears.
  for (const auto& item : _items) SetVisible(item.reference, item.type == s_warningPopupType);
  // Without an entry in the table no element is visible, and the backgrounds stay as they were.
  if (shown == _items.end()) {
    s_log.Error("Can't find element of {0} in the table", s_warningPopupType);
    return CompletedTask();
  }
  SetVisible(_greenBackground, shown->color == Color::Green);
  SetVisible(_redBackground, shown->color == Color::Red);
  return CompletedTask();
}

void WarningPopup::Item::Visit(Fields& fields) {
  fields("WarningPopupType", type);
  fields("Color", color);
  fields("Reference", reference);
}

void WarningPopup::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_greenBackground", _greenBackground);
  fields("_redBackground", _redBackground);
  fields("_items", _items);
  fields("_acceptButton", _acceptButton);
}

}  // namespace game::friends
