/*
 * Sets the model's damage to 0.5 on the Dim event listed for Death, and does nothing without a
 * model.
 */
#include "battle/effects/fallen_body.h"

#include "platform/world/model.h"

namespace game::effects {

void FallenBody::VisitAnimation(AnimationEvents& events) {
  constexpr float kDimmed = 0.5f;
  events("Dim", [this] { Dim(kDimmed); }, {"Death"});
}

void FallenBody::Dim(float factor) const {
  if (const auto model = GetComponent<Model>()) model->SetDamage(factor);
}

}  // namespace game::effects
