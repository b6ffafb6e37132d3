#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/scene/game_object.h"
#include "ui/routes/lobby_scene.h"

namespace game {

// Shows its objects only while one of the named scenes is the active one, and no screen covers the lobby.
class ActiveSceneObjectActivator final : public Component, public Implements<ISceneObjectManipulable> {
 public:
  void EnableObjects() override;
  void DisableObjects() override { SetObjectsActive(false); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnDestroy() override;

 private:
  void SetObjectsActive(bool isActive);

  std::vector<std::string> _sceneNamesForActivation;
  std::vector<Ref<GameObject>> _objects;
  Ref<GameObject> _current;
  std::shared_ptr<ILobbySceneObjectsActivenessManipulator> _lobbySwitch;
};

}  // namespace game
