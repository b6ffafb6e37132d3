/*
 * Shows one of two looks and reports changes of state.
 */
#include "ui/widgets/switcher.h"

#include <utility>

#include "framework/scene/view_extensions.h"

namespace game {

void UISwitcher::Visit(Fields& fields) {
  fields("_stateOn", _stateOn);
  fields("_stateOff", _stateOff);
  fields("_flagNew", _flagNew, "");
}

void UISwitcher::SetState(bool state) {
  SetVisible(_stateOn, state);
  SetVisible(_stateOff, !state);
  // The new state is stored before listeners hear of it. Setting the same state again, or false at
  // first, raises nothing.
  if (std::exchange(_state, state) != state) onStateChanged.Raise(state);
}

void ScrollButtonGroup::Visit(Fields& fields) {
  fields("_left", _left);
  fields("_right", _right);
}

}  // namespace game
