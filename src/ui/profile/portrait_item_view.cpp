/*
 * Drives the portrait items and the button that confirms a choice. Both pass clicks to a callback
 * from their owner, and both show one of several state objects, chosen by the state's position in
 * a list. A click doesn't change that state: the owner has to call SetState.
 */
#include "ui/profile/portrait_item_view.h"

#include <utility>

#include "framework/scene/view_extensions.h"

namespace game {

void UIPortraitItemView::Visit(Fields& fields) {
  fields("_images", _images);
  fields("_buttons", _buttons);
  fields("_normalState", _normalState);
  fields("_normalNotSelectedState", _normalNotSelectedState);
  fields("_chosenNotSelectedState", _chosenNotSelectedState);
  fields("_chosenSelectedState", _chosenSelectedState);
  fields("_lockedNotSelectedState", _lockedNotSelectedState);
  fields("_lockedSelectedState", _lockedSelectedState);
  fields("_flagNew", _flagNew);
}

void UIPortraitItemView::Initialize(Ref<Sprite> sprite, bool isNew, Callback callback) {
  _callback = std::move(callback);
  for (const auto& image : _images) image->SetSprite(sprite);
  for (const auto& button : _buttons) {
    // An item can be initialized again for another portrait. Without this the earlier subscription
    // would stay, and one click could call back twice.
    button->RemoveOnClickActions();
    button->Clicked.Subscribe(this, &UIPortraitItemView::OnSelect);
  }
  SetVisible(_flagNew, isNew);
}

void UIPortraitItemView::OnSelect() {
  // The mark goes before the callback runs, so the callback finds the item no longer new.
  SetVisible(_flagNew, false);
  // The copy keeps the function alive while it runs, even if it initializes this item again and so
  // replaces _callback.
  if (const auto callback = _callback) callback(this);
}

void UIPortraitItemView::SetState(PortraitItemState state) {
  // The order has to be that of PortraitItemState: ChosenSelected is 3 and picks the fourth
  // object, _chosenSelectedState.
  ShowOnly({_normalState, _normalNotSelectedState, _chosenNotSelectedState, _chosenSelectedState,
            _lockedNotSelectedState, _lockedSelectedState},
           state);
}

void UIPortraitSelectButton::Visit(Fields& fields) {
  fields("_selectButton", _selectButton);
  fields("_selectedState", _selectedState);
  fields("_normalState", _normalState);
  fields("_lockedState", _lockedState);
}

void UIPortraitSelectButton::OnWake() { _selectButton->Clicked.Subscribe(this, &UIPortraitSelectButton::OnClick); }

void UIPortraitSelectButton::OnClick() {
  // Copied for the same reason as in the item: the function may set another callback while it
  // runs.
  if (const auto onClick = _onClick) onClick();
}

void UIPortraitSelectButton::SetState(SelectionState state) {
  // The order follows SelectionState, where the names differ: Changed, 0, shows _normalState and
  // Unchanged, 1, shows _selectedState.
  ShowOnly({_normalState, _selectedState, _lockedState}, state);
}

}  // namespace game
