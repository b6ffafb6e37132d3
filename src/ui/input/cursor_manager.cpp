/*
 * Swaps the pointer's picture as the Cursor.Click action starts and is canceled.
 * StartCursorManager registers the class before Spawn instantiates its template, and Construct
 * then takes the actions, subscribes and enables the click.
 */
#include "ui/input/cursor_manager.h"

#include "framework/services/platform_utils.h"
#include "platform/assets/assets.h"
#include "platform/input/cursor.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "ui/input/input_actions.h"

namespace game {
namespace {

// Taken by value so that the coroutine owns the actions while it waits for the template; a
// reference could be gone by then.
Task<> Spawn(std::shared_ptr<InputActions> actions) {
  const auto manager = co_await Assets::Instantiate<CursorManager>("Init/CursorManager");
  Scenes::Keep(manager);
  manager->Construct(std::move(actions));
}

}  // namespace

void CursorManager::Visit(Fields& fields) {
  fields("_normal", _normal);
  fields("_pressed", _pressed);
}

void CursorManager::Construct(std::shared_ptr<InputActions> actions) {
  _actions = std::move(actions);
  auto& click = _actions->Cursor.Click;
  click.Started.Subscribe(this, &CursorManager::OnPress);
  click.Canceled.Subscribe(this, &CursorManager::OnRelease);
  click.Enable();
  // Sets the normal picture at once, without waiting for a first click.
  OnRelease();
}

void CursorManager::OnPress() { Cursor::SetPicture(_pressed); }

void CursorManager::OnRelease() { Cursor::SetPicture(_normal); }

Task<> StartCursorManager(Resolver& services) {
  if (!services.Resolve<IPlatformUtils>()->IsStandalone()) return CompletedTask();
  ComponentClasses::Register<CursorManager>();
  return Spawn(services.Resolve<InputActions>());
}

}  // namespace game
