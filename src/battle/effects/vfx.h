// Groups of particle systems, as views start and stop them. Where a template lists no systems, an effect takes all that
// are active at and below its object.
#pragma once

#include <utility>
#include <vector>

#include "framework/pools/game_object_pool.h"
#include "platform/tasks/task.h"

namespace game {
class ParticleRenderer;
class ParticleSystem;
}  // namespace game

namespace game::effects {

using ParticleSystems = std::vector<Ref<ParticleSystem>>;

// Fills an empty list with the active systems at and below the object.
void FindParticleSystems(const SceneObject& object, ParticleSystems& systems);

// An effect that lives inside a view's own template.
class VFX : public Component {
 public:
  virtual void Stop();
  virtual void Play();
  virtual void Pause();
  // Plays and shows the systems, or pauses and hides them. The object stays active.
  virtual void SetActive(bool value);

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;
  void OnWake() override;

  ParticleSystems _particleSystems;

 private:
  std::vector<std::pair<Ref<ParticleSystem>, Ref<ParticleRenderer>>> _renderers;
};

// The waves from a capture point at the end of a battle. They run by themselves from the moment they are made.
class RadiowaveVFX final : public VFX {
 public:
  float durationInSec = 5.5f;

  void Play() override {}
  void Visit(Fields& fields) override;
};

class PoolVFX : public PoolGameObject {
 public:
  virtual void Play() = 0;
};

// Its holder gives it back to the pool.
class PlayablePoolVFX : public PoolVFX {
 public:
  void Play() override;
  virtual void Stop();

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;

  ParticleSystems _particleSystems;
};

// Gives itself back after its first system's duration; once it is played, after the longest.
class AutoReleasePlayablePoolVFX : public PoolVFX {
 public:
  void Activate() override;
  void Play() override;
  virtual void Stop();
  virtual void Release();

  void Visit(Fields& fields) override;

 protected:
  virtual void OnParticleRelease() {}
  void Validate() override;
  void OnFrame() override;

  ParticleSystems _particleSystems;

 private:
  double _endTime = 0;
};

// Gives itself back `duration` seconds after it was activated; once it is played, after its main system's duration.
class PlayableParticlesVFX : public PoolVFX {
 public:
  float duration = 1.5f;

  void Activate() override;
  void Play() override;
  // Waits until the effect is at its fullest. The result says whether the wait was cancelled.
  Task<bool> WaitForExtremum(CancellationToken cancellationToken);
  void Release();

  void Visit(Fields& fields) override;

 protected:
  virtual void OnParticleRelease() {}
  void Validate() override;
  void OnFrame() override;

  Ref<ParticleSystem> _particleSystem;
  double EndTime = 0;

 private:
  int _vfxExtremumTimeMs = 0;
};

// Plays some of its objects' systems, chosen at random, when it first starts.
class RandomPlayVFX final : public Component {
 public:
  std::vector<Ref<GameObject>> particles;
  int particleAmount = 3;

  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;
};

// Makes the number of particles follow the size of the effect.
class EffectParticleRateFromScale final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;

 private:
  Ref<ParticleSystem> _startParticleSystem;
  Ref<ParticleSystem> _loopParticleSystem;
  float _scaleToBurstMultiplier = 0.25f;
  float _scaleToRateMultiplier = 0.25f;
};

}  // namespace game::effects
