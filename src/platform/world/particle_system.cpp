/*
 * Simulates particles on the processor and hands them to the picture as meshes, sprites or ground
 * marks. Once per frame OnAnimationFrame calls Step, which first moves the living particles and
 * then emits new ones for the time that has passed; ParticleRenderer::Draw later reads the same
 * list. A system goes from Stopped to Playing to Finishing, where it emits nothing more, and back
 * to Stopped when its last particle is gone. Play, Stop, Pause and Clear act on the whole tree
 * below the object, while settings, clock and particles belong to each system alone.
 */
#include "platform/world/particle_system.h"

#include <charconv>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/random.h"
#include "platform/scene/transform.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/mesh_renderer.h"
#include "platform/world/world_picture.h"

namespace game {
namespace {

constexpr float kPrewarmStep = 0.1f;
constexpr float kGroundLift = 0.1f;
constexpr int kGroundOrder = -50;  // craters and scorch marks lie under rings

float Chance() { return Random::Between(0.0f, 1.0f); }

Vector3 AnyLevelDirection() {
  const auto angle = Chance() * 360 * kRadiansPerDegree;
  return {std::sin(angle), 0, std::cos(angle)};
}

// Within so many degrees of the y axis.
Vector3 AnyDirectionWithin(float degrees) {
  // Heights drawn evenly spread the directions evenly over the sphere's cap; even angles would
  // crowd them around the axis. For 60 degrees the height lies between 0.5 and 1, for 180 between
  // -1 and 1.
  const auto height = Lerp(std::cos(degrees * kRadiansPerDegree), 1.0f, Chance());
  return AnyLevelDirection() * std::sqrt(std::max(1 - height * height, 0.0f)) + kVectorUp * height;
}

Vector3 AnyPointIn(const Bounds& box) {
  return box.center + Scaled(box.extents, {Chance() * 2 - 1, Chance() * 2 - 1, Chance() * 2 - 1});
}

Ray BirthOf(const ParticleSettings& settings) {
  // The root spreads the points evenly over the area: a chance of 0.25 gives half the radius, and
  // that inner disc is a quarter of the whole.
  const auto onDisc = [&] { return AnyLevelDirection() * (settings.Radius * std::sqrt(Chance())); };
  const auto outwards = [&](const Vector3& direction) {
    return Ray{direction * (settings.Radius * Chance()), direction};
  };
  // Swaps y and z, so that a cone opens along z while the helpers work around y.
  const auto alongZ = [](const Vector3& v) { return Vector3{v.x, v.z, v.y}; };
  switch (settings.Shape) {
    case EmitterShape::Cone: return {alongZ(onDisc()), alongZ(AnyDirectionWithin(settings.Angle))};
    case EmitterShape::Column: return {onDisc(), AnyDirectionWithin(settings.Angle)};
    case EmitterShape::Sphere: return outwards(AnyDirectionWithin(180));
    case EmitterShape::Dome: return outwards(AnyDirectionWithin(90));
    case EmitterShape::Ring: {
      const auto direction = AnyLevelDirection();
      return {direction * settings.Radius, direction};
    }
    // Bounds hold half sizes: a box 4 wide reaches 2 to each side.
    case EmitterShape::Box: return {AnyPointIn({{}, settings.Box / 2}), AnyDirectionWithin(settings.Angle)};
  }
  return {};
}

Color ColorFrom(Color32 color) {
  const auto part = [](std::uint8_t byte) { return static_cast<float>(byte) / 255; };
  return {part(color.r), part(color.g), part(color.b), part(color.a)};
}

float ParseNumber(std::string_view text) {
  float number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The whole text must be used up, so "1.5m" and an empty text are refused.
  if (error != std::errc() || end != text.data() + text.size())
    throw FormatException(Format("\"{0}\" isn't a number.", text));
  return number;
}

}  // namespace

float FloatRange::Draw() const { return min == max ? min : Lerp(min, max, Chance()); }

FloatRange FloatRange::Parse(std::string_view text) {
  // "0.5..2" is a range and "3" a single value. "1.." throws, because its second half is empty.
  const auto dots = text.find("..");
  if (dots == std::string_view::npos) return ParseNumber(text);
  return {ParseNumber(text.substr(0, dots)), ParseNumber(text.substr(dots + 2))};
}

std::string ToString(const FloatRange& range) { return Format("{0}..{1}", range.min, range.max); }

void ParticleBurst::Visit(Fields& fields) {
  fields("time", time);
  fields("count", count);
}

void ParticleSettings::Visit(Fields& fields) {
  fields("duration", Duration);
  fields("delay", Delay);
  fields("loop", Loop);
  fields("prewarm", Prewarm);
  fields("playOnActivation", PlayOnActivation);
  fields("space", Space);
  fields("simulationSpeed", SimulationSpeed);
  fields("maxParticles", MaxParticles);
  fields("rate", Rate);
  fields("bursts", Bursts);
  fields("shape", Shape);
  fields("radius", Radius);
  fields("angle", Angle);
  fields("box", Box);
  fields("lifetime", Lifetime);
  fields("speed", Speed);
  fields("speedMultiplier", SpeedMultiplier);
  fields("size", Size);
  fields("rotation", Rotation);
  fields("spin", Spin);
  fields("startColor", StartColor);
  fields("brightness", Brightness);
  fields("gravity", Gravity);
  fields("drag", Drag);
  fields("wind", Wind);
  fields("colorOverLifetime", ColorOverLifetime);
  fields("sizeOverLifetime", SizeOverLifetime);
  fields("sprite", Sprite);
  fields("facing", Facing);
  fields("stretch", Stretch);
  fields("glow", Glow);
  fields("nearer", Nearer);
}

bool ParticleRenderer::Draw(WorldPicture& picture) {
  if (!_system) _system = GetComponent<ParticleSystem>();
  if (!_system || _system->Particles().empty()) return false;
  const auto& settings = _system->Settings;
  // Local particles are stored in the object's axes and follow it when it moves. World particles
  // got their place and scale at birth, so the matrix is the identity and the scale 1.
  const auto place = settings.Space == SimulationSpace::Local ? GetTransform()->LocalToWorld() : Matrix4();
  const auto scale = Length(place.Column(0));
  const auto tint = Tint();
  auto* const mesh = ParticleMesh.Get();
  const auto* const material = SharedMaterial().Get();

  bool isSeen = false;
  for (const auto& particle : _system->Particles()) {
    // Stays below 1, because Move removes a particle as soon as its age reaches its lifetime.
    const auto part = particle.age / particle.lifetime;
    const auto growth = settings.SizeOverLifetime.Keys().empty() ? 1 : settings.SizeOverLifetime.Evaluate(part);
    const auto size = particle.size * growth * scale;
    const auto position = place.TransformPoint(particle.position);
    // How far the shape reaches from the particle's position for a size of 1. Too small a value
    // would drop particles at the picture's edge while part of them still shows.
    const auto reach = mesh ? Length(mesh->GetBounds().center) + Length(mesh->GetBounds().extents) : settings.Stretch;
    if (!picture.Sees(position, size * std::max(reach, 1.0f))) continue;
    isSeen = true;

    const auto color = tint * ColorFrom(particle.startColor) * settings.ColorOverLifetime.Evaluate(part);
    // A mesh without a material falls through and is drawn as a sprite.
    if (mesh && material) {
      picture.AddSurface({mesh, material, this, Matrix4::FromPlacement(position, {}, kVectorOne * size), color});
      continue;
    }
    const auto packed = SpriteColor(color, settings.Glow);
    const bool isOtherPuff = particle.isOther && settings.Sprite == WorldSprite::Puff;
    WorldPicture::Quad quad{{}, isOtherPuff ? WorldSprite::OtherPuff : settings.Sprite, packed, packed};
    switch (settings.Facing) {
      case ParticleFacing::Camera: quad.corners = picture.FacingCamera(position, size / 2, particle.rotation); break;
      case ParticleFacing::Ground: {
        const auto across = Quaternion::FromAxis(kVectorUp, particle.rotation) * kVectorRight * (size / 2);
        quad.corners = WorldPicture::OnGround(position + kVectorUp * kGroundLift, across, Cross(across, kVectorUp));
        // Marks go into the picture by a call of their own, hence the continue past AddSprite. A
        // sorting order of 10 becomes -40 here.
        picture.AddMark(quad, SortingOrder + kGroundOrder);
        continue;
      }
      case ParticleFacing::Velocity: {
        const auto along = Normalized(place.TransformVector(particle.velocity));
        // At right angles to both the flight and the line to the eye, so the quad turns around its
        // path to show its broad side. Size 0.2 with stretch 5 gives a streak 0.2 wide and 1 long.
        const auto across = Normalized(Cross(picture.Eye() - position, along));
        quad.corners = WorldPicture::OnGround(position, across * (size / 2), along * (size * settings.Stretch / 2));
        break;
      }
    }
    picture.AddSprite(quad, SortingOrder, settings.Nearer);
  }
  return isSeen;
}

template <class Function>
void ParticleSystem::ForTree(Function function) {
  // A lambda can't name itself, so it is passed to itself as an argument. Parents come before
  // their children.
  const auto visit = [&](const auto& self, const Transform& transform) -> void {
    if (const auto system = transform.GetComponent<ParticleSystem>()) function(*system);
    for (const auto* const child : transform.ChildList()) self(self, *child);
  };
  visit(visit, *GetTransform());
}

void ParticleSystem::Play() {
  ForTree([](ParticleSystem& system) { system.PlayOwn(); });
}

void ParticleSystem::PlayOwn() {
  // After a pause, a system that was playing or finishing goes on where it was, with its clock
  // unchanged.
  if (std::exchange(_isPaused, false) && _state != State::Stopped) return;
  if (_state == State::Playing) return;
  _state = State::Playing;
  _time = 0;
  _owed = 0;
  // A system that starts again while old particles still live isn't prewarmed, as that would age
  // them all at once.
  _needsPrewarm = Settings.Loop && Settings.Prewarm && _particles.empty();
}

void ParticleSystem::Stop() {
  ForTree([](ParticleSystem& system) {
    // A paused system would never age its last particles, and so never finish.
    system._isPaused = false;
    if (system._state == State::Playing) system._state = State::Finishing;
  });
}

void ParticleSystem::Pause() {
  ForTree([](ParticleSystem& system) { system._isPaused = true; });
}

void ParticleSystem::Clear() {
  ForTree([](ParticleSystem& system) { system._particles.clear(); });
}

void ParticleSystem::Restart() {
  // Play does nothing to a system that is playing; Stop puts it into Finishing first, so that its
  // clock starts again from zero. Living particles stay.
  Stop();
  Play();
}

void ParticleSystem::Visit(Fields& fields) {
  Settings.Visit(fields);
  fields("shapeRenderer", ShapeRenderer);
}

void ParticleSystem::OnEnable() {
  // Plays this system alone, so a child with PlayOnActivation off stays silent.
  if (Settings.PlayOnActivation) PlayOwn();
}

void ParticleSystem::OnDisable() {
  // Ends at once, without raising the Stopped event.
  _state = State::Stopped;
  _isPaused = false;
  _particles.clear();
}

void ParticleSystem::OnAnimationFrame() {
  if (_state == State::Stopped || _isPaused) return;
  // Simulates one longest lifetime in small steps, so that the first frame already shows particles
  // of many ages. A lifetime of up to 2.5 seconds takes 25 steps.
  if (std::exchange(_needsPrewarm, false))
    for (auto steps = static_cast<int>(Settings.Lifetime.max / kPrewarmStep); steps > 0; --steps) Step(kPrewarmStep);
  Step(GameTime::Delta() * Settings.SimulationSpeed);
  if (_state == State::Finishing && _particles.empty()) {
    // The state is set before the event, so a listener can call Play and start it again.
    _state = State::Stopped;
    Stopped.Raise();
  }
}

// Particles that are born in a step are seen at least once, however long the step is.
void ParticleSystem::Step(float seconds) {
  // Moving comes before emitting, so newborn particles keep age 0 until the next step.
  Move(seconds);
  if (_state != State::Playing) return;
  const auto end = Settings.Delay + Settings.Duration;
  const auto time = _time + seconds;
  EmitUntil(std::min(time, end));
  if (time < end) return;
  if (Settings.Loop && Settings.Duration > 0) {
    // The clock returns to the end of the delay, so later rounds don't wait again. With delay 1
    // and duration 2, a step from 2.9 to 3.2 emits up to 3, then from 1 to 1.2. A step longer than
    // several rounds emits only for the remainder.
    _time = Settings.Delay;
    EmitUntil(Settings.Delay + Repeat(time - end, Settings.Duration));
  } else {
    _state = State::Finishing;
  }
}

void ParticleSystem::Move(float seconds) {
  if (_particles.empty()) return;
  if (UpdateJob) UpdateJob(_particles);
  // Gravity and wind are given in world axes, while local particles move in the object's turned
  // ones.
  const auto toOwn = Settings.Space == SimulationSpace::Local ? GetTransform()->Rotation().Inverse() : Quaternion();
  const auto fall = toOwn * kVectorUp * (-Settings.Gravity * seconds);
  const auto wind = toOwn * Settings.Wind;
  const auto kept = std::exp(-Settings.Drag * seconds);
  // Without drag the formula would divide zero by zero, so the plain time is taken. Drag 2 over
  // 0.5 seconds keeps 0.37 of the velocity and counts as 0.32 seconds of travel.
  const auto slowed = Settings.Drag > 0 ? (1 - kept) / Settings.Drag : seconds;  // exact for a step of any length
  for (auto& particle : _particles) {
    particle.age += seconds;
    // Half the fall gives the mean velocity of the step: velocity 5 and gravity 10 over 0.1
    // seconds move it 0.45 up and leave velocity 4. Wind shifts the position without entering the
    // velocity, so drag doesn't slow it.
    particle.position += (particle.velocity + fall * 0.5f) * slowed + wind * seconds;
    particle.velocity = particle.velocity * kept + fall;
    particle.rotation += particle.spin * seconds;
  }
  std::erase_if(_particles, [](const Particle& particle) { return particle.age >= particle.lifetime; });
}

void ParticleSystem::EmitUntil(float time) {
  const auto from = std::exchange(_time, time) - Settings.Delay;
  const auto to = time - Settings.Delay;
  for (const auto& burst : Settings.Bursts)
    if (burst.time >= from && burst.time < to) Emit(burst.count);
  // Time within the delay owes nothing. The fraction is carried over: at 20 per second, steps of
  // 0.016 owe 0.32 each, so the fourth emits one and keeps 0.28.
  _owed += Settings.Rate * std::max(to - std::max(from, 0.0f), 0.0f);
  const auto whole = std::floor(_owed);
  _owed -= whole;
  Emit(static_cast<int>(whole));
}

void ParticleSystem::Emit(int count) {
  // What exceeds the limit is lost, not put off: with 95 of 100 alive, a burst of 20 gives 5.
  count = std::min(count, Settings.MaxParticles - static_cast<int>(_particles.size()));
  if (count <= 0) return;
  const bool isLocal = Settings.Space == SimulationSpace::Local;
  // Local particles get no scale here, because Draw applies it; doing both would count it twice.
  const auto place = isLocal ? Matrix4() : GetTransform()->LocalToWorld();
  const auto scale = Length(place.Column(0));
  for (; count > 0; --count) {
    const auto birth = BirthOf(Settings);
    auto& particle = _particles.emplace_back();
    particle.position = place.TransformPoint(birth.origin);
    // Takes the place from the renderer's world box but keeps the direction of the shape.
    if (ShapeRenderer) {
      const auto point = AnyPointIn(ShapeRenderer->WorldBounds());
      particle.position = isLocal ? GetTransform()->InverseTransformPoint(point) : point;
    }
    particle.velocity = place.TransformVector(birth.direction) * (Settings.Speed.Draw() * Settings.SpeedMultiplier);
    // Draw divides by the lifetime, so it mustn't be zero.
    particle.lifetime = std::max(Settings.Lifetime.Draw(), 0.001f);
    particle.size = Settings.Size.Draw() * scale;
    particle.rotation = Settings.Rotation.Draw();
    particle.spin = Settings.Spin.Draw();
    const auto brightness = Settings.Brightness.Draw();
    // Brightness leaves the alpha as it is.
    particle.startColor = Color32::From(Settings.StartColor * Color{brightness, brightness, brightness, 1});
    particle.isOther = Chance() < 0.5f;
  }
}

}  // namespace game
