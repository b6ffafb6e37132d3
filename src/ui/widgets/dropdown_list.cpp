/*
 * Holds the parts of dropdowns that don't depend on the type of their options. A click on the
 * dropdown button shows the list, and a dismissal, a disabled dropdown or a chosen option hides
 * it. Entries only pass their click to the action they were given, which the typed dropdown sets
 * when it fills the list.
 */
#include "ui/widgets/dropdown_list.h"

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "ui/widgets/dismissible.h"

namespace game {
namespace {

const LoggerOf<detail::DropdownList> s_log;

}  // namespace

void DropdownItemBase::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_chosen", _chosen, "");
}

void DropdownItemBase::SetChosen(bool isChosen) { SetVisible(_chosen, isChosen); }

void DropdownItemBase::OnWake() { _button->Clicked.Subscribe(this, &DropdownItemBase::OnClick); }

// A copy: the list may be filled anew meanwhile.
void DropdownItemBase::OnClick() {
  if (const auto onClick = _onClick) onClick();
}

void DropdownItem::Visit(Fields& fields) {
  DropdownItemBase::Visit(fields);
  fields("_text", _text, "_button/");
}

void DropdownItemWithSprite::Visit(Fields& fields) {
  DropdownItem::Visit(fields);
  fields("_icon", _icon);
}

namespace detail {

void DropdownList::Visit(Fields& fields) {
  fields("_dropdownButton", _dropdownButton);
  fields("_currentOptionText", _currentOptionText, "_dropdownButton/");
  fields("_itemListContainer", _itemListContainer, ":VerticalLayoutGroup");
}

void DropdownList::OnWake() {
  _dropdownButton->Clicked.Subscribe(this, &DropdownList::ShowDropdown);
  // Sits on the container, not on the dropdown itself, so that it follows the list as it is shown
  // and hidden.
  _itemListContainer->GetGameObject()->AddComponent<Dismissible>()->Dismissed.Subscribe(this,
                                                                                        &DropdownList::HideDropdown);
}

void DropdownList::ShowDropdown() {
  SetVisible(_itemListContainer, true);
  // Raised after the list is visible, so handlers find it open.
  OnShowDropdownClicked.Raise();
}

void DropdownList::HideDropdown() { SetVisible(_itemListContainer, false); }

bool DropdownList::Accepts(std::size_t itemCount) const {
  // By now Initialize has given the old entries back, so after a refusal the list is empty while
  // the current option and its text stay.
  if (itemCount == 0) s_log.Error("No items provided to dropdown [{0}], unable to initialize", Name());
  return itemCount > 0;
}

}  // namespace detail

}  // namespace game
