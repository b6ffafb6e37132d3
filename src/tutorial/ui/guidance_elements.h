// Guidance elements, with which tutorials point: finger, arrow, ring, bubble, marked area and cut-out. They stand in
// the overlay of either tutorial, above whatever they point at, and follow it. No pointer ever touches them.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/animation/animator.h"
#include "platform/animation/tween.h"
#include "platform/core/event.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/pointer.h"
#include "services/guidance/tutorial_step_data.h"
#include "ui/windows/ui_object.h"

namespace game::tutorial {

// The middle of a control on the screen.
Vector3 CentreOf(const UIObject& element);
Rect ScreenRectOf(const RectTransform& rect);

class BaseTutorialElement : public UIBehaviour {
 public:
  bool IsEnabled() const { return GetGameObject()->IsActive(); }
  virtual void Disable() { GetGameObject()->SetActive(false); }

 protected:
  void Enable() { GetGameObject()->SetActive(true); }
};

// Plays the clips of an element that comes, changes and goes, and tells when each has ended.
class TutorialElementAnimation final : public Component, public Implements<IAnimationListener> {
 public:
  enum class State : std::uint8_t { None, Showing, Hiding, Update };

  Event<> ShowEnd;
  Event<> HideEnd;
  Event<> UpdateEnd;

  State CurrentState() const { return _state; }
  void PlayShowAnimation() { Play(State::Showing, "Show"); }
  void PlayHideAnimation() { Play(State::Hiding, "Hide"); }
  void PlayUpdateAnimation() { Play(State::Update, "Update"); }
  void Reset();

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override { fields("_animator", _animator, "."); }

 private:
  void Play(State state, AnimationId trigger);
  void End(State state, const Event<>& event);

  Ref<Animator> _animator;
  State _state = State::None;
};

// A hand, an arrow or a mouse, with the gesture that the player is to make. The animator has a state for each. Mouse
// buttons become the taps that do the same on a phone: the left one selects, the right one gives an order.
class TutorialFingerBase : public BaseTutorialElement {
 public:
  void Set(FingerType fingerType, int angle);
  void SetAlphaSmoothly(float alpha, float speed);  // a speed of 1 takes a second
  void FadeTo(float alpha) { SetAlphaSmoothly(alpha, 10); }

  static const char* GetTriggerName(FingerType fingerType);

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  void ShowGesture(FingerType gesture);

  FingerType _wanted{};
  FingerType _gesture{};  // as the player's present controls want it
  Ref<GameObject> _finger;
  Ref<GameObject> _arrow;
  Ref<GameObject> _circles;  // the mouse; may be missing
  Ref<Animator> _animator;
  Ref<CanvasGroup> _canvasGroup;
  Tween _fade;
};

// Points at a control for as long as that is there, and hides while the control does. Where the control has left the
// screen together with the map below it, an arrow leads there.
class TutorialFingerElement final : public TutorialFingerBase {
 public:
  // These two go with the control as if they were a part of it, and have its size.
  void Set(FingerType fingerType, int angle, Vector2 offset, Ref<UIObject> uiObject);
  void Set(Ref<TutorialUIData> data, Ref<UIObject> uiObject);  // a changed offset in the data counts at once
  // The data also says whether it goes with the control, and which windows it lies above.
  void SetAsTold(Ref<TutorialUIData> data, Ref<UIObject> uiObject);
  void Disable() override;

 protected:
  void OnLateFrame() override;

 private:
  enum class Bond : std::uint8_t { IsPart, Follows, None };

  Ref<UIObject> _uiObject;
  Ref<TutorialUIData> _data;
  Vector2 _offset;
  FingerType _fingerType{};
  int _angle = 0;
  Bond _bond{};
  Vector3 _firstCentre;  // of the control; counts without a bond
  int _highestOrder = -1;
  bool _isLeading = false;
};

// Leads to a place on the map: an arrow at the screen's edge and, once the place is in view, a finger above it.
class TutorialNavigationArrowElement final : public BaseTutorialElement {
 public:
  using Finder = std::function<std::optional<Vector3>()>;

  // It hides below windows of a higher order; with -1 it lies above all that its overlay lies above.
  void Show(Finder target, FingerType fingerType, Vector3 offset, int highestOrder = -1);
  void Hide();
  void FadeTo(float alpha) { _innerFinger->SetAlphaSmoothly(alpha, 10); }

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  void HideParts();

  Ref<CanvasGroup> _arrow;
  Ref<TutorialFingerBase> _innerFinger;
  Finder _target;
  FingerType _fingerType{};
  Vector3 _offset;
  int _highestOrder = -1;
  bool _alreadyOnScreen = false;
  bool _isSoftTutor = false;  // the whole screen counts as in view
};

// A line of text beside a control or above a squad.
class TutorialHintElement final : public BaseTutorialElement {
 public:
  struct Data {
    TutorialUIData::Pivot pivot{};
    Vector2 position;
    std::string term;
  };
  using Anchor = std::function<std::optional<Vector3>()>;  // on the screen

  Event<TutorialHintElement&> TargetLost;

  void Set(Data data, Anchor anchor);
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override { _languageChange.End(); }

 private:
  void ShowText() const;
  void Place();

  Ref<RectTransform> _plate;
  Ref<Label> _text;
  Ref<Animator> _animator;
  Data _data;
  Anchor _anchor;
  Subscription _languageChange;
};

class TutorialRingElement final : public BaseTutorialElement {
 public:
  void Set(Ref<TutorialUIData> data, Ref<UIObject> uiObject);

 protected:
  void OnLateFrame() override;

 private:
  void Place();

  Ref<TutorialUIData> _data;
  Ref<UIObject> _uiObject;
};

class TutorialSelectionAreaElement final : public BaseTutorialElement {
 public:
  // Without a control the position counts from the middle of the overlay. With an id the area moves on to a control
  // that takes the place of this one; otherwise it goes with it.
  void Set(TutorialUIData::SelectionType type, Vector2 position, Vector2 size, Ref<UIObject> parent,
           UIElementId id = UIElementId::None);
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  Ref<GameObject> _box;
  Ref<GameObject> _circle;
  Ref<UIObject> _parent;
  UIElementId _id{};
  Vector2 _position;
};

// Darkens the screen around one control.
class CutOut final : public Graphic {
 public:
  void SetTarget(Ref<UIObject> target);
  Rect LitArea() const;  // on the screen; empty while nothing is lit
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;
  void BuildMesh(UIMesh& mesh) override;

 private:
  Ref<RectTransform> _frame;  // stands around the hole
  float _margin = 12;
  Ref<UIObject> _target;
  Rect _hole;
};

// Swallows clicks and reports them; at first it lets a second go by.
class TutorialInvisibleBackground final : public BaseTutorialElement, public Implements<IPointerClickHandler> {
 public:
  bool HideOnClick = false;

  void Activate(bool hideOnClick);
  void OnPointerClick(PointerEvent& event) override;

 private:
  static constexpr float kClickCooldown = 1;
  double _enableTime = 0;
};

// Makes the elements known to templates.
void RegisterGuidanceElementClasses();

}  // namespace game::tutorial
