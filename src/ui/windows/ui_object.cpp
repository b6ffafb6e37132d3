/*
 * Ties an element of the scene to its id. Init registers it, finds the components through which it
 * can be switched off, applies the current state and adds it to a set shared by all elements. From
 * then on a change of the hidden or locked ids runs the matching update over that whole set, and
 * each update asks UIService afresh instead of being told what changed. OnDestroy takes the
 * element out of both the set and the registry.
 */
#include "ui/windows/ui_object.h"

#include <set>
#include <utility>
#include <vector>

#include "framework/scene/view_extensions.h"
#include "platform/core/fields.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

std::weak_ptr<IUIObjectDecorator> s_decorator;

// The elements that follow what is asked of their ids.
std::set<Ref<UIObject>>& Followers() {
  static auto& s_followers = *new std::set<Ref<UIObject>>();  // never destroyed: it outlives every element
  return s_followers;
}

// Elements that never woke up are destroyed without a callback.
void UpdateFollowers(void (UIObject::*update)()) {
  std::erase_if(Followers(), [](const auto& element) { return !element; });
  // Goes over a copy, since an update can run code that adds elements to the set or takes them
  // out. For the same reason each one is checked again before its turn.
  for (const auto& element : std::vector(Followers().begin(), Followers().end()))
    if (element) (element.Get()->*update)();
}

// Where there is none on the object itself, the first one below it.
template <class T>
void Find(const Component& element, Ref<T>& found) {
  if (!found) found = element.GetComponentInChildren<T>();
}

}  // namespace

void UIObject::SetDecorator(const std::shared_ptr<IUIObjectDecorator>& decorator) { s_decorator = decorator; }

void UIObject::Visit(Fields& fields) {
  fields("_id", _id);
  fields("_disableRaycastTarget", _disableRaycastTarget);
  fields("_updateVisibilityOnParentShow", _updateVisibilityOnParentShow);
  fields("_disabledManually", _disabledManually);
  fields("_button", _button, "");
}

void UIObject::OnWake() {
  // Read before Init, which may fill in a button that it finds. UpdateVisibility would then switch
  // that button's object instead of this one.
  _hasButtonOnAwake = static_cast<bool>(_button);
  Init();
}

void UIObject::Init() {
  // UpdateId calls this too, perhaps before the element wakes, so whichever comes second must do
  // nothing.
  if (std::exchange(_isInited, true)) return;
  UIService::AddUIElement(this);
  _parent = GetComponentInParent<UIWindow>();
  if (_parent)
    UIService::Subscribe<OnWindowOpened>(this, &UIObject::OnParentOpened);
  else
    _criticalParent = GetComponentInParent<UIWindowCritical>();
  FindInteractiveComponents();
  UpdateVisibility();
  UpdateInteraction();

  // One subscription for all: with thousands of elements, every new one would cost more than the one before.
  static const auto s_onHidden =
      UIHideController::HiddenStateChanges().Subscribe([] { UpdateFollowers(&UIObject::UpdateVisibility); });
  static const auto s_onInteractive =
      UIHideController::InteractiveStateChanges().Subscribe([] { UpdateFollowers(&UIObject::UpdateInteraction); });
  Followers().insert(this);
}

void UIObject::FindInteractiveComponents() {
  _image = GetComponent<Graphic>();
  if (!_button) _button = GetComponent<UIButton>();
  _tapHoldTrigger = GetComponent<TapHoldTrigger>();
  // Components on the object itself win, and the search stops at the first kind found. Only a
  // plain object looks below itself, and then it takes a button, a scroll view and a canvas group,
  // whichever exist.
  if (_button || _tapHoldTrigger) return;
  _scrollRect = GetComponent<ScrollView>();
  if (_scrollRect) return;
  _canvasGroup = GetComponent<CanvasGroup>();
  if (_canvasGroup) return;
  Find(*this, _button);
  Find(*this, _scrollRect);
  Find(*this, _canvasGroup);
}

void UIObject::UpdateVisibility() {
  if (_id == UIElementId::None || (_parent && !_parent->GetGameObject()->IsActive())) return;
  bool isVisible = !UIService::IsUIElementHidden(_id);
  // The override is given the answer for the id and has the last word, so it can show an element
  // whose id is hidden.
  if (VisibilityOverriddenFunc) isVisible = VisibilityOverriddenFunc(isVisible);
  SetVisible(_hasButtonOnAwake && _button ? _button->GetGameObject() : GetGameObject(), isVisible);
}

void UIObject::UpdateInteraction() {
  if (_id == UIElementId::None) return;
  // Lets OnFrame notice a flag that was cleared without SetDisabledManually: this is still true
  // then, so one more update runs and releases the element.
  _prevDisabledManually = _disabledManually;
  const bool isInteractable = !_disabledManually && UIService::IsUIElementInteractable(_id);
  if (_button) _button->SetInteractable(isInteractable);
  if (_image && _disableRaycastTarget) _image->SetPointerTarget(isInteractable);
  if (_scrollRect) _scrollRect->SetEnabled(isInteractable);
  if (_canvasGroup) {
    _canvasGroup->SetInteractable(isInteractable);
    if (_disableRaycastTarget) _canvasGroup->SetBlocksPointers(isInteractable);
  }
  if (_tapHoldTrigger) _tapHoldTrigger->SetInteractable(isInteractable);
}

// Other code may have switched the button meanwhile.
void UIObject::OnFrame() {
  if (!_button) return;
  if (_disabledManually || _prevDisabledManually || _button->Interactable() != UIService::IsUIElementInteractable(_id))
    UpdateInteraction();
}

void UIObject::OnParentOpened(const OnWindowOpened& event) {
  if (_updateVisibilityOnParentShow && event.window == _parent) UpdateVisibility();
}

void UIObject::SetDisabledManually(bool isDisabled) {
  _disabledManually = isDisabled;
  UpdateInteraction();
}

void UIObject::UpdateId(UIElementId id) {
  Init();
  // The registry searches by the current id, so the element leaves under the old one and comes
  // back under the new one. The updates follow because the new id may already be hidden or locked.
  UIService::RemoveUIElement(this);
  _id = id;
  UIService::AddUIElement(this);
  UpdateVisibility();
  UpdateInteraction();
}

bool UIObject::IsParentWindowShown() const {
  if (_parent) return _parent->Shown();
  return _criticalParent && _criticalParent->Shown().value_or(false);
}

void UIObject::TellActivity(bool isActive) const {
  UIService::RaiseNew<UIElementActivityChanged>([&](UIElementActivityChanged& event) {
    event.id = _id;
    event.active = isActive;
  });
}

void UIObject::OnEnable() {
  if (const auto decorator = s_decorator.lock()) decorator->OnElementEnabled(_id);
  UpdateVisibility();
  UpdateInteraction();
  // UpdateVisibility may just have switched the object off again, so its state is read here and
  // not taken to be active.
  TellActivity(GetGameObject()->IsActiveInHierarchy());
}

void UIObject::OnDestroy() {
  if (const auto decorator = s_decorator.lock()) decorator->OnElementDestroyed(_fingerParented);
  Followers().erase(this);
  UIService::RemoveUIElement(this);
}

}  // namespace game
