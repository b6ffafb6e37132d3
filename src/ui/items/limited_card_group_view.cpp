/*
 * Switches an event group's marks: one call shows or hides the whole view, the other shows exactly
 * one of its two objects.
 */
#include "ui/items/limited_card_group_view.h"

#include "framework/scene/view_extensions.h"

namespace game {

void LimitedCardGroupView::Visit(Fields& fields) {
  fields("_eventActive", _eventActive);
  fields("_eventInactive", _eventInactive);
}

void LimitedCardGroupView::SetGroupActive(bool isActive) { SetVisible(this, isActive); }

void LimitedCardGroupView::SetEventActive(bool isActive) {
  SetVisible(_eventActive, isActive);
  SetVisible(_eventInactive, !isActive);
}

}  // namespace game
