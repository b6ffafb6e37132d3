/*
 * Shows or hides an element by the state of its features, along two paths. UpdateView tests the
 * features, remembers the result and sets the object active or not; the function that OnWake puts
 * into the UIObject answers that object's own visibility questions from the same remembered
 * result.
 */
#include "ui/features/controlled_features_ui_element.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "platform/scene/component_classes.h"
#include "platform/ui/canvas.h"
#include "ui/routes/feature_control.h"
#include "ui/windows/ui_object.h"

namespace game {

void FeatureControlledUIElementBase::Show(bool isShown) {
  const auto group = GetCanvasGroup();
  if (!isShown || !group || group->Alpha() > 0) GetGameObject()->SetActive(isShown);
}

bool ControlledFeatureModel::Holds() const {
  // The two must differ: an open feature gives true, so with Disabled set true != true is false
  // and the entry doesn't hold.
  return Disabled != (IsFeatureFlag ? GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureName)
                                    : GlobalServices::Get<IFeatureControlSystem>()->IsFeatureOpen(FeatureName));
}

void ControlledFeatureModel::Visit(Fields& fields) {
  fields("_featureName", FeatureName);
  fields("_isFeatureFlag", IsFeatureFlag);
  fields("Disabled", Disabled);
}

bool ControlledFeaturesUIElement::IsAllFeaturesEnabled() const {
  return std::ranges::all_of(_features, &ControlledFeatureModel::Holds);
}

void ControlledFeaturesUIElement::UpdateView() {
  _inited = true;
  if (_features.empty()) return;
  _lastActiveState = IsAllFeaturesEnabled();
  Show(_lastActiveState);
}

void ControlledFeaturesUIElement::OnWake() {
  if (!_uiObject) _uiObject = GetComponent<UIObject>();
  if (!_uiObject) return;
  _uiObject->VisibilityOverriddenFunc = [self = Ref(this),
                                         before = _uiObject->VisibilityOverriddenFunc](bool isVisible) {
    // The function that was there before is asked first, and its no is final. Until the first
    // UpdateView nothing is remembered, so the features are tested on the spot.
    if (before) isVisible = before(isVisible);
    return isVisible && (!self || (self->_inited ? self->_lastActiveState : self->IsAllFeaturesEnabled()));
  };
}

void ControlledFeaturesUIElement::Visit(Fields& fields) {
  fields("_features", _features, "0");
  fields("_uiObject", _uiObject, "");
  fields("_canvasGroup", _canvasGroup, "");
}

void RegisterFeatureElementClasses() {
  ComponentClasses::Register<FeatureControlledUIElementBase, ControlledFeaturesUIElement>();
}

}  // namespace game
