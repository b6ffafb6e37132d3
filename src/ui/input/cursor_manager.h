#pragma once

#include <memory>

#include "platform/core/container.h"
#include "platform/graphics/texture.h"
#include "platform/scene/component.h"
#include "platform/tasks/task.h"

namespace game {

class InputActions;

// Gives the desktop's pointer the game's own picture, and another one while its button is pressed.
class CursorManager final : public Component {
 public:
  void Construct(std::shared_ptr<InputActions> actions);
  void Visit(Fields& fields) override;

 private:
  void OnPress();
  void OnRelease();

  Ref<Texture> _normal;
  Ref<Texture> _pressed;
  std::shared_ptr<InputActions> _actions;
};

// Makes the manager from its template; it lasts as long as the game. A phone has no pointer and gets none.
Task<> StartCursorManager(Resolver& services);

}  // namespace game
