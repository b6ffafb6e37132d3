#pragma once

#include <cstdint>

#include "platform/core/object.h"
#include "platform/scene/ref.h"

namespace game {
class InputAction;
enum class UIElementId : std::int32_t;
}  // namespace game
namespace game::views {
class SquadView;
}

namespace game::battle {

// An entry of the HUD's troops list, as the squad keys see it.
class ISquadItem : public virtual Object {
 public:
  virtual int SiblingIndex() const = 0;  // its place in the list, from 0
  virtual UIElementId ElementId() const = 0;
  virtual Ref<views::SquadView> Squad() const = 0;  // null once it is lost

  virtual void SetHint(InputAction* action) = 0;  // null when no key selects it
  virtual void OnDoubleTap() = 0;                 // selects the squad, or looks at it when it is selected
};

}  // namespace game::battle
