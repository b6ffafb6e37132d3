#include "ui/effects/shader_time.h"

#include <chrono>

#include "framework/events/task_loop.h"
#include "platform/graphics/material.h"

namespace game {
namespace {

const PropertyId s_globalTime("_GlobalTime");

Task<> Update() {
  Material::SetGlobal(s_globalTime, std::chrono::duration<float>(GameTime::SinceStart()).count());
  return CompletedTask();
}

}  // namespace

Task<> GlobalShaderTimeUpdateController::OnStart(EmptyPayloadType /*payload*/, ResourcesPtr /*resources*/,
                                                 ChildrenPtr /*children*/, CancellationToken token) {
  AsyncLoop(&Update, token).Forget();
  return CompletedTask();
}

}  // namespace game
