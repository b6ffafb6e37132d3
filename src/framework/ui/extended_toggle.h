#pragma once

#include "platform/scene/game_object.h"
#include "platform/ui/toggle.h"

namespace game {

// Shows another object while a toggle is off.
class ExtendedToggle final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { Show(); }

 private:
  void OnValueChanged(bool /*isOn*/) { Show(); }
  void Show();

  Ref<Toggle> _toggle;
  Ref<GameObject> _disableState;
};

}  // namespace game
