/*
 * Sets the panel's opacity at each stage of showing; OnBeforeShow repeats the 0 of OnAwake because
 * OnShow left 1 behind from an earlier showing.
 */
#include "ui/guidance/tutorial_info_panel_base.h"

#include "platform/ui/canvas.h"

namespace game {

void TutorialInfoPanelBase::OnAwake() { canvasGroup->SetAlpha(0); }

Task<> TutorialInfoPanelBase::OnBeforeShow() {
  canvasGroup->SetAlpha(0);
  return CompletedTask();
}

Task<> TutorialInfoPanelBase::OnShow() {
  canvasGroup->SetAlpha(1);
  return CompletedTask();
}

void TutorialInfoPanelBase::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("canvasGroup", canvasGroup, ".");
}

}  // namespace game
