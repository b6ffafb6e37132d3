// Interface elements that other code reaches by their id.
#pragma once

#include <functional>
#include <memory>

#include "framework/ui/ui_element_id.h"
#include "platform/scene/game_object.h"
#include "platform/ui/scroll_view.h"
#include "ui/widgets/hold_button.h"
#include "ui/windows/ui_events.h"
#include "ui/windows/ui_window.h"

namespace game {

class UIWindowCritical;

// An element whose visibility other code may decide too.
class IVisibilityOverridden : public virtual Object {
 public:
  std::function<bool(bool isVisible)> VisibilityOverriddenFunc;
};

// Hears of every element that has an id or could have one.
class IUIObjectDecorator : public virtual Object {
 public:
  virtual void OnElementEnabled(UIElementId id) = 0;
  virtual void OnElementDestroyed(bool fingerParented) = 0;
};

// Follows what is asked of its id: to be hidden, or not to react.
class UIObject final : public Component, public Implements<IVisibilityOverridden> {
 public:
  static void SetDecorator(const std::shared_ptr<IUIObjectDecorator>& decorator);

  UIElementId Id() const { return _id; }
  void UpdateId(UIElementId id);  // for elements that learn late what they are
  bool DisabledManually() const { return _disabledManually; }
  void SetDisabledManually(bool isDisabled);  // this object alone
  bool IsParentWindowShown() const;
  bool IsInitialized() const { return _isInited; }
  void MarkAsFingerParentedToThis(bool parented) { _fingerParented = parented; }

  void Init();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override { TellActivity(false); }
  void OnDestroy() override;

 private:
  void FindInteractiveComponents();
  void UpdateVisibility();
  void UpdateInteraction();
  void OnParentOpened(const OnWindowOpened& event);
  void TellActivity(bool isActive) const;

  UIElementId _id = UIElementId::None;
  bool _disableRaycastTarget = false;
  bool _updateVisibilityOnParentShow = false;
  bool _disabledManually = false;
  Ref<UIButton> _button;
  Ref<ScrollView> _scrollRect;
  Ref<CanvasGroup> _canvasGroup;
  Ref<TapHoldTrigger> _tapHoldTrigger;
  Ref<Graphic> _image;
  Ref<UIWindow> _parent;
  Ref<UIWindowCritical> _criticalParent;
  bool _isInited = false;
  bool _fingerParented = false;
  bool _hasButtonOnAwake = false;  // then that is what appears and disappears
  bool _prevDisabledManually = false;
};

}  // namespace game
