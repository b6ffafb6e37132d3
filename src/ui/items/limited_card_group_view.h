#pragma once

#include "platform/scene/game_object.h"

namespace game {

// Marks cards that take part in an event.
class LimitedCardGroupView final : public Component {
 public:
  void SetGroupActive(bool isActive);
  void SetEventActive(bool isActive);

  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _eventActive;
  Ref<GameObject> _eventInactive;
};

}  // namespace game
