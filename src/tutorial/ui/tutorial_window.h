// The overlay, and the small parts of it that no other file holds.
#pragma once

#include <optional>
#include <vector>

#include "platform/localisation/localized_text.h"
#include "platform/tasks/latest_load.h"
#include "tutorial/ui/dialogue_window.h"
#include "tutorial/ui/entity_position_finder_by_tag.h"
#include "tutorial/ui/i_tutorial_window.h"

namespace game {
class ContainerBuilder;
}

namespace game::tutorial {

// Declared only, as the window just holds a reference to it; the methods that call it are in the
// .cpp file.
class MissionHubElement;

// Says what is to be done. What it says already doesn't appear anew. In a battle that shows no score it stands in the
// score's place, and so covers less of the map.
class StandaloneHintElement final : public Component {
 public:
  // Takes effect at once instead of at the next frame. The second term replaces the first while
  // double taps are the only tap mode, and has to be given even if both say the same.
  void Show(std::string term, std::string doubleTapTerm);
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;
  // Forgets what was shown, so that the same term is placed and animated anew when the hint comes
  // back. Without this, OnFrame would take it for unchanged.
  void OnDisable() override { _shownTerm.clear(); }

 private:
  std::string _term;
  std::string _doubleTapTerm;
  // The one of the two terms that is on screen now; empty when the hint has been disabled.
  std::string _shownTerm;
  Vector2 _placeWithoutScore;
  // The usual place, unset until the first term is shown.
  std::optional<Vector2> _place;
  Ref<LocalizedText> _hintText;
  Ref<Animator> _animator;
};

// It points at one thing at a time: a control or a place. When the last tutorial lets go of it, nothing of its guidance
// is left.
class TutorialWindow final : public Component, public Implements<ITutorialWindow> {
 public:
  void SetSortingOrder(int sortingOrder) override;
  void InitMissionHubElement(Ref<MissionHub> missionHub) override;
  void SetMissionNotification(NotificationType type, bool enable) override;
  bool IsObjectOnScreen(Ref<GameObject> objectForDetection) override;

  void EnableInvisibleBackground(bool hideOnClick) override { _invisibleBackground->Activate(hideOnClick); }
  void DisableInvisibleBackground() override { _invisibleBackground->Disable(); }
  bool IsInvisibleBackgroundEnabled() override { return _invisibleBackground->IsEnabled(); }

  void EnableMoveCameraGesture() override { SetGesture(_gestureMoveCamera, _gestureMoveCameraStandalone, true); }
  void DisableMoveCameraGesture() override { SetGesture(_gestureMoveCamera, _gestureMoveCameraStandalone, false); }
  void EnableZoomInOutGesture() override { SetGesture(_gestureZoomInOut, _gestureZoomInOutStandalone, true); }
  void DisableZoomInOutGesture() override { SetGesture(_gestureZoomInOut, _gestureZoomInOutStandalone, false); }

  void ShowDialogue(Ref<CharacterData> characterData, std::string text, CharacterPose pose) override;
  Task<> ShowDialogueAndWaitForClick(Ref<CharacterData> characterData, std::string text, float disableClickForSeconds,
                                     CancellationToken token, CharacterPose pose, bool closeOnClick) override;
  // The task covers the closing animation, so a tutorial can await it before it goes on; the
  // overload below gives nothing to wait for.
  Task<> HideDialogue(CancellationToken token) override { return _dialogueWindow->HideWindowAndWaitAnimation(token); }
  void HideDialogue() override { _dialogueWindow->Disable(); }

  // Returns before the finger is necessarily there, since its control may still be awaited.
  // HideFinger ends that wait.
  void ShowFinger(Ref<TutorialUIData> data) override { SetTutorialFingerAsync(data).Forget(); }
  void ShowFinger(FingerType fingerType, int angle, Vector2 pivotOffset, Ref<UIObject> uiObject) override;
  void HideFinger() override;

  void ShowBubble(std::string text, TutorialUIData::Pivot pivot, Vector2 position, UIElementId elementId) override;
  void ShowBubble(std::string text, TutorialUIData::Pivot pivot, Vector2 position, std::string squadTag) override;
  void CleanBubbles() override;

  // The task also ends when the wait is cancelled or the control is gone, so its end is no proof
  // that the area is visible.
  Task<> ShowSelectionArea(NewSelectionAreaData data) override;
  void HideSelectionArea() override;
  void ShowRing(Ref<TutorialUIData> data) override;
  void HideRing() override { _ring->Disable(); }

  void ShowNavigationArrow(Vector3 position, FingerType fingerType) override;
  void ShowNavigationArrow(std::string squadTag, FingerType fingerType, Vector3 targetMapFingerOffset) override;
  void HideNavigationArrow() override { _navigationArrowElement->Hide(); }

  void ShowStandaloneHint(std::string term, std::string doubleTapTerm) override;
  // Deactivating the object runs the hint's own OnDisable, which resets the shown term.
  void HideStandaloneHint() override { _standaloneHintElement->GetGameObject()->SetActive(false); }

  Task<> EnableIrisShot(UIElementId elementId, CancellationToken token) override;
  void DisableIrisShot() override;

  void Visit(Fields& fields) override;

 protected:
  void OnDisable() override;
  // The lit area is read anew in each late frame, so the dialogue keeps giving way when that area
  // changes.
  void OnLateFrame() override { _dialogueWindow->KeepClearOf(_cutOut->LitArea()); }

 private:
  static void SetGesture(Ref<GameObject> touch, Ref<GameObject> desktop, bool isShown);
  // Shared by the finger, the bubbles, the selection area and the iris shot. Each passes the token
  // of its own request.
  Task<Ref<UIObject>> FindUIObject(UIElementId elementId, CancellationToken token);
  Task<> SetTutorialFingerAsync(Ref<TutorialUIData> data);
  Task<> SetBubbleAsync(TutorialHintElement::Data data, UIElementId elementId);
  void AddBubble(TutorialHintElement::Data data, TutorialHintElement::Anchor anchor);
  void OnTargetLost(TutorialHintElement& bubble);

  Ref<CutOut> _cutOut;
  Ref<TutorialFingerElement> _finger;
  Ref<DialogueWindow> _dialogueWindow;
  Ref<TutorialNavigationArrowElement> _navigationArrowElement;
  Ref<TutorialRingElement> _ring;
  Ref<TutorialSelectionAreaElement> _selectionArea;
  Ref<TutorialHintElement> _tutorialBubble;  // a template
  Ref<TutorialInvisibleBackground> _invisibleBackground;
  // Compared with screen points in IsObjectOnScreen: an object counts as on screen only inside
  // this panel, which may be smaller than the screen.
  Ref<RectTransform> _panelForObjectDetection;
  Ref<GameObject> _gestureMoveCamera;
  Ref<GameObject> _gestureZoomInOut;
  // May be unset, as may the zoom one below; the touch gesture then stands in for it.
  Ref<GameObject> _gestureMoveCameraStandalone;
  Ref<GameObject> _gestureZoomInOutStandalone;
  Ref<StandaloneHintElement> _standaloneHintElement;
  Ref<MissionHubElement> _missionHubElement;

  // The requests that wait for a control
  LatestLoad _setFinger;
  // Each kind of guidance has its own request, so cancelling the wait of one leaves those of the
  // others running.
  LatestLoad _setSelectionArea;
  LatestLoad _setBubble;
  LatestLoad _setIrisShot;
  // The bubbles made from the template and not yet destroyed. They enter in AddBubble and leave
  // when their target is lost or in CleanBubbles.
  std::vector<Ref<TutorialHintElement>> _bubbles;
};

void RegisterTutorialWindow(ContainerBuilder& builder);

}  // namespace game::tutorial
