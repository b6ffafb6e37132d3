// The overlay with which tutorials guide the player. There is one, which all tutorials share through its view loader.
#pragma once

#include <cstdint>
#include <string>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"
#include "services/guidance/tutorial_step_data.h"

namespace game {
class UIObject;
}

namespace game::tutorial {

class MissionHub;

enum class NotificationType : std::uint8_t { Soft, Strong };

// A marked place: on a control or, without one, on the overlay itself.
struct NewSelectionAreaData {
  TutorialUIData::SelectionType SelectionType{};
  UIElementId Element{};
  Vector2 Size;
  Vector2 LocalPosition;
  void Visit(Fields& fields);
};

// Texts are terms, except for those that characters say. What waits for a control appears with it. Of two such requests
// for one thing the later one counts.
class ITutorialWindow : public virtual Object {
 public:
  virtual void SetSortingOrder(int sortingOrder) = 0;
  virtual void InitMissionHubElement(Ref<MissionHub> missionHub) = 0;
  virtual void SetMissionNotification(NotificationType type, bool enable) = 0;
  virtual bool IsObjectOnScreen(Ref<GameObject> objectForDetection) = 0;

  // Catches all clicks.
  virtual void EnableInvisibleBackground(bool hideOnClick) = 0;
  virtual void DisableInvisibleBackground() = 0;
  virtual bool IsInvisibleBackgroundEnabled() = 0;

  virtual void EnableMoveCameraGesture() = 0;
  virtual void DisableMoveCameraGesture() = 0;
  virtual void EnableZoomInOutGesture() = 0;
  virtual void DisableZoomInOutGesture() = 0;

  virtual void ShowDialogue(Ref<CharacterData> characterData, std::string text, CharacterPose pose) = 0;
  virtual Task<> ShowDialogueAndWaitForClick(Ref<CharacterData> characterData, std::string text,
                                             float disableClickForSeconds, CancellationToken token, CharacterPose pose,
                                             bool closeOnClick) = 0;
  virtual Task<> HideDialogue(CancellationToken token) = 0;
  virtual void HideDialogue() = 0;

  virtual void ShowFinger(Ref<TutorialUIData> data) = 0;
  virtual void ShowFinger(FingerType fingerType, int angle, Vector2 pivotOffset, Ref<UIObject> uiObject) = 0;
  virtual void HideFinger() = 0;

  virtual void ShowBubble(std::string text, TutorialUIData::Pivot pivot, Vector2 position, UIElementId elementId) = 0;
  virtual void ShowBubble(std::string text, TutorialUIData::Pivot pivot, Vector2 position, std::string squadTag) = 0;
  virtual void CleanBubbles() = 0;

  virtual Task<> ShowSelectionArea(NewSelectionAreaData data) = 0;
  virtual void HideSelectionArea() = 0;
  virtual void ShowRing(Ref<TutorialUIData> data) = 0;
  virtual void HideRing() = 0;

  virtual void ShowNavigationArrow(Vector3 position, FingerType fingerType) = 0;
  virtual void ShowNavigationArrow(std::string squadTag, FingerType fingerType, Vector3 targetMapFingerOffset) = 0;
  virtual void HideNavigationArrow() = 0;

  // The line with what to do. The second term is for players who give their orders by two taps.
  virtual void ShowStandaloneHint(std::string term, std::string doubleTapTerm) = 0;
  virtual void HideStandaloneHint() = 0;

  // Darkens everything but the control.
  virtual Task<> EnableIrisShot(UIElementId elementId, CancellationToken token) = 0;
  virtual void DisableIrisShot() = 0;
};

}  // namespace game::tutorial
