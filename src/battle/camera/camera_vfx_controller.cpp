/*
 * Sums short shakes into the local position of one transform, and on waking hangs the map's effect
 * under the controller. CameraVFXController passes one of its two settings on to
 * CameraShakeController, which draws a shake from the ranges. Each late frame then adds up the
 * running shakes and erases those that are over.
 */
#include "battle/camera/camera_vfx_controller.h"

#include <cmath>
#include <numbers>

#include "platform/core/random.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "services/scenes/map_visuals.h"

namespace game::camera {
namespace {

constexpr std::size_t kMostShakes = 32;

Ref<CameraVFXController> s_cameraEffects;

// Zero counts as positive, so the wave has no gap: at time 0 the sine is 0 and still gives 1.
float Sign(float value) { return value >= 0 ? 1 : -1; }

// The effect of the first loaded scene that names one, in the look of the maps that applies now. Empty for none.
std::string FindCameraEffect() {
  const auto look = MapVisualHelper::TryGetVisualConfig();
  for (const auto scene : Scenes::All()) {
    const auto* const config = look ? look->TryGetSceneVisualConfig(scene->Name())
                                    : MapVisualHelper::TryGetDefaultSceneVisualConfig(scene->Name());
    if (config && config->battleCameraVFXTemplateRef.IsValid()) return config->battleCameraVFXTemplateRef.Reference();
  }
  return {};
}

}  // namespace

void CameraShake::Visit(Fields& fields) {
  fields("timeMin", timeMin);
  fields("timeMax", timeMax);
  fields("ampMin", ampMin);
  fields("ampMax", ampMax);
  fields("oscillationsMin", oscillationsMin);
  fields("oscillationsMax", oscillationsMax);
}

Vector3 CameraShakeController::Shake::OffsetAt(float at) const {
  // Only the signs of sine and cosine are used, so the offset jumps between corners of a shrinking
  // square. An amp of 0.1 is down to about 0.037 after one decayTime.
  return Vector3{Sign(std::sin(at * freq)), Sign(std::cos(at * freq)), 0} * (amp * std::exp(-at / decayTime));
}

void CameraShakeController::AddCameraShake(const CameraShake& settings) {
  if (!_areShakesEnabled || _activeShakes.size() == kMostShakes) return;
  const float decayTime = Random::Between(settings.timeMin, settings.timeMax);
  const float amp = Random::Between(settings.ampMin, settings.ampMax);
  const float oscillations = Random::Between(settings.oscillationsMin, settings.oscillationsMax);
  // The frequency is in radians a second: 2 oscillations in 0.1 s give about 126.
  _activeShakes.push_back({decayTime, amp, 2 * std::numbers::pi_v<float> * oscillations / decayTime});
}

void CameraShakeController::OnLateFrame() {
  Vector3 offset;
  for (auto& shake : _activeShakes) {
    offset += shake.OffsetAt(shake.time);
    shake.time += GameTime::Delta();
    if (shake.IsOver()) offset += shake.OffsetAt(3 * shake.decayTime);
  }
  std::erase_if(_activeShakes, std::mem_fn(&Shake::IsOver));
  // Once no shake is left the sum is zero, which brings the transform back to its local origin.
  // After that nothing more is written.
  if (offset != _cameraTransform->LocalPosition()) _cameraTransform->SetLocalPosition(offset);
}

void CameraShakeController::Visit(Fields& fields) { fields("_cameraTransform", _cameraTransform); }

Ref<CameraVFXController> CameraVFXController::Instance() { return s_cameraEffects; }

void CameraVFXController::OnWake() {
  s_cameraEffects = this;
  if (const auto effect = FindCameraEffect(); !effect.empty()) Assets::Instantiate(effect, GetTransform()).Forget();
}

void CameraVFXController::Visit(Fields& fields) {
  fields("_cameraShakeController", _cameraShakeController);
  fields("_houseDestructShake", _houseDestructShake);
  fields("_hqDestructShake", _hqDestructShake);
}

}  // namespace game::camera
