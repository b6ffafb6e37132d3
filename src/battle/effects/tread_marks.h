#pragma once

#include "platform/scene/component.h"

namespace game {
class TrailRenderer;
}

namespace game::effects {

// The mark that one track or wheel leaves on the ground.
class TreadMarks final : public Component {
 public:
  Ref<TrailRenderer> trail;  // by default that of its own object

  void SetSize(float size);
  void MarkToDestroy();  // it goes once the mark has faded
  void Clear();

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;
};

}  // namespace game::effects
