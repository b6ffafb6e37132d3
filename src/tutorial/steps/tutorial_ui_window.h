// The overlay of the step tutorial, which holds one of each element that can guide. It lies above all windows; in a
// battle right above the HUD, so that menus and questions cover it and have the keys.
#pragma once

#include <optional>

#include "meta/needs/need_param.h"
#include "platform/tasks/latest_load.h"
#include "tutorial/ui/dialogue_window.h"
#include "ui/windows/critical_service.h"

namespace game::tutorial {

class UITutorialWidget final : public Component {
 public:
  // Shows what the step asks for, once the controls that it points at are there, and hides everything else. Answers
  // whether there is anything to see.
  bool Show(Ref<TutorialStepData> data, Ref<TutorialStepData> prevData);
  void SetFinger(Ref<TutorialUIData> data);  // for hints outside of all steps
  void HideTutorialElements();               // the character stays
  void HideCharacterBubbleImmediately() { _tutorialWindow->HideImmediately(); }
  void HideFinger() { _finger->Disable(); }
  void CheckNeedEvent(const TutorialStepData& step, simulation::NeedType type, const NeedParam* param);

  void Visit(Fields& fields) override;

 private:
  bool ShowCharacter(const TutorialStepData& data);
  bool ShowHint(const TutorialUIData& data);
  bool ShowNavigationArrow(const TutorialMapData& data);
  Task<> ShowFinger(Ref<TutorialUIData> data);
  Task<> ShowBubble(TutorialHintElement::Data data, UIElementId anchor);
  Task<> ShowSelectionArea(TutorialUIData::SelectionAreaData data);
  Task<> ShowRing(Ref<TutorialUIData> data);

  Ref<TutorialFingerElement> _finger;
  Ref<DialogueWindow> _tutorialWindow;
  Ref<TutorialNavigationArrowElement> _navigationArrow;
  Ref<TutorialRingElement> _ring;
  Ref<TutorialSelectionAreaElement> _selectionArea;
  Ref<TutorialHintElement> _tutorialBubble;
  Ref<TutorialInvisibleBackground> _invisibleBackground;
  LatestLoad _showing;
  CancellationToken _step;  // ends with what is shown
};

class TutorialUIWindow final : public UIWindowCritical {
 public:
  static Ref<UITutorialWidget> Widget();  // null before there are windows
  bool TakesKeys() const override;        // a single finger leaves them to the screen below
  void Visit(Fields& fields) override;

 protected:
  void OnShow() override;

 private:
  std::optional<int> _usualOrder;
  Ref<UITutorialWidget> _tutorialWidget;
};

}  // namespace game::tutorial
