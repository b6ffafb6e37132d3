// Explains skills on a few pages.
#pragma once

#include "ui/states/overlay_state.h"

namespace game::skills {

class ISkillRulesPopup : public Implements<IUISystem> {
 public:
  virtual void Begin() = 0;
};

class IPopupSkillsRulesState : public Implements<IStateController<>> {};

class PopupSkillsRulesState final : public OverlayState<ISkillRulesPopup, IPopupSkillsRulesState> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(EmptyPayloadType) override {
    // Runs on each Prepare, so a window that is used again does not keep the last tab's scrolling.
    // Nothing here has to be awaited, hence the finished task.
    Window->Begin();
    return CompletedTask();
  }
};

void RegisterSkillRules(ContainerBuilder& builder);

}  // namespace game::skills
