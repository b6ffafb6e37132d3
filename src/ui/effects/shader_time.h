// The game's time for shaders.
#pragma once

#include "framework/controllers_tree/controller.h"

namespace game {

// Sets "_GlobalTime", in seconds, in every frame for as long as the application runs. It begins anew each hour.
class GlobalShaderTimeUpdateController final : public Implements<ISimpleController> {
 public:
  Task<> OnStart(EmptyPayloadType payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    return FromResult(EmptyPayloadType());
  }
};

}  // namespace game
