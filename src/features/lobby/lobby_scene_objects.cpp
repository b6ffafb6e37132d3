#include "features/lobby/lobby_scene_objects.h"

#include "framework/locators/global_services.h"

namespace game::lobby {

void LobbySceneObjectsActivenessManipulator::Subscribe(ISceneObjectManipulable* manipulable) {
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
  if (std::shared_ptr<ILobbySceneObjectsActivenessManipulator> objects; GlobalServices::TryGet(objects))
    objects->Subscribe(this);
}

void LobbyCamera::OnDestroy() {
  if (std::shared_ptr<ILobbySceneObjectsActivenessManipulator> objects; GlobalServices::TryGet(objects))
    objects->Unsubscribe(this);
}

}  // namespace game::lobby
