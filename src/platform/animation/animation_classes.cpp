/*
 * Registers Animator as a component class, which templates that contain one rely on.
 */
#include "platform/animation/animation_classes.h"

#include "platform/animation/animator.h"
#include "platform/scene/component_classes.h"

namespace game {

void RegisterAnimationClasses() { ComponentClasses::Register<Animator>(); }

}  // namespace game
