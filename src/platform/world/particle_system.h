// Smoke, fire, sparks and dust: many small pictures that are born, move and fade.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/animation/curve.h"
#include "platform/core/event.h"
#include "platform/world/gradient.h"
#include "platform/world/mesh.h"
#include "platform/world/object_renderer.h"
#include "platform/world/sprite_sheet.h"

namespace game {

// A number, or two between which one is drawn. In data: 1.5 or "1..2".
struct FloatRange {
  float min = 0;
  float max = 0;

  FloatRange(float value = 0) : min(value), max(value) {}  // NOLINT: a number is a range
  FloatRange(float lowest, float highest) : min(lowest), max(highest) {}
  float Draw() const;
  bool operator==(const FloatRange&) const = default;
  static FloatRange Parse(std::string_view text);
};
std::string ToString(const FloatRange& range);

// Where particles are born, and where they fly.
enum class EmitterShape : std::uint8_t {
  Cone,    // from a disc of the radius along z, spreading by the angle
  Column,  // the same along y
  Sphere,  // outwards
  Dome,    // outwards and up
  Ring,    // on the circle, flying outwards
  Box,     // anywhere within the box, flying up
};

enum class ParticleFacing : std::uint8_t { Camera, Ground, Velocity };
enum class SimulationSpace : std::uint8_t { Local, World };

struct ParticleBurst {
  float time = 0;
  int count = 0;
  void Visit(Fields& fields);
};

// All may be changed at any time. In data they are the system's own fields, with a small first letter.
struct ParticleSettings {
  float Duration = 1;
  float Delay = 0;
  bool Loop = false;
  bool Prewarm = false;  // a looping system begins as if it had run for a lifetime
  bool PlayOnActivation = true;
  SimulationSpace Space = SimulationSpace::World;
  float SimulationSpeed = 1;
  int MaxParticles = 300;

  float Rate = 0;  // a second
  std::vector<ParticleBurst> Bursts;
  EmitterShape Shape = EmitterShape::Column;
  float Radius = 0;
  float Angle = 0;
  Vector3 Box{1, 1, 1};

  FloatRange Lifetime = 1;
  FloatRange Speed = 0;
  float SpeedMultiplier = 1;
  FloatRange Size = 1;  // across, in metres
  FloatRange Rotation = 0;
  FloatRange Spin = 0;  // degrees a second
  Color StartColor;
  FloatRange Brightness = 1;

  float Gravity = 0;  // metres a second squared; below 0 it lifts
  float Drag = 0;
  Vector3 Wind;  // metres a second, in the world
  Gradient ColorOverLifetime;
  AnimationCurve SizeOverLifetime;  // without keys the size stays

  WorldSprite Sprite = WorldSprite::Puff;
  ParticleFacing Facing = ParticleFacing::Camera;
  float Stretch = 3;  // the length, in sizes, of those that face along their velocity
  float Glow = 0;     // from 0, which covers what is behind, to 1, which only adds light
  float Nearer = 0;   // is sorted as if it stood so many metres nearer to the camera

  void Visit(Fields& fields);
};

struct Particle {
  Vector3 position;
  Vector3 velocity;
  float age = 0;
  float lifetime = 1;
  float size = 1;
  float rotation = 0;
  float spin = 0;
  Color32 startColor;
  bool isOther = false;  // takes the second picture where a sprite has two
};

class ParticleSystem;

// Draws the particles of the system beside it: as pictures, or as its mesh when it has one and a material.
class ParticleRenderer final : public ObjectRenderer {
 public:
  Ref<Mesh> ParticleMesh;

 protected:
  bool Draw(WorldPicture& picture) override;

 private:
  Ref<ParticleSystem> _system;
};

// Activating its object plays it from the beginning, unless the settings say otherwise; deactivating stops and clears.
class ParticleSystem final : public Component {
 public:
  using Needs = Components<ParticleRenderer>;

  ParticleSettings Settings;
  Ref<ObjectRenderer> ShapeRenderer;                   // when set, particles are born within its bounds
  Event<> Stopped;                                     // it has stopped emitting and its last particle has died
  std::function<void(std::span<Particle>)> UpdateJob;  // runs in each step, before the particles move

  // These act on the systems below it too.
  void Play();  // goes on when it is paused
  void Stop();  // living particles finish
  void Pause();
  void Clear();
  void Restart();

  bool IsPlaying() const { return _state == State::Playing; }
  float Time() const { return _time; }
  std::span<Particle> Particles() { return _particles; }

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;
  void OnAnimationFrame() override;

 private:
  enum class State : std::uint8_t { Stopped, Playing, Finishing };

  template <class Function>
  void ForTree(Function function);
  void PlayOwn();
  void Step(float seconds);
  void Move(float seconds);
  void EmitUntil(float time);
  void Emit(int count);

  std::vector<Particle> _particles;
  State _state = State::Stopped;
  bool _isPaused = false;
  bool _needsPrewarm = false;
  float _time = 0;
  float _owed = 0;  // the part of a particle that the rate has added up to
};

}  // namespace game
