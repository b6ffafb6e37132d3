#pragma once

#include "platform/core/event.h"
#include "platform/core/subscription.h"
#include "platform/scene/component.h"

namespace game {

class GameObject;

// A list or panel that opens within its window. The close key dismisses it instead of the window, and so does a press
// beside it. The control that has opened it may do otherwise.
class Dismissible final : public Component {
 public:
  Event<> Dismissed;  // Whoever has opened it closes it.

 protected:
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override { _closeKey.End(); }

 private:
  Ref<GameObject> _opener;
  Subscription _closeKey;
};

}  // namespace game
