#pragma once

#include "platform/scene/component.h"
#include "ui/screens/screen_events.h"

namespace game::hud {

// A button of the HUD that may stay selected. It hears when the player turns to anything else.
class SelectableButton : public Component {
 protected:
  virtual void Unselect() {}
  virtual void OnOtherSelected() { Unselect(); }
  virtual void OnMissClicked(const MissClicked& /*event*/) { Unselect(); }

  void OnWake() override;

 private:
  void OnButtonSelected(const BattleDoubleStateButtonSelected& event);
  void OnSpecializationShown(const BuildingSpecializationUIVisibilityChanged& event);
};

}  // namespace game::hud
