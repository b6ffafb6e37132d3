/*
 * Publishes the game time to the shaders from a loop that OnStart launches without awaiting, so
 * that starting completes at once; the loop gets the controller's token to stop by.
 */
#include "ui/effects/shader_time.h"

#include "framework/events/task_loop.h"
#include "platform/graphics/material.h"
#include "platform/scene/space_math.h"

namespace game {
namespace {

const PropertyId s_globalTime("_GlobalTime");

Task<> Update() {
  constexpr float kWrap = 3600;  // shaders lose precision with large times
  // At 3605 seconds the shaders read 5.
  Material::SetGlobal(s_globalTime, Repeat(GameTime::Now(), kWrap));
  return CompletedTask();
}

}  // namespace

Task<> GlobalShaderTimeUpdateController::OnStart(EmptyPayloadType /*payload*/, ResourcesPtr /*resources*/,
                                                 ChildrenPtr /*children*/, CancellationToken token) {
  AsyncLoop(&Update, token).Forget();
  return CompletedTask();
}

}  // namespace game
