// Buttons, banners and panels that exist only while some features are open, or closed.
//
//   "ControlledFeaturesUIElement": {"_features": [{"_featureName": "DailyReward"}]}
//
// The screen that carries them calls UpdateView whenever it updates itself.
#pragma once

#include <string>
#include <vector>

#include "platform/scene/component.h"

namespace game {

class CanvasGroup;
class UIObject;

class FeatureControlledUIElementBase : public Component {
 public:
  // May be null. While its alpha is 0 other code hides the element, and UpdateView doesn't activate it.
  virtual Ref<CanvasGroup> GetCanvasGroup() const = 0;
  virtual bool LastActiveState() const = 0;  // whether the last update found that it is to be shown
  virtual void UpdateView() = 0;

 protected:
  void Show(bool isShown);
};

struct ControlledFeatureModel {
  std::string FeatureName;
  bool IsFeatureFlag = false;  // only the flag is tested, not whether the feature is open to this player
  bool Disabled = false;       // the entry holds while the test fails

  bool Holds() const;
  void Visit(Fields& fields);
};

class ControlledFeaturesUIElement : public FeatureControlledUIElementBase {
 public:
  Ref<CanvasGroup> GetCanvasGroup() const override { return _canvasGroup; }
  bool LastActiveState() const override { return _lastActiveState; }
  void UpdateView() override;
  bool IsAllFeaturesEnabled() const;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  std::vector<ControlledFeatureModel> _features;
  Ref<UIObject> _uiObject;  // may be null. It is kept from showing the object while a feature forbids that
  Ref<CanvasGroup> _canvasGroup;
  bool _lastActiveState = false;
  bool _inited = false;
};

void RegisterFeatureElementClasses();

}  // namespace game
