// The scene behind the main menu, as the lobby and its screens know it.
#pragma once

#include <string>

#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {

// The hangar, as the lobby and the launch of battles need it. Where none is registered, the menu stands before a plain
// backdrop.
class ILobbyHangar : public virtual Object {
 public:
  virtual std::string HangarScene() const = 0;  // the scene behind the menu
  virtual void SetHangar() = 0;                 // chooses it again, by the events that are running
  virtual Task<> PrewarmHangarScene() = 0;
  virtual void CleanupAllLoadedResources() = 0;
};

// Something in the lobby's scene that needn't be drawn while a screen covers it.
class ISceneObjectManipulable : public virtual Object {
 public:
  virtual void EnableObjects() = 0;
  virtual void DisableObjects() = 0;
};

// Screens that fill the display switch these objects off when they start, and on again when they stop.
class ILobbySceneObjectsActivenessManipulator : public virtual Object {
 public:
  virtual void Subscribe(ISceneObjectManipulable* manipulable) = 0;
  virtual void Unsubscribe(const ISceneObjectManipulable* manipulable) = 0;
  virtual void SendDisableObjectsIntention() = 0;
  virtual void SendEnableObjectsIntention() = 0;
};

}  // namespace game
