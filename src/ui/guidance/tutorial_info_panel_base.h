#pragma once

#include "platform/ui/pointer.h"
#include "ui/windows/ui_window.h"

namespace game {

// A window that explains something. It stays invisible until it has been shown completely, and swallows clicks.
class TutorialInfoPanelBase : public UIWindow, public Implements<IPointerClickHandler> {
 public:
  void OnPointerClick(PointerEvent&) override {}
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  Task<> OnShow() override;

  Ref<CanvasGroup> canvasGroup;
};

}  // namespace game
