#pragma once

#include "platform/core/subscription.h"
#include "platform/ui/rect_transform.h"

namespace game {

// Keeps its object clear of notches and system bars. The object above it has to fill the screen.
class SafeAreaController final : public UIBehaviour {
 protected:
  void OnEnable() override;
  void OnDisable() override { _onScreenChange.End(); }

 private:
  void Fit();

  Subscription _onScreenChange;
};

}  // namespace game
