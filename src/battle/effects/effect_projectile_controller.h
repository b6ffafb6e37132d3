// A decorative projectile that flies along an arc, with a ribbon over its whole path that is revealed behind it.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "platform/animation/curve.h"
#include "platform/scene/component.h"
#include "platform/scene/math.h"

namespace game {
class Animator;
class Graphic;
class Material;
class Mesh;
}  // namespace game

namespace game::effects {

class EffectProjectileMeshCreator;

// Flies while it is enabled, so a template has it disabled.
class EffectProjectileController final : public Component {
 public:
  // The callback runs once, on arrival. Cancelling the token stops the effect.
  void PlayAnimation(std::function<void()> onFlyComplete, CancellationToken token);
  void StopAnimation();
  void SetTarget(Ref<Transform> target) { _target = target; }
  void SetEffectColor(const Color& color) { _tintFX = color; }  // for the next flight

  void RefreshPoints();
  const std::vector<Vector3>& GetPointsArray();  // samples the path anew
  Vector3 GetPointNew(const Vector3& p0, const Vector3& p1, float t) const;
  Vector3 GetVectorUp(float progress) const;
  float GetLength() const;  // of the sampled path
  Color GetColor(const Vector3& p0, const Vector3& p1) const;

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;
  void OnFirstFrame() override;
  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;

 private:
  bool HasEnds() const { return _emitter && _target; }
  Vector3 PointAt(float t) const;
  void ShowTrail();
  void UpdateProjectile(float seconds);

  Color _tintFX{0, 0, 0, 0};
  Ref<GameObject> _root;  // its scale along x scales the arc's height
  Ref<GameObject> _fxRoot;
  Ref<GameObject> _fxTrail;
  Ref<GameObject> _fxParticles;
  std::vector<Ref<Graphic>> _fxUI;
  Ref<Material> _tileMaterial;
  Ref<EffectProjectileMeshCreator> _effectProjectileMeshCreator;
  Ref<Animator> _animator;
  Ref<Transform> _emitter;
  Ref<Transform> _target;
  Ref<Transform> _cachedTransform;  // what is moved; by default its own
  bool _lookAt = false;
  float _delay = 0;
  float _time = 1;
  float _delayToLookAt = 0.5f;
  float _delayPower = 2;
  AnimationCurve _direction{{{0, 1}, {1, 1}}};
  AnimationCurve _amplitudeX{{{0, 1}, {1, 1}}};
  AnimationCurve _scale{{{0, 1}, {1, 1}}};
  AnimationCurve _deviationCurve{{{0, 1}, {1, 1}}};
  float _deviation = 0;
  int _curveSteps = 30;
  float _curveColorScale = 1;

  std::vector<Vector3> _points;
  float _shaderProgress = 0;
  float _deviationRandom = 0;
  float _lifeTime = 0;
  bool _hasArrived = false;
  Quaternion _rotationOffset;
  Quaternion _rotationStart;
  std::shared_ptr<Material> _material;
  CancellationToken _token;
  std::function<void()> _onFlyComplete;
};

// Keeps the ribbon's mesh while it is enabled.
class EffectProjectileMeshCreator final : public Component {
 public:
  void Recalculate(std::span<const Vector3> points, const Vector3& position);  // vertices are relative to the position
  Ref<Mesh> GetMesh(const Vector3& position);

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override { GetMesh({}); }
  void OnDisable() override { _mesh = nullptr; }

 private:
  Ref<EffectProjectileController> _projectileController;
  float _roll = 0;
  AnimationCurve _profile{{{0, 1}, {1, 1}}};
  float _profileMult = 1;
  float _textureUTiling = 1;
  std::shared_ptr<Mesh> _mesh;
};

}  // namespace game::effects
