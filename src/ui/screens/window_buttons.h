// Controls that lead to windows, or have to do with what lies beside them.
#pragma once

#include <string>

#include "platform/scene/class_reference.h"
#include "platform/ui/canvas.h"
#include "ui/screens/screen_events.h"
#include "ui/widgets/button.h"

namespace game {

// Opens the window that code has linked it with.
class UILinkButton final : public UIButton {
 public:
  // On top of the current window, or in its place.
  void SetLink(Type windowType, bool closeWindowOnClick, std::string source);

 protected:
  void OnAwake() override;

 private:
  void OpenLinkedWindow();

  Type _linkedWindowType;
  bool _closeWindowOnClick = false;
  std::string _source;
};

// The window "TeamHubUIWindows", as others know it.
class ITeamHubWindow : public virtual Object {
 public:
  virtual bool IsPlayerInTeam() const = 0;
};

class UIServiceUtils {
 public:
  static bool IsPlayerInTeamAtHub();            // not while the hub isn't loaded
  static Task<> OpenDeniedPlayerInTeamPopup();  // ends when it is gone
};

// Opens the window that its template names, and does nothing else. A player who waits with a team is told that he
// can't.
class UIOpenWindowButton final : public UIButton {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  Task<> Open();

  bool _isCriticalWindow = false;
  bool _closePreviousWindow = false;
  ClassReference _windowType;
  ClassReference _criticalWindowType;
  std::string _id;  // says who asks for the window
};

// Leads to the part of the shop that sells currency.
class OpenShopStateButton final : public UIButton {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  void OpenState();

  std::string _id;  // says who asks for the shop
};

// A click on it counts as one beside all controls.
class UIButtonMissClick final : public Component {
 public:
  using Needs = Components<Button>;

 protected:
  void OnWake() override;

 private:
  void OnClick();
};

// The base of controls that don't react while the camera is dragged.
class CameraDragDisabler : public Component {
 protected:
  void OnWake() override;

 private:
  void OnCameraDrag(const CameraDragStateChanged& event) { SetReacting(!event.value); }
  virtual void SetReacting(bool isReacting) = 0;
};

class CameraDragRaycastDisabler final : public CameraDragDisabler {
 public:
  using Needs = Components<GraphicRaycaster>;

 private:
  void SetReacting(bool isReacting) override { GetComponent<GraphicRaycaster>()->SetEnabled(isReacting); }
};

class CameraDragSelectableDisabler final : public CameraDragDisabler {
 private:
  void SetReacting(bool isReacting) override { GetComponent<Selectable>()->SetInteractable(isReacting); }
};

}  // namespace game
