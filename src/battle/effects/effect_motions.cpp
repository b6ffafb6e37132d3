/*
 * Drives effects from the frame callbacks, each component on its own and without state shared
 * between them. One rewrites the points of a line from the clock, one lets a simulated point trail
 * the object and hands the offset to a material, one places and turns its object after others, and
 * one derives a camera orbit from the time alone.
 */
#include "battle/effects/effect_motions.h"

#include "platform/logging/console.h"
#include "platform/scene/transform.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/camera.h"
#include "platform/world/line_renderer.h"

namespace game::effects {

// Keys in the first curve decide the mode: with them the constants are ignored. A missing second
// value falls back to the first, so the blend then has no effect. Constants 2 and 6 with a blend
// of 0.25 give 3, and the default blend of 1 gives 6.
float ParticleValue::Evaluate(float time, float blend) const {
  if (curve.Keys().empty()) return Lerp(constant, constantMax.value_or(constant), blend);
  return Lerp(curve.Evaluate(time), (curveMax.Keys().empty() ? curve : curveMax).Evaluate(time), blend);
}

void ParticleValue::Visit(Fields& fields) {
  fields("constant", constant);
  fields("constantMax", constantMax);
  fields("curve", curve);
  fields("curveMax", curveMax);
}

void EffectAnimatorWind::Visit(Fields& fields) {
  fields("windDirection", windDirection);
  fields("windWaveX", windWaveX);
  fields("windWaveZ", windWaveZ);
  fields("OrderInLayer", OrderInLayer);
  fields("windPower", windPower);
  fields("wavePeriod", wavePeriod);
  fields("waveRate", waveRate);
  fields("waveAmpl", waveAmpl);
  fields("height", height);
  fields("heightExp", heightExp);
  fields("update", update);
}

void EffectAnimatorWind::OnEnable() {
  _lineRenderer = GetComponent<LineRenderer>();
  // OnFrame divides by the period, so zero must not reach it. The sign is dropped too, which
  // leaves the direction of the wave to waveRate.
  wavePeriod = wavePeriod == 0 ? 0.01f : std::abs(wavePeriod);
}

void EffectAnimatorWind::OnFrame() {
  // Without an inverse the direction of an earlier frame stays in use.
  if (const auto toOwn = GetTransform()->LocalToWorld().InversePlacement())
    windDirectionGlobal = toOwn->TransformVector(windDirection);
  if (!_lineRenderer) return;
  _lineRenderer->SortingOrder = OrderInLayer;
  auto& positions = _lineRenderer->Positions;
  for (std::size_t i = 0; i < positions.size(); ++i) {
    // The part never reaches 1. Four points get 0, 0.25, 0.5 and 0.75, so with a height of 4 and
    // an exponent of 1 the last one rises to 3.
    const auto part = static_cast<float>(i) / static_cast<float>(positions.size());
    const auto risen = std::pow(part, heightExp);
    // Time raises the phase and distance along the line lowers it, so a positive waveRate makes
    // the waves travel from the first point to the last.
    const auto phase = Repeat((1 - part) * waveRate + GameTime::Now() / wavePeriod, 1);
    const Vector3 wave{windWaveX.Evaluate(phase), 0, windWaveZ.Evaluate(phase)};
    // The default windPower is 0 at the start, which holds the first point in place while the rest
    // sways.
    positions[i] = (windDirectionGlobal + wave * waveAmpl) * windPower.Evaluate(risen) + kVectorUp * (risen * height);
  }
}

// Changes the velocity before the position and uses no time step, so the motion depends on how
// often it is called. With mass and stiffness 1 and damping 0.75, a target 1 away is approached to
// 0.75 in the first call and overshot to 1.5 in the second. The mass must not be zero.
void EffectSpring::SpringVertex::Shake(const Vector3& target, float mass, float stiffness, float damping) {
  velocity = ((target - Position) * stiffness / mass + velocity) * damping;
  Position += velocity;
}

void EffectSpring::Visit(Fields& fields) {
  fields("Intensity", Intensity);
  fields("Mass", Mass);
  fields("stiffness", stiffness);
  fields("damping", damping);
}

void EffectSpring::OnWake() { _material = &GetComponent<ObjectRenderer>()->OwnMaterial(); }
// Starts at rest on the object, so that a move made while disabled does not set the spring
// swinging.
void EffectSpring::OnEnable() { _vertex = {GetTransform()->Position(), {}}; }

void EffectSpring::OnFixedFrame() {
  static const PropertyId kPosition("_Position");
  const auto position = GetTransform()->Position();
  _vertex.Shake(position, Mass, stiffness, damping);
  // An intensity above 1 acts like 1.
  const auto lag = (_vertex.Position - position) * Clamp01(Intensity);
  if (_material) _material->Set(kPosition, Vector4{lag.x, lag.y, lag.z, 0});
}

void FXConstraint::Visit(Fields& fields) {
  fields("constraintObjects", constraintObjects);
  fields("positionAxes", positionAxes);
  fields("rotationType", rotationType);
  fields("lookAtObject", lookAtObject);
  fields("lockVertical", lockVertical);
  fields("lockWorldYZero", lockWorldYZero);
}

void FXConstraint::Validate() {
  if (positionAxes == EAxes::None && rotationType == ERotationType::None && !lockWorldYZero)
    Console::Log("The FXConstraint on {0} is no longer necessary", Name());
}

void FXConstraint::OnEnable() {
  if (lockWorldYZero) GetTransform()->SetPosition(Scaled(GetTransform()->Position(), {1, 0, 1}));
}

// Turning comes second because LookAt measures from the position that Move has just set.
void FXConstraint::OnLateFrame() {
  Move();
  Turn();
}

void FXConstraint::Move() {
  if (constraintObjects.empty()) return;
  Vector3 sum;
  // A missing object adds nothing but still counts in the divisor: one at x = 10 beside a missing
  // one gives a mean of 5.
  for (const auto& object : constraintObjects)
    if (object) sum += object->Position();
  const auto mean = sum / static_cast<float>(constraintObjects.size());
  const auto own = GetTransform()->Position();
  // The axes are bit flags, so X and Y together are 3.
  const auto follows = [this](EAxes axis) { return (static_cast<int>(positionAxes) & static_cast<int>(axis)) != 0; };
  const auto height = follows(EAxes::Y) ? mean.y : own.y;
  GetTransform()->SetPosition(
      {follows(EAxes::X) ? mean.x : own.x, lockWorldYZero ? 0 : height, follows(EAxes::Z) ? mean.z : own.z});
}

void FXConstraint::Turn() {
  switch (rotationType) {
    case ERotationType::ByObject: {
      if (constraintObjects.empty()) return;
      Quaternion rotation;
      const auto count = static_cast<float>(constraintObjects.size());
      // The first object has a weight of 1 and replaces the identity rotation. With two objects
      // the second has 0.5, which ends halfway between them.
      for (std::size_t i = 0; i < constraintObjects.size(); ++i)
        if (const auto& object = constraintObjects[i])
          rotation = Lerp(rotation, object->Rotation(), 1 - static_cast<float>(i) / count);
      return GetTransform()->SetRotation(rotation);
    }
    case ERotationType::LookAtCamera: return LookAt(Camera::Main() ? Camera::Main()->GetTransform() : nullptr);
    case ERotationType::LookAtObject: return LookAt(lookAtObject);
    case ERotationType::World: return GetTransform()->SetRotation({});
    case ERotationType::None: return;
  }
}

void FXConstraint::LookAt(Ref<Transform> target) {
  if (!target) return;
  const auto way = target->Position() - GetTransform()->Position();
  // Dropping the vertical part leaves a turn about the upright axis.
  GetTransform()->SetRotation(LookRotation({way.x, lockVertical ? 0 : way.y, way.z}));
}

void CameraMovement::OnFrame() {
  const auto time = GameTime::Now();
  // One orbit takes 8 pi, about 25 units of time, on an ellipse of 15 by 25 at heights from 4 to
  // 8.
  const auto cosine = static_cast<float>(std::cos(time / 4));
  const auto sine = static_cast<float>(std::sin(time / 4));
  GetTransform()->SetPosition({15 * cosine, 6 + 2 * sine, 25 * sine});
  GetTransform()->SetAngles({0, Repeat(-14.5 * time - 90, 360), 0});
}

}  // namespace game::effects
