/*
 * Declares mirroring as an interface, and a component that applies it to a list of transforms.
 */
#pragma once

#include <vector>

#include "platform/scene/component.h"

namespace game::widgets {

// The arguments give the wanted state, not a toggle.
class IFlippable : public virtual Object {
 public:
  virtual void Flip(bool flipX, bool flipY) = 0;
};

// Mirrors objects, which keep their size.
class UIFlipper final : public Component, public Implements<IFlippable> {
 public:
  void Flip(bool flipX, bool flipY) override;

  void Visit(Fields& fields) override;

 private:
  std::vector<Ref<Transform>> _objects2flip;
};

}  // namespace game::widgets
