/*
 * Subscribes to the toggle on waking, so that each change of its value sets the other object's
 * active state anew.
 */
#include "framework/ui/extended_toggle.h"

#include "platform/core/fields.h"

namespace game {

void ExtendedToggle::Visit(Fields& fields) {
  fields("toggle", _toggle);
  fields("_disableState", _disableState);
}

void ExtendedToggle::OnWake() { _toggle->ValueChanged.Subscribe(this, &ExtendedToggle::OnValueChanged); }

void ExtendedToggle::Show() { _disableState->SetActive(!_toggle->IsOn()); }

}  // namespace game
