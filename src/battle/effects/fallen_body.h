// Dims the model beside it when its soldier dies, so that the living stand out among the fallen.
#pragma once

#include "platform/animation/animator.h"

namespace game::effects {

class FallenBody final : public Component, public IAnimationListener {
 public:
  void VisitAnimation(AnimationEvents& events) override;

 protected:
  void OnEnable() override { Dim(0); }  // the pool uses the model again

 private:
  void Dim(float factor) const;
};

}  // namespace game::effects
