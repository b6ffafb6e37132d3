#pragma once

#include "ui/windows/ui_object.h"

namespace game {

// Gives a control that is made from a template the element id of what it shows, so that a tutorial can point at one
// card among many. T is the control's class, which calls UpdateObjectId whenever it is set up.
template <class T>
class BaseDynamicUIObjectIdUpdater : public Component {
 public:
  UIElementId Id() const { return uiObject->Id(); }
  virtual void UpdateObjectId(const T& element) = 0;
  void Visit(Fields& fields) override { fields("uiObject", uiObject, "."); }

 protected:
  Ref<UIObject> uiObject;
};

}  // namespace game
