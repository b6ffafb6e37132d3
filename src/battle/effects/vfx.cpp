/*
 * Starts and stops groups of particle systems and returns pooled effects when their time is up.
 * Validate fills the lists that the other methods walk through. For the effects that release
 * themselves, Activate sets an end time, Play sets it anew from the systems' durations, and
 * OnFrame compares it with the clock. Two separate components follow: one plays a random choice of
 * systems, the other fits particle counts to the scale.
 */
#include "battle/effects/vfx.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "platform/core/random.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/particle_system.h"

namespace game::effects {
namespace {

const LoggerOf<AutoReleasePlayablePoolVFX> s_log;

// In a template nothing is active in the hierarchy, so this goes by each object's own switch.
void Collect(const Transform& transform, ParticleSystems& systems) {
  // An object's own system comes before those of its children, which matters because the first in
  // the list can serve as the main one. An inactive child is left out with everything below it.
  if (const auto system = transform.GetComponent<ParticleSystem>()) systems.push_back(system);
  for (const auto* const child : transform.ChildList())
    if (child->GetGameObject()->IsActive()) Collect(*child, systems);
}

}  // namespace

void FindParticleSystems(const SceneObject& object, ParticleSystems& systems) {
  // A list that is already filled stays as it is, so validating again adds no duplicates.
  if (systems.empty()) Collect(*object.GetTransform(), systems);
}

void VFX::Stop() {
  for (const auto& system : _particleSystems) system->Stop();
}

void VFX::Play() {
  for (const auto& system : _particleSystems) system->Play();
}

void VFX::Pause() {
  for (const auto& system : _particleSystems) system->Pause();
}

void VFX::SetActive(bool value) {
  // Goes by the pairs made in OnWake, so it does nothing before that. A system without a renderer
  // is still played or paused.
  for (const auto& [system, renderer] : _renderers) {
    value ? system->Play() : system->Pause();
    if (renderer) renderer->SetEnabled(value);
  }
}

void VFX::Visit(Fields& fields) { fields("_particleSystems", _particleSystems); }
void VFX::Validate() { FindParticleSystems(*this, _particleSystems); }

void VFX::OnWake() {
  for (const auto& system : _particleSystems) _renderers.emplace_back(system, system->GetComponent<ParticleRenderer>());
}

void RadiowaveVFX::Visit(Fields& fields) {
  VFX::Visit(fields);
  fields("durationInSec", durationInSec);
}

void PlayablePoolVFX::Play() {
  for (const auto& system : _particleSystems) system->Play();
}

void PlayablePoolVFX::Stop() {
  for (const auto& system : _particleSystems) system->Stop();
}

void PlayablePoolVFX::Visit(Fields& fields) { fields("_particleSystems", _particleSystems); }
void PlayablePoolVFX::Validate() { FindParticleSystems(*this, _particleSystems); }

void AutoReleasePlayablePoolVFX::Activate() {
  // Without systems the end time stays as it was, 0 on a new object, so OnFrame releases the
  // effect at once.
  if (_particleSystems.empty())
    s_log.Error("Particle system is not initialised: {0}", Name());
  else
    _endTime = GameTime::Now() + _particleSystems.front()->Settings.Duration;
}

void AutoReleasePlayablePoolVFX::Play() {
  for (const auto& system : _particleSystems) {
    system->Restart();
    // The end only ever moves later here. Systems of 1 and 5 seconds keep the effect for 5
    // seconds, in whichever order they are listed.
    _endTime = std::max(_endTime, GameTime::Now() + system->Settings.Duration);
  }
}

void AutoReleasePlayablePoolVFX::Stop() {
  for (const auto& system : _particleSystems) system->Stop();
}

void AutoReleasePlayablePoolVFX::Release() {
  // The hook runs before the pool gets the object back, so a derived class can still tidy up.
  OnParticleRelease();
  GameObjectPool::Release(this, true);
}

void AutoReleasePlayablePoolVFX::Visit(Fields& fields) { fields("_particleSystems", _particleSystems); }
void AutoReleasePlayablePoolVFX::Validate() { FindParticleSystems(*this, _particleSystems); }

void AutoReleasePlayablePoolVFX::OnFrame() {
  if (GameTime::Now() >= _endTime) Release();
}

void PlayableParticlesVFX::Activate() { EndTime = GameTime::Now() + duration; }

void PlayableParticlesVFX::Play() {
  _particleSystem->Restart();
  // Replaces the end set by Activate, even with an earlier one: with a `duration` of 1.5 and a
  // system of 1 second, the effect ends 1 second after Play.
  EndTime = GameTime::Now() + _particleSystem->Settings.Duration;
}

Task<bool> PlayableParticlesVFX::WaitForExtremum(CancellationToken cancellationToken) {
  try {
    // Cancelling becomes a result, so callers need not catch it; other exceptions pass through. No
    // member is read after the wait, so the effect may be back in the pool by then.
    co_await Delay(std::chrono::milliseconds(_vfxExtremumTimeMs), std::move(cancellationToken));
  } catch (const OperationCancelledException&) {
    co_return true;
  }
  co_return false;
}

void PlayableParticlesVFX::Release() {
  OnParticleRelease();
  GameObjectPool::Release(this, true);
}

void PlayableParticlesVFX::Visit(Fields& fields) {
  fields("_particleSystem", _particleSystem);
  fields("duration", duration);
  fields("_vfxExtremumTimeMs", _vfxExtremumTimeMs);
}

void PlayableParticlesVFX::Validate() {
  if (!_particleSystem) _particleSystem = GetComponentInChildren<ParticleSystem>(true);
}

void PlayableParticlesVFX::OnFrame() {
  if (GameTime::Now() >= EndTime) Release();
}

void RandomPlayVFX::Visit(Fields& fields) {
  fields("particles", particles);
  fields("particleAmount", particleAmount);
}

void RandomPlayVFX::OnFirstFrame() {
  const auto count = static_cast<int>(particles.size());
  for (int i = 0; i < count - 1; ++i) {
    // Swaps each place but the last with a later one, so the front of the list becomes a random
    // choice without repeats. The last but one has a single partner left and needs no draw. Lists
    // of one or none skip the loop.
    const auto other = i + 1 == count - 1 ? count - 1 : Random::Between(i + 1, count - 1);
    std::iter_swap(particles.begin() + i, particles.begin() + other);
  }
  // An amount above the number of objects plays them all.
  for (int i = 0; i < std::min(particleAmount, count); ++i)
    particles[static_cast<std::size_t>(i)]->GetComponent<ParticleSystem>()->Play();
}

void EffectParticleRateFromScale::Visit(Fields& fields) {
  fields("_startParticleSystem", _startParticleSystem);
  fields("_loopParticleSystem", _loopParticleSystem);
  fields("_scaleToBurstMultiplier", _scaleToBurstMultiplier);
  fields("_scaleToRateMultiplier", _scaleToRateMultiplier);
}

void EffectParticleRateFromScale::OnEnable() {
  // Read on enabling, and from x alone, so a later change of scale has no effect until the next
  // time.
  const auto scale = GetTransform()->LocalScale().x;
  // The cast drops the fraction: with a multiplier of 0.25, a scale of 10 bursts 2 particles and a
  // scale of 3 none. The rate below keeps its fraction.
  if (_startParticleSystem)
    _startParticleSystem->Settings.Bursts = {{0, static_cast<int>(scale * _scaleToBurstMultiplier)}};
  if (_loopParticleSystem) _loopParticleSystem->Settings.Rate = scale * _scaleToRateMultiplier;
}

}  // namespace game::effects
