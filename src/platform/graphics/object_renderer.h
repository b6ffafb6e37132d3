// Something that is drawn in space.
#pragma once

#include "platform/graphics/material.h"
#include "platform/scene/component.h"
#include "platform/scene/math.h"

namespace game {

class ObjectRenderer : public Component {
 public:
  void Visit(Fields& fields) override { fields("bounds", _bounds); }

  // The box that holds it, along its own axes and along those of the world.
  const Bounds& LocalBounds() const { return _bounds; }
  void SetLocalBounds(const Bounds& bounds) { _bounds = bounds; }
  Bounds WorldBounds() const;

  Ref<Material> material;

 private:
  Bounds _bounds;
};

}  // namespace game
