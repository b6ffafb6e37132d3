// Switches the lobby's scene off while a screen covers it.
#pragma once

#include <vector>

#include "framework/events/listener.h"
#include "platform/scene/game_object.h"
#include "ui/routes/lobby_scene.h"

namespace game::lobby {

// Reaches the subscribers in the order in which they subscribed. It doesn't own them.
class LobbySceneObjectsActivenessManipulator final : public Implements<ILobbySceneObjectsActivenessManipulator> {
 public:
  void Subscribe(ISceneObjectManipulable* manipulable) override;
  void Unsubscribe(const ISceneObjectManipulable* manipulable) override;
  void SendDisableObjectsIntention() override { TellAll(&ISceneObjectManipulable::DisableObjects); }
  void SendEnableObjectsIntention() override { TellAll(&ISceneObjectManipulable::EnableObjects); }

 private:
  // The listener tells whether the object still lives. TellAll calls through the bare pointer only
  // after locking it; Unsubscribe merely compares the pointer.
  struct Entry {
    Listener listener;
    ISceneObjectManipulable* manipulable;
  };

  // Takes the operation as a member pointer, so that both intentions share one loop.
  void TellAll(void (ISceneObjectManipulable::*operation)());

  std::vector<Entry> _objects;
};

// Stands on the camera of the lobby's scene.
class LobbyCamera final : public Component, public Implements<ISceneObjectManipulable> {
 public:
  void EnableObjects() override { GetGameObject()->SetActive(true); }
  void DisableObjects() override { GetGameObject()->SetActive(false); }

 protected:
  void OnFirstFrame() override;
  void OnDestroy() override;

 private:
  void FitToScreen();

  // In degrees, read from the camera at its first frame; the basis of every fit.
  float _fieldOfView = 0;
};

}  // namespace game::lobby
