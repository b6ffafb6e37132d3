#include "ui/widgets/dropdown_list.h"

#include "framework/logging/log_manager.h"
#include "ui/widgets/looks.h"

namespace game {
namespace {

const LoggerOf<detail::DropdownList> s_log;

}  // namespace

void DropdownItem::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_text", _text, "_button/");
  fields("_icon", _icon, "");
}

void DropdownItem::OnWake() { _button->Clicked.Subscribe(this, &DropdownItem::OnClick); }

void DropdownItem::Initialize(const std::string& text, Ref<Sprite> icon, std::function<void()> onClick) {
  _text->SetText(text);
  if (_icon) _icon->SetSprite(icon);
  _onClick = std::move(onClick);
}

namespace detail {

void DropdownList::Visit(Fields& fields) {
  fields("_dropdownButton", _dropdownButton);
  fields("_currentOptionText", _currentOptionText, "_dropdownButton/");
  fields("_itemListContainer", _itemListContainer, ":VerticalLayoutGroup");
  fields("_itemPool", _itemPool);
}

void DropdownList::OnWake() { _dropdownButton->Clicked.Subscribe(this, &DropdownList::ShowDropdown); }

void DropdownList::ShowDropdown() {
  SetVisible(_itemListContainer, true);
  OnShowDropdownClicked.Raise();
}

void DropdownList::HideDropdown() { SetVisible(_itemListContainer, false); }

bool DropdownList::Accepts(std::size_t itemCount) const {
  if (itemCount == 0) s_log.Error("No items provided to dropdown [{0}], unable to initialize", Name());
  return itemCount > 0;
}

void DropdownList::AddItem(std::size_t place, const std::string& text, Ref<Sprite> icon,
                           std::function<void()> onClick) {
  const auto item = _itemPool->GetOrCreate(_itemListContainer, static_cast<int>(place));
  item->Initialize(text, icon, std::move(onClick));
  _items.push_back(item);
}

void DropdownList::Uninitialize() {
  for (const auto& item : std::exchange(_items, {}))
    if (item) _itemPool->Release(item);
}

}  // namespace detail

}  // namespace game
