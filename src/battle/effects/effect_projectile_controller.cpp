/*
 * Flies a transform from an emitter to a target along an arc shaped by curves, and builds a ribbon
 * mesh along the same arc. PlayAnimation enables the controller, which picks a random deviation,
 * samples the path and has the mesh creator turn the samples into the trail. Each late frame then
 * advances the flight, and disabling puts the projectile back at the emitter. Flight and ribbon
 * both get their points from PointAt, so they agree as long as the deviation and the ends stay the
 * same.
 */
#include "battle/effects/effect_projectile_controller.h"

#include <utility>

#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/core/random.h"
#include "platform/scene/game_object.h"
#include "platform/scene/space_math.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/graphic.h"
#include "platform/world/particle_system.h"

namespace game::effects {
namespace {

const PropertyId kProgressId("_Progress");
const PropertyId kTintId("_Tint");
constexpr AnimationId kPlayAnimatorId("Play");
// A step along the path, whose whole length counts as 1.
constexpr float kLookAhead = 0.01f;

Vector3 UpFor(float alongX) { return alongX > 0 ? kVectorUp : -kVectorUp; }

}  // namespace

void EffectProjectileController::PlayAnimation(std::function<void()> onFlyComplete, CancellationToken token) {
  // The callback and the token are stored before enabling, since OnEnable already checks the
  // token.
  _onFlyComplete = std::move(onFlyComplete);
  _token = std::move(token);
  SetEnabled(true);
}

// Drops the callback without calling it. Disabling comes first, so OnDisable still runs with the
// flight's state.
void EffectProjectileController::StopAnimation() {
  SetEnabled(false);
  _onFlyComplete = nullptr;
  _token = {};
}

void EffectProjectileController::RefreshPoints() {
  if (!HasEnds()) return;
  // A negative count would become a huge size. The samples stop before the target: with 30 steps
  // the last one is at 29/30.
  _points.resize(static_cast<std::size_t>(std::max(_curveSteps, 0)));
  for (std::size_t i = 0; i < _points.size(); ++i)
    _points[i] = PointAt(static_cast<float>(i) / static_cast<float>(_curveSteps));
}

const std::vector<Vector3>& EffectProjectileController::GetPointsArray() {
  RefreshPoints();
  return _points;
}

// The spread scales the whole offset from the start, not just the arc. With a random deviation of
// 0.2 and a deviation curve that ends at 1, the path ends 1.2 times as far away, so a curve ending
// at 0 is needed to meet the target.
Vector3 EffectProjectileController::GetPointNew(const Vector3& p0, const Vector3& p1, float t) const {
  const auto spread = 1 + _deviationRandom * _deviationCurve.Evaluate(t);
  const auto height = (_root ? _root->GetTransform()->LocalScale().x : 1) * _amplitudeX.Evaluate(t);
  const auto direction = DirectionOf(_target->Position() - _emitter->Position());
  // This points downwards, which is why it is subtracted: for a flight along x it is (0, -1, 0).
  // It shrinks as the flight gets steeper, and a vertical one has no arc.
  const auto lift = Cross(Cross(kVectorUp, direction), direction);
  return p0 + ((p1 - p0) * _direction.Evaluate(t) - lift * height) * spread;
}

// Compares with where the transform is now, so it has to be moved to this progress beforehand.
Vector3 EffectProjectileController::GetVectorUp(float progress) const {
  return UpFor(PointAt(progress + kLookAhead).x - _cachedTransform->Position().x);
}

float EffectProjectileController::GetLength() const {
  float length = 0;
  for (std::size_t i = 1; i < _points.size(); ++i) length += Distance(_points[i - 1], _points[i]);
  return length;
}

// Red is 0.5 for a segment as long as the path length divided by _curveSteps. At a scale of 1, one
// half as long gives 0. The path must have been sampled.
Color EffectProjectileController::GetColor(const Vector3& p0, const Vector3& p1) const {
  return {0.5f - _curveColorScale * (1 - Distance(p0, p1) / (GetLength() / static_cast<float>(_curveSteps))), 0, 0, 1};
}

void EffectProjectileController::Visit(Fields& fields) {
  fields("_tintFX", _tintFX);
  fields("_root", _root);
  fields("_fxRoot", _fxRoot);
  fields("_fxTrail", _fxTrail);
  fields("_fxParticles", _fxParticles);
  fields("_fxUI", _fxUI);
  fields("_tileMaterial", _tileMaterial);
  fields("_effectProjectileMeshCreator", _effectProjectileMeshCreator);
  fields("_animator", _animator);
  fields("_emitter", _emitter);
  fields("_target", _target);
  fields("_cachedTransform", _cachedTransform);
  fields("_lookAt", _lookAt);
  fields("_delay", _delay);
  fields("_time", _time);
  fields("_delayToLookAt", _delayToLookAt);
  fields("_delayPower", _delayPower);
  fields("_direction", _direction);
  fields("_amplitudeX", _amplitudeX);
  fields("_scale", _scale);
  fields("_deviationCurve", _deviationCurve);
  fields("_deviation", _deviation);
  fields("_curveSteps", _curveSteps);
  fields("_curveColorScale", _curveColorScale);
}

void EffectProjectileController::Validate() {
  if (!_cachedTransform) _cachedTransform = GetTransform();
}

void EffectProjectileController::OnFirstFrame() {
  if (!HasEnds() || _token.IsCancelled()) return;
  _deviationRandom = Random::Between(-_deviation, _deviationRandom);
  _rotationStart = _cachedTransform->Rotation();
  _cachedTransform->LookAt(PointAt(kLookAhead), GetVectorUp(0));
  // Turning towards the start of the path and back again yields the inverse of that first view.
  // UpdateProjectile multiplies by it, so turns during the flight are relative to the initial
  // direction.
  _rotationOffset = _cachedTransform->Rotation().Inverse();
  _cachedTransform->SetRotation(_rotationStart);
  RefreshPoints();
}

void EffectProjectileController::OnEnable() {
  _shaderProgress = 0;
  _hasArrived = false;
  _rotationStart = _cachedTransform->Rotation();
  if (!HasEnds() || _token.IsCancelled()) return;
  // Chosen before the path is sampled, so that the ribbon gets the same deviation as the flight.
  _deviationRandom = Random::Between(-_deviation, _deviation);
  RefreshPoints();
  // Has to precede ShowTrail, which asks the creator for the mesh again, this time relative to the
  // trail's position.
  if (_effectProjectileMeshCreator) _effectProjectileMeshCreator->SetEnabled(true);
  for (const auto& graphic : _fxUI) graphic->SetColor(_tintFX);
  if (_animator) _animator->SetBool(kPlayAnimatorId, true);
  if (_fxTrail) ShowTrail();
  if (_fxParticles) _fxParticles->GetComponent<ParticleSystem>()->Settings.StartColor = _tintFX;
  SetVisible(_fxRoot, true);
}

void EffectProjectileController::OnLateFrame() {
  // A cancelled token is noticed here, so the effect ends with the next late frame and without the
  // callback.
  if (_token.IsCancelled()) return StopAnimation();
  if (!HasEnds()) return;
  if (_material && _shaderProgress <= 1) {
    // Progress reaches 0.5 after _time and 1 after twice that, and it does not wait for _delay. A
    // _time of zero jumps straight to 1.
    _shaderProgress += _time > 0 ? GameTime::Delta() / _time * 0.5f : 1;
    _material->Set(kProgressId, _shaderProgress);
  }
  _lifeTime += GameTime::Delta();
  UpdateProjectile(_lifeTime);
}

void EffectProjectileController::OnDisable() {
  // These two are reset even when an end is gone, so the next flight starts its clock at zero.
  _lifeTime = 0;
  _material = nullptr;
  if (!HasEnds()) return;
  _cachedTransform->SetPosition(_emitter->Position());
  _cachedTransform->SetRotation(_lookAt ? _rotationStart : _emitter->Rotation());
  _cachedTransform->SetLocalScale(kVectorOne * _scale.Evaluate(0));
  if (_effectProjectileMeshCreator) _effectProjectileMeshCreator->SetEnabled(false);
  if (_animator) _animator->SetBool(kPlayAnimatorId, false);
  SetVisible(_fxRoot, false);
}

Vector3 EffectProjectileController::PointAt(float t) const {
  return GetPointNew(_emitter->Position(), _target->Position(), t);
}

void EffectProjectileController::ShowTrail() {
  const auto renderer = _fxTrail->GetComponent<ParticleRenderer>();
  renderer->ParticleMesh = _effectProjectileMeshCreator->GetMesh(_fxTrail->GetTransform()->Position());
  if (!_tileMaterial) return;
  // The copy keeps the tint and progress of this projectile away from others that use the same
  // material. Without a tile material _material stays null, and OnLateFrame skips the progress.
  _material = Material::CopyOf(*_tileMaterial);
  _material->Set(kTintId, _tintFX);
  renderer->SetSharedMaterial(_material.get());
}

// The callback comes last: it may stop the effect, which puts the projectile back.
void EffectProjectileController::UpdateProjectile(float seconds) {
  // With a delay of 3 and a time of 2, t is 0.5 at 4 and exactly 1 from 5 on. The first case also
  // covers a time of zero, where the range is empty.
  const auto t = seconds >= _delay + _time ? 1 : InverseLerp(_delay, _delay + _time, seconds);
  _cachedTransform->SetPosition(PointAt(t));
  // In the last hundredth the point ahead would lie beyond the end, so the last rotation is kept.
  if (t < 1 - kLookAhead && _lookAt) {
    _cachedTransform->LookAt(PointAt(t + kLookAhead), GetVectorUp(t));
    // With the defaults 0.5 and 2, the turn is a quarter done at t = 0.25 and complete from 0.5
    // on.
    const auto blend = _delayToLookAt > 0 ? Clamp01(std::pow(t / _delayToLookAt, _delayPower)) : 1;
    _cachedTransform->SetRotation(Lerp(_rotationStart, _cachedTransform->Rotation() * _rotationOffset, blend));
  }
  _cachedTransform->SetLocalScale(kVectorOne * _scale.Evaluate(t));

  // The flag is set by the first frame that gets to 1, and later frames return here until OnEnable
  // clears it.
  if (t < 1 || std::exchange(_hasArrived, true)) return;
  if (_animator) _animator->SetBool(kPlayAnimatorId, false);
  // Calls a copy, because StopAnimation clears the member while the function may still be running.
  if (const auto onFlyComplete = _onFlyComplete) onFlyComplete();
}

void EffectProjectileMeshCreator::Recalculate(std::span<const Vector3> points, const Vector3& position) {
  Geometry ribbon;
  const auto count = static_cast<std::uint32_t>(points.size());
  // Fewer than two points have no direction and leave the ribbon empty.
  for (std::uint32_t i = 0; i < count && count >= 2; ++i) {
    // Uses both neighbours, or the point itself at either end. Raising i to at least 1 keeps the
    // unsigned index from wrapping.
    const auto tangent = DirectionOf(points[std::min(i + 1, count - 1)] - points[std::max(i, 1u) - 1]);
    const auto u = static_cast<float>(i) / static_cast<float>(count - 1);
    // Flipping the up vector with the direction along x keeps the edges on their sides: both +x
    // and -x give +z before the roll.
    const auto side = Quaternion::FromAxis(tangent, _roll) * DirectionOf(Cross(tangent, UpFor(tangent.x))) *
                      (_profile.Evaluate(u) * _profileMult);
    ribbon.vertices.push_back({.position = points[i] - position + side, .uv = {u * _textureUTiling, 0, 0}});
    ribbon.vertices.push_back({.position = points[i] - position - side, .uv = {u * _textureUTiling, 1, 0}});
    if (const auto at = 2 * i; i + 1 < count)
      ribbon.indices.insert(ribbon.indices.end(), {at, at + 2, at + 1, at + 1, at + 2, at + 3});
  }
  // An existing mesh is refilled rather than replaced, so references handed out earlier stay
  // valid.
  if (!_mesh) _mesh = New<Mesh>("trail");
  _mesh->Set(std::move(ribbon));
}

// Has the controller sample its path anew. The creator keeps ownership, so the result is gone once
// it is disabled.
Ref<Mesh> EffectProjectileMeshCreator::GetMesh(const Vector3& position) {
  Recalculate(_projectileController->GetPointsArray(), position);
  return _mesh.get();
}

void EffectProjectileMeshCreator::Visit(Fields& fields) {
  fields("_projectileController", _projectileController);
  fields("_roll", _roll);
  fields("_profile", _profile);
  fields("_profileMult", _profileMult);
  fields("_textureUTiling", _textureUTiling);
}

}  // namespace game::effects
