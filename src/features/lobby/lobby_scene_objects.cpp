/*
 * Switches the subscribed objects on and off together, and fits the lobby's camera to the screen.
 * The camera subscribes in its first frame and unsubscribes when destroyed, and does without the
 * list where the service isn't found.
 */
#include "features/lobby/lobby_scene_objects.h"

#include <algorithm>
#include <cmath>

#include "framework/locators/global_services.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"

namespace game::lobby {

void LobbySceneObjectsActivenessManipulator::Subscribe(ISceneObjectManipulable* manipulable) {
  // Removing the object first keeps it to one entry, however often it subscribes.
  Unsubscribe(manipulable);
  _objects.push_back({Listener(manipulable), manipulable});
}

void LobbySceneObjectsActivenessManipulator::Unsubscribe(const ISceneObjectManipulable* manipulable) {
  std::erase_if(_objects, [manipulable](const Entry& entry) { return entry.manipulable == manipulable; });
}

void LobbySceneObjectsActivenessManipulator::TellAll(void (ISceneObjectManipulable::*operation)()) {
  for (const auto& [listener, manipulable] : std::vector(_objects))  // a copy, because objects that wake may subscribe
    if (const auto alive = listener.Lock()) (manipulable->*operation)();
}

void LobbyCamera::OnFirstFrame() {
  // FitToScreen overwrites the camera's angle, so it starts from this one each time and repeated
  // fits don't add up.
  _fieldOfView = GetComponent<Camera>()->FieldOfView;
  Screen::Changed().Subscribe(this, &LobbyCamera::FitToScreen);
  FitToScreen();
  if (std::shared_ptr<ILobbySceneObjectsActivenessManipulator> objects; GlobalServices::TryGet(objects))
    objects->Subscribe(this);
}

// A narrow screen shows as much of the camp's width as a usual one, or somebody would stand behind the menu's panels.
void LobbyCamera::FitToScreen() {
  constexpr float kUsualAspect = 16.0f / 9;
  const auto camera = GetComponent<Camera>();
  // The tangent of half the angle is proportional to the visible height. At 4:3 the factor is 1.78
  // / 1.33 = 1.33, so 60 degrees become about 75; at 16:9 or wider it is 1 and the angle stays.
  const float height = std::tan(_fieldOfView / 2 * kRadiansPerDegree) * std::max(1.0f, kUsualAspect / camera->Aspect());
  camera->FieldOfView = 2 * std::atan(height) / kRadiansPerDegree;
}

void LobbyCamera::OnDestroy() {
  if (std::shared_ptr<ILobbySceneObjectsActivenessManipulator> objects; GlobalServices::TryGet(objects))
    objects->Unsubscribe(this);
}

}  // namespace game::lobby
