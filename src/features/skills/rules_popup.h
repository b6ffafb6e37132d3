// Explains skills on a few pages.
#pragma once

#include "ui/states/basic_view_state.h"

namespace game::skills {

class ISkillRulesPopup : public Implements<IUISystem> {
 public:
  virtual void Begin() = 0;
};

class IPopupSkillsRulesState : public Implements<IStateController<>> {};

class PopupSkillsRulesState final : public BasicViewState<ISkillRulesPopup>, public virtual IPopupSkillsRulesState {
 public:
  using BasicViewState::BasicViewState;

 private:
  Task<> SetInitialViewState(Ref<ISkillRulesPopup> view, CancellationToken) override {
    view->Begin();
    return CompletedTask();
  }
  void SubscribeOnInput(Ref<ISkillRulesPopup>) override {}
  void UnsubscribeOnInput(Ref<ISkillRulesPopup>) override {}
};

void RegisterSkillRules(ContainerBuilder& builder);

}  // namespace game::skills
