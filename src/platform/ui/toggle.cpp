/*
 * Switches toggles and keeps a group to one that is on. Toggles enter the group's list when they
 * are enabled and leave it when they are disabled. Clicks and code both go through Set, which asks
 * the group before it shows the mark and raises the event.
 */
#include "platform/ui/toggle.h"

#include <algorithm>

#include "platform/core/fields.h"

namespace game {

void ToggleGroup::Visit(Fields& fields) { fields("allowsSwitchOff", _allowsSwitchOff); }

Ref<Toggle> ToggleGroup::ActiveToggle() const {
  const auto active = std::ranges::find_if(_toggles, [](const auto& toggle) { return toggle && toggle->IsOn(); });
  return active == _toggles.end() ? nullptr : *active;
}

void ToggleGroup::OnFirstFrame() {
  if (!_allowsSwitchOff && !_toggles.empty() && !ActiveToggle()) _toggles.front()->SetOn(true);
}

void ToggleGroup::SwitchOffOthers(const Toggle& toggle, bool isSilent) {
  // Goes through a copy, since a handler of ValueChanged may enable or disable toggles and so
  // change the list.
  for (const auto& other : std::vector(_toggles))
    if (other && other.Get() != &toggle) other->Set(false, isSilent);
}

void Toggle::Visit(Fields& fields) {
  Selectable::Visit(fields);
  fields("on", _isOn);
  fields("mark", _mark, "");
  fields("group", _group, "");
}

void Toggle::Set(bool isOn, bool isSilent) {
  if (isOn == _isOn) return;
  const bool isGrouped = _group && _group->IsActiveAndEnabled() && IsActiveAndEnabled();
  // Changed before the group is asked: ActiveToggle must not find this one when it goes off, and
  // must find it while the others are switched off for it.
  _isOn = isOn;
  if (isGrouped && !isOn && !_group->AllowsSwitchOff() && !_group->ActiveToggle()) {
    _isOn = true;
    return;
  }
  ShowMark();
  if (isGrouped && isOn) _group->SwitchOffOthers(*this, isSilent);
  if (!isSilent) ValueChanged.Raise(_isOn);
}

void Toggle::SetMark(Ref<Graphic> mark) {
  _mark = mark;
  ShowMark();
}

void Toggle::ShowMark() {
  if (_mark) _mark->SetTint({1, 1, 1, _isOn ? 1.0f : 0.0f});
}

void Toggle::OnPointerClick(PointerEvent& event) {
  if (event.Button == PointerButton::Primary && CanInteract()) SetOn(!_isOn);
}

void Toggle::OnEnable() {
  Selectable::OnEnable();
  if (_group) _group->_toggles.emplace_back(this);
  ShowMark();
}

void Toggle::OnDisable() {
  Selectable::OnDisable();
  if (_group) std::erase(_group->_toggles, Ref(this));
}

}  // namespace game
