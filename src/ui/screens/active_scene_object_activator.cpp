/*
 * Looks at the active scene in every frame and shows or hides the objects by its name when it
 * changes. In between, the lobby switch can hide them or have the name checked again.
 */
#include "ui/screens/active_scene_object_activator.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "platform/scene/scenes.h"

namespace game {

void ActiveSceneObjectActivator::EnableObjects() {
  SetObjectsActive(_current && std::ranges::count(_sceneNamesForActivation, _current->Name()) > 0);
}

void ActiveSceneObjectActivator::Visit(Fields& fields) {
  fields("_sceneNamesForActivation", _sceneNamesForActivation);
  fields("_objects", _objects);
}

void ActiveSceneObjectActivator::OnWake() {
  if (GlobalServices::TryGet(_lobbySwitch)) _lobbySwitch->Subscribe(this);
}

void ActiveSceneObjectActivator::OnFrame() {
  // The exchange stores the new scene and returns the old, so only a change gets through.
  if (std::exchange(_current, Scenes::Active()) != Scenes::Active()) EnableObjects();
}

void ActiveSceneObjectActivator::OnDestroy() {
  if (_lobbySwitch) _lobbySwitch->Unsubscribe(this);
}

void ActiveSceneObjectActivator::SetObjectsActive(bool isActive) {
  for (const auto& object : _objects) SetVisible(object, isActive);
}

}  // namespace game
