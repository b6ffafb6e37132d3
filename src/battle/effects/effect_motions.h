// Components that move an effect by themselves: in the wind, on a spring, with other objects.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/animation/curve.h"
#include "platform/scene/component.h"
#include "platform/scene/math.h"

namespace game {
class LineRenderer;
class Material;
}  // namespace game

namespace game::effects {

// A constant or a curve; with a second one, the value lies between the two by `blend`.
struct ParticleValue {
  float constant = 0;
  std::optional<float> constantMax;
  AnimationCurve curve;
  AnimationCurve curveMax;

  float Evaluate(float time, float blend = 1) const;
  void Visit(Fields& fields);
};

// Lets the line beside it rise and wave, like a thread of smoke.
class EffectAnimatorWind final : public Component {
 public:
  Vector3 windDirection;  // in the world
  ParticleValue windWaveX;
  ParticleValue windWaveZ;
  int OrderInLayer = 0;
  Vector3 windDirectionGlobal;  // the same in its own space
  AnimationCurve windPower{{{0, 0}, {1, 1}}};
  float wavePeriod = 16;
  float waveRate = 1;
  float waveAmpl = 4;
  float height = 4;
  float heightExp = 1;
  bool update = true;  // templates have it, and nothing reads it

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;

 private:
  Ref<LineRenderer> _lineRenderer;
};

// Tells the material of the renderer beside it, in "_Position", how far a spring lags behind the object.
class EffectSpring final : public Component {
 public:
  struct SpringVertex {
    Vector3 Position;
    Vector3 velocity;
    void Shake(const Vector3& target, float mass, float stiffness, float damping);
  };

  float Intensity = 1;
  float Mass = 1;
  float stiffness = 1;
  float damping = 0.75f;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnFixedFrame() override;

 private:
  Ref<Material> _material;
  SpringVertex _vertex;
};

// Keeps its object at the mean position of others, and turns it with them or towards something.
class FXConstraint final : public Component {
 public:
  enum class EAxes : std::uint8_t { None = 0, X = 1, Y = 2, Z = 4, All = 7 };
  enum class ERotationType : std::uint8_t { ByObject, LookAtCamera, LookAtObject, World, None };

  std::vector<Ref<Transform>> constraintObjects;  // missing ones count in the mean
  EAxes positionAxes = EAxes::All;
  ERotationType rotationType = ERotationType::ByObject;
  Ref<Transform> lookAtObject;
  bool lockVertical = false;
  bool lockWorldYZero = false;

  bool LookAtCamera() const { return rotationType == ERotationType::LookAtCamera; }
  bool LookAtObject() const { return rotationType == ERotationType::LookAtObject; }

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  void Move();
  void Turn();
  void LookAt(Ref<Transform> target);
};

// Circles around the origin, to show a scene from all sides.
class CameraMovement final : public Component {
 protected:
  void OnFrame() override;
};

}  // namespace game::effects
