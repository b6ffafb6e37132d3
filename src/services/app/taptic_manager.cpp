/*
 * Decides whether a vibration pattern is played and how strong it is, then raises it as an event.
 * The positional call weakens a copy of the pattern and hands it to the plain call, which checks
 * the cooldown and records the time. The configuration and that time are shared by all callers.
 */
#include "services/app/taptic_manager.h"

#include <algorithm>
#include <optional>

#include "platform/core/date_time.h"
#include "platform/scene/transform.h"
#include "platform/world/camera.h"
#include "platform/world/collider.h"

namespace game {
namespace {

TapticConfig s_config;
std::optional<DateTime> s_lastTapticActivation;

Vector3 CameraFocus() {
  const auto camera = Camera::Main();
  if (!camera) return {};
  const Ray ray{camera->GetTransform()->Position(), camera->GetTransform()->Forward()};
  const auto hit = Raycasts::Nearest(ray, Layers::kAll);
  return hit ? hit->point : ray.origin;
}

}  // namespace

void TapticManager::SetConfig(TapticConfig config) {
  s_config = std::move(config);
  // A new configuration starts without a running cooldown.
  s_lastTapticActivation.reset();
}

PlayerPrefsWrapBool& TapticManager::TapticOn() {
  static PlayerPrefsWrapBool setting("TapticMode", true, nullptr, true);
  return setting;
}

void TapticManager::PlayTaptic(const TapticPattern& pattern) {
  const auto now = DeviceClock::UtcNow();
  const bool isCoolingDown =
      s_lastTapticActivation && now - *s_lastTapticActivation < std::chrono::duration<float>(s_config.cooldown);
  if (!TapticOn().Value() || isCoolingDown) return;
  s_lastTapticActivation = now;
  Vibrations().Raise(pattern);
}

void TapticManager::PlayTaptic(const TapticPattern& pattern, const Vector3& position) {
  constexpr float kWeakestFactor = 0.01f;
  if (!TapticOn().Value()) return;
  if (!pattern.decreaseAmplitudeWithDistance) return PlayTaptic(pattern);
  const auto offset = position - CameraFocus();
  // Height is ignored: an offset of (3, 9, 4) has length 5, and with a maxRadius of 10 the curve
  // is read at 0.5. Without a positive radius it is read at 1.
  const float distance = s_config.maxRadius > 0 ? Length(Vector2{offset.x, offset.z}) / s_config.maxRadius : 1;
  const float factor = s_config.decreaseAmplitudeCurve.Evaluate(std::min(distance, 1.f));
  // This returns before the plain call, so a pattern dropped here starts no cooldown.
  if (factor <= kWeakestFactor) return;
  auto weakened = pattern;
  for (int& amplitude : weakened.amplitudes) amplitude = static_cast<int>(amplitude * factor);
  PlayTaptic(weakened);
}

Event<const TapticPattern&>& TapticManager::Vibrations() {
  static Event<const TapticPattern&> event;
  return event;
}

}  // namespace game
