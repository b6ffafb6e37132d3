// Nodes that show the overlay's guidance, and those that open windows.
#include <utility>

#include "battle/input/input_helper.h"
#include "battle/input/standalone_input_controller.h"
#include "framework/assets/view_loader.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"
#include "tutorial/nodes/node_bases.h"
#include "tutorial/ui/info_panels.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service.h"

namespace game::tutorial {
namespace {

// Asked anew at every call, so ShowBubble and HideBubble each go by the controls in use at the
// moment they run.
bool IsDesktop() { return input::StandaloneInputController::IsEnabled(); }

// An operation without parameters.
template <auto Operation>
class WindowCall final : public WindowNode {
 protected:
  // Operation is a pointer to a member of ITutorialWindow and part of the type, so a separate
  // class comes out of it for each window call, with nothing to store. The operation has to be
  // callable without arguments, and whatever it returns is dropped.
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    ((*window).*Operation)();
    return CompletedTask();
  }
};

class SetTutorialWindowSortingOrder final : public WindowNode {
 public:
  void Visit(Fields& fields) override { fields("SortingOrder", _order); }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    window->SetSortingOrder(_order.Get());
    return CompletedTask();
  }

 private:
  Input<int> _order;
};

// Without HideOnClick the flow goes on as soon as the background is there. With it the node holds
// the flow until the window reports the background as disabled.
class EnableInvisibleBackground final : public WindowNode {
 public:
  void Visit(Fields& fields) override { fields("HideOnClick", _hideOnClick); }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken token) override {
    // Read once, so that the window call and the decision to wait rest on the same value. The wait
    // also ends when the reference to the window is empty, as there would be nothing left to ask.
    const bool hideOnClick = _hideOnClick.Get();
    window->EnableInvisibleBackground(hideOnClick);
    if (hideOnClick)
      co_await WaitUntil([window] { return !window || !window->IsInvisibleBackgroundEnabled(); }, std::move(token));
  }

 private:
  Input<bool> _hideOnClick;
};

// Says a line of dialogue in one of two ways. Without WaitForClick the text is put up and the flow
// goes on at once, and CloseOnClick and DisableClicksForSeconds have no effect, since they are
// handed over only on the waiting path.
class ShowDialogueNode final : public WindowNode {
 public:
  void Visit(Fields& fields) override {
    fields("Character Data", _character);
    fields("Character Message", _message);
    fields("Pose", _pose);
    fields("WaitForClick", _waitForClick);
    fields("CloseOnClick", _closeOnClick);
    fields("DisableClicksForSeconds", _disableClicksForSeconds);
  }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken token) override {
    const auto character = _character.Get();
    const auto message = _message.Get();
    if (_waitForClick)
      co_await window->ShowDialogueAndWaitForClick(character, message, _disableClicksForSeconds, std::move(token),
                                                   _pose, _closeOnClick);
    else
      window->ShowDialogue(character, message, _pose);
  }

 private:
  Input<Ref<CharacterData>> _character;
  Input<std::string> _message;
  CharacterPose _pose{};
  bool _waitForClick = false;
  bool _closeOnClick = false;
  float _disableClicksForSeconds = 2;
};

class ShowFinger final : public WindowNode {
 public:
  void Visit(Fields& fields) override { fields("tutorialUIData", _data); }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    window->ShowFinger(_data.Get());
    return CompletedTask();
  }

 private:
  Input<Ref<TutorialUIData>> _data;
};

class ShowRing final : public WindowNode {
 public:
  void Visit(Fields& fields) override { fields("tutorialUIData", _data); }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    window->ShowRing(_data.Get());
    return CompletedTask();
  }

 private:
  Input<Ref<TutorialUIData>> _data;
};

// Points the finger at an element chosen in the node itself and not through a TutorialUIData. The
// element may not exist yet when the node runs; then the flow stands still until it does.
class ShowFingerWithoutConfig final : public WindowNode {
 public:
  void Visit(Fields& fields) override {
    fields("TargetUIObject", _target);
    fields("Finger", _finger);
    fields("Angle", _angle);
    fields("PivotOffset", _pivotOffset);
    fields("ElementId", _elementId);
  }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken token) override {
    // A first look before any waiting, so the message is logged once and only when the element is
    // missing.
    auto target = Find();
    if (!target) {
      LoggerOf<ShowFingerWithoutConfig>().Information("Can't find UI Object. Id: {0}. Waiting for element...",
                                                      _elementId);
      // The condition also stores what it finds: the check that ends the wait leaves the element
      // in target, and no second search is needed. Capturing by reference is sound because target
      // lives in the coroutine's frame, which outlasts the awaited wait.
      co_await WaitUntil([&] { return static_cast<bool>(target = Find()); }, std::move(token));
    }
    window->ShowFinger(_finger, _angle, _pivotOffset, target);
  }

 private:
  // An object given through the input wins over the id. The input is read again at each check, so
  // an object that is set during the wait is found too.
  Ref<UIObject> Find() const {
    const auto target = _target.Get();
    return target ? target : UIService::TryGetUIObject(_elementId);
  }

  Input<Ref<UIObject>> _target;
  FingerType _finger{};
  int _angle = 0;
  Vector2 _pivotOffset;
  UIElementId _elementId{};
};

// On a desktop the same text stands in the line with what to do.
class ShowBubble final : public WindowNode {
 public:
  void Visit(Fields& fields) override {
    fields("HintTextTerm", _term);
    fields("SquadTag", _squadTag);
    fields("ForceShowOldBubble", _forced);
    fields("Pivot", _pivot);
    fields("Position", _position);
    fields("ElementId", _elementId);
  }

 protected:
  // Three ways, tried in this order. On a desktop, unless forced, the text goes to the hint line;
  // it is passed twice because this node has no other wording for double taps. Otherwise an empty
  // SquadTag ties the bubble to ElementId, and a tag ties it to the squad, in which case ElementId
  // is not used. For example, forced on a desktop with the tag "A" gives the bubble at squad "A".
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    const auto tag = _squadTag.Get();
    if (!_forced.Get() && IsDesktop())
      window->ShowStandaloneHint(_term.Get(), _term.Get());
    else if (tag.empty())
      window->ShowBubble(_term.Get(), _pivot, _position, _elementId);
    else
      window->ShowBubble(_term.Get(), _pivot, _position, tag);
    return CompletedTask();
  }

 private:
  Input<std::string> _term;
  Input<std::string> _squadTag;
  Input<bool> _forced;
  TutorialUIData::Pivot _pivot{};
  Vector2 _position;
  UIElementId _elementId{};
};

// Takes away what ShowBubble put up, by the same test. Its ForceShowOldBubble has to match that of
// the showing node: on a desktop, a bubble shown with true is cleaned only with true here, as
// false hides the hint line instead.
class HideBubble final : public WindowNode {
 public:
  void Visit(Fields& fields) override { fields("ForceShowOldBubble", _forced); }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    _forced.Get() || !IsDesktop() ? window->CleanBubbles() : window->HideStandaloneHint();
    return CompletedTask();
  }

 private:
  Input<bool> _forced;
};

class ShowSelectionArea final : public WindowNode {
 public:
  void Visit(Fields& fields) override { fields("AreaData", _data); }

 protected:
  // The window's own task is handed back, so this one is finished when the selection area's task
  // is, unlike in the nodes that return a completed task.
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    return window->ShowSelectionArea(_data);
  }

 private:
  NewSelectionAreaData _data;
};

// What to do is said in the words of the present controls, where there are words for them: a mouse clicks, a finger
// taps, and some players have chosen to give their orders by two taps.
class ShowStandaloneHint final : public WindowNode {
 public:
  void Visit(Fields& fields) override {
    fields("HintTextTerm", _term);
    fields("TouchTerm", _touchTerm);
    fields("DoubleTapTerm", _doubleTapTerm);
  }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    // Each wording falls back on the one before it. On a touch device with the terms "A", touch
    // "B" and no double tap term, the window gets "B" and "B"; with a double tap term "C" it gets
    // "B" and "C"; with "C" but no touch term, "A" and "C". A desktop gets "A" and "A" whatever
    // the others hold.
    const auto term = IsDesktop() || _touchTerm.empty() ? _term.Get() : _touchTerm;
    const auto doubleTapTerm = IsDesktop() || _doubleTapTerm.empty() ? term : _doubleTapTerm;
    window->ShowStandaloneHint(term, doubleTapTerm);
    return CompletedTask();
  }

 private:
  Input<std::string> _term;
  std::string _touchTerm;
  std::string _doubleTapTerm;
};

class EnableCutOut final : public WindowNode {
 public:
  void Visit(Fields& fields) override { fields("ElementId", _elementId); }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken token) override {
    return window->EnableIrisShot(_elementId, std::move(token));
  }

 private:
  UIElementId _elementId{};
};

// Shows the arrow either at a point or for a squad, with SquadTag deciding. Offset counts only for
// a squad; the position taken from TargetObject counts only without one.
class ShowNavigationArrowNode final : public WindowNode {
 public:
  void Visit(Fields& fields) override {
    fields("TargetObject", _target);
    fields("NavigationType", _type);
    fields("Offset", _offset);
    fields("SquadTag", _squadTag);
  }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    // The place is copied when the node runs, so an arrow at a point does not follow a target that
    // moves later. Being a field, it keeps its last value when a run has no target.
    if (const auto target = _target.Get()) _position = target->GetTransform()->Position();
    if (_squadTag.empty())
      window->ShowNavigationArrow(_position, _type);
    else
      window->ShowNavigationArrow(_squadTag, _type, _offset);
    return CompletedTask();
  }

 private:
  Input<Ref<GameObject>> _target;
  FingerType _type{};
  Vector3 _offset;
  std::string _squadTag;
  Vector3 _position;
};

// One node serves for both directions: Enable decides whether the notification of this type is
// turned on or off.
class SetMissionNotificationNode final : public WindowNode {
 public:
  void Visit(Fields& fields) override {
    fields("NotificationType", _type);
    fields("Enable", _enable);
  }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken) override {
    window->SetMissionNotification(_type, _enable.Get());
    return CompletedTask();
  }

 private:
  NotificationType _type{};
  Input<bool> _enable;
};

// Holds the flow until the window reports the object as on screen.
class WaitObjectOnScreen final : public WindowNode {
 public:
  void Visit(Fields& fields) override { fields("ObjectForDetection", _object); }

 protected:
  Task<> ActOnWindow(Ref<ITutorialWindow> window, CancellationToken token) override {
    const auto object = _object.Get();
    // A missing object is logged and the flow goes on, as waiting for it could not succeed.
    if (!object) {
      LoggerOf<WaitObjectOnScreen>().Error("ObjectForDetection is null");
      co_return;
    }
    // The two references are tested before the call that uses them. If either becomes empty during
    // the wait, the node finishes instead of holding the flow for good.
    co_await WaitUntil([=] { return !object || !window || window->IsObjectOnScreen(object); }, std::move(token));
  }

 private:
  Input<Ref<GameObject>> _object;
};

class WaitForUIElementNode final : public WaitingNode {
 public:
  void Visit(Fields& fields) override {
    fields("ElementId", _elementId);
    fields("ElementMustBeActive", _mustBeActive);
  }

 protected:
  Task<> Run(CancellationToken token) override {
    // The element is looked up at every check and not kept, so it may be created or replaced while
    // the node waits. By default it is enough that it is registered; with ElementMustBeActive an
    // element under an inactive parent does not count yet.
    const auto isThere = [this] {
      const auto element = UIService::TryGetUIObject(_elementId);
      return element && (!_mustBeActive || element->GetGameObject()->IsActiveInHierarchy());
    };
    co_await WaitUntil(isThere, std::move(token));
  }

 private:
  UIElementId _elementId{};
  bool _mustBeActive = false;
};

// Has the overlay ready before it is wanted; with the setting it stays loaded until the graph ends.
class WarmupUI final : public WaitingNode {
 public:
  void Visit(Fields& fields) override { fields("_prewarmAndLoad", _prewarmAndLoad); }
  void OnEnd() override {
    LoggerOf<WarmupUI>().Warning("Prewarm cleanup");
    _resources.End();
  }

 protected:
  Task<> Run(CancellationToken token) override {
    const auto resources = New<ControllerResources>();
    Subscription hold([resources] { resources->Dispose(); });
    const auto loader = GlobalServices::Get<ISharedViewLoader<ITutorialWindow>>();
    // The token is copied here and not moved, because Load may need it after this.
    co_await loader->Prewarm(resources, token);
    if (_prewarmAndLoad) co_await loader->Load(resources, token, nullptr);
    // The field takes over the hold once the work is finished, and from then on OnEnd releases the
    // resources. A run that is broken off earlier leaves the field as it was.
    _resources = std::move(hold);
    LoggerOf<WarmupUI>().Warning("Prewarm finished");
  }

 private:
  bool _prewarmAndLoad = false;
  Subscription _resources;
};

// A page that explains something. With the setting the flow waits until it is closed, by whatever means.
class ShowInfoPanelNode final : public WaitingNode {
 public:
  void Visit(Fields& fields) override {
    fields("PanelType", _panelType);
    fields("IsAnimated", _isAnimated);
    fields("WaitUntilClosed", _waitUntilClosed);
  }
  // Ends the listening to the button. A page that is still open is not closed by this.
  void OnEnd() override { _click.End(); }

 protected:
  Task<> Run(CancellationToken token) override {
    // Held as a local until the coroutine ends, so the turn covers the opening and, with
    // WaitUntilClosed, the whole time the page is shown. A run that gets no turn finishes without
    // opening anything.
    const auto turn = _page.TryEnter();
    if (!turn) co_return;
    const auto type = TypeOfInfoPanel(_panelType);
    const auto window = co_await UIService::OpenWindow(type, _isAnimated);
    // Looked up after the opening has been awaited. Without such an element, or without a UIButton
    // on it, the node adds no way to close the page. The handler copies the type and the setting,
    // so a click does not reach back into the node.
    if (const auto element = UIService::TryGetUIObject(UIElementId::TutorialInfoPanelContinueButton))
      if (const auto button = element->GetComponent<UIButton>())
        _click = button->Clicked.Subscribe(
            [type, isAnimated = _isAnimated] { UIService::CloseWindow(type, isAnimated).Forget(); });
    if (_waitUntilClosed) co_await WaitUntil([window] { return !window || !window->Shown(); }, std::move(token));
  }

 private:
  InfoPanelType _panelType{};
  bool _isAnimated = true;
  bool _waitUntilClosed = false;
  OneAtATime _page;
  Subscription _click;
};

}  // namespace

// Makes the nodes known to the registry of Node classes. A node class added above has to be listed
// here as well.
void RegisterWindowNodes() {
  ClassesOf<Node>::Register<SetTutorialWindowSortingOrder, EnableInvisibleBackground, ShowDialogueNode, ShowFinger,
                            ShowRing, ShowFingerWithoutConfig, ShowBubble, HideBubble, ShowSelectionArea,
                            ShowStandaloneHint, EnableCutOut, ShowNavigationArrowNode, SetMissionNotificationNode,
                            WaitObjectOnScreen, WaitForUIElementNode, WarmupUI, ShowInfoPanelNode>();
  // The instances of WindowCall share one template, so each is given its name by hand. The
  // operation is a template argument of the lambda, which is why the calls below spell out
  // operator(). Some names differ from the operation, such as DisableCutOut for DisableIrisShot.
  const auto call = []<auto Operation>(const char* name) { ClassesOf<Node>::RegisterAs<WindowCall<Operation>>(name); };
  call.operator()<&ITutorialWindow::DisableInvisibleBackground>("DisableInvisibleBackground");
  call.operator()<&ITutorialWindow::EnableMoveCameraGesture>("EnableMoveCameraGesture");
  call.operator()<&ITutorialWindow::DisableMoveCameraGesture>("DisableMoveCameraGesture");
  call.operator()<&ITutorialWindow::EnableZoomInOutGesture>("EnableZoomCameraGesture");
  call.operator()<&ITutorialWindow::DisableZoomInOutGesture>("DisableZoomCameraGesture");
  // The cast picks the overload of HideDialogue that takes no parameters; the bare name would not
  // tell the compiler which one is meant.
  call.operator()<static_cast<void (ITutorialWindow::*)()>(&ITutorialWindow::HideDialogue)>("HideDialogueNode");
  call.operator()<&ITutorialWindow::HideFinger>("HideFinger");
  call.operator()<&ITutorialWindow::HideRing>("HideRing");
  call.operator()<&ITutorialWindow::HideSelectionArea>("HideSelectionArea");
  call.operator()<&ITutorialWindow::HideStandaloneHint>("HideStandaloneHint");
  call.operator()<&ITutorialWindow::DisableIrisShot>("DisableCutOut");
  call.operator()<&ITutorialWindow::HideNavigationArrow>("HideNavigationArrowNode");
}

}  // namespace game::tutorial
