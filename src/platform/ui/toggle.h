// Switches, alone or such that one of a group is on.
#pragma once

#include <vector>

#include "platform/ui/selectable.h"

namespace game {

class Toggle;

// As long as its toggles are active, one that is switched on switches the others off, and one stays on unless they may
// all be off. Those of a hidden window don't hear of each other.
class ToggleGroup final : public UIBehaviour {
 public:
  bool AllowsSwitchOff() const { return _allowsSwitchOff; }
  void SetAllowsSwitchOff(bool allowsSwitchOff) { _allowsSwitchOff = allowsSwitchOff; }
  Ref<Toggle> ActiveToggle() const;

  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;

 private:
  friend class Toggle;
  void SwitchOffOthers(const Toggle& toggle, bool isSilent);

  std::vector<Ref<Toggle>> _toggles;
  bool _allowsSwitchOff = false;
};

class Toggle final : public Selectable, public Implements<IPointerClickHandler> {
 public:
  Event<bool> ValueChanged;

  bool IsOn() const { return _isOn; }
  void SetOn(bool isOn) { Set(isOn, false); }
  void SetOnSilently(bool isOn) { Set(isOn, true); }
  Ref<ToggleGroup> Group() const { return _group; }
  void SetMark(Ref<Graphic> mark);  // seen while it is on

  void OnPointerClick(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class ToggleGroup;
  void Set(bool isOn, bool isSilent);
  void ShowMark();

  bool _isOn = false;
  Ref<Graphic> _mark;
  Ref<ToggleGroup> _group;
};

}  // namespace game
