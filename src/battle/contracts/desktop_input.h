// Mouse and keys in a battle, for the layers below the input. A service of the battle; there is none on a phone.
#pragma once

#include "framework/locators/battle_services.h"
#include "platform/core/event.h"
#include "platform/scene/math.h"
#include "telemetry/analytics/signal_type.h"

namespace game {
class InputAction;
}

namespace game::battle {

// The keys that pick a team signal up and put it down.
class ITeamSignalInputController {
 public:
  virtual InputAction* GetHotkey(SignalType signalType) const = 0;  // null for None
  virtual void StartDrag(SignalType signalType) = 0;                // the signal follows the mouse from now on
  virtual void EnableCancelAction() = 0;
  virtual void DisableCancelAction() = 0;

 protected:
  ~ITeamSignalInputController() = default;
};

class IDesktopInput : public Implements<IBattleService> {
 public:
  virtual bool IsMouseAvailable() const = 0;
  virtual bool IsKeyboardAvailable() const = 0;
  virtual Vector2 MousePosition() const = 0;  // zero without a mouse

  // The button that drags the camera was pressed in this frame, is held, was released in this frame.
  virtual bool CameraDragStarted() const = 0;
  virtual Vector2 CameraDragStart() const = 0;  // where that was
  virtual bool CameraDragInProgress() const = 0;
  virtual bool CameraDragCancelled() const = 0;
  virtual Vector2 CameraMoveVector() const = 0;  // from the pan keys
  Event<Vector2> OnCameraZoomPerformed;          // the wheel, 120 a step
  Event<Vector2> OnCameraZoomKeyboardPerformed;
  Event<Vector2> OnCameraZoomKeyboardCanceled;

  Event<> OnMouseLeftButtonClickStarted;
  Event<> OnMouseLeftButtonClickCanceled;
  Event<> OnDisbandButtonClickCanceled;  // only while a squad is selected

  // Null unless this is a battle of two against two with team signals for the desktop switched on.
  virtual ITeamSignalInputController* TeamSignalInputController() const = 0;
};

}  // namespace game::battle
