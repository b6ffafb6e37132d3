// Fire and exhaust of vehicles.
#pragma once

#include <vector>

#include "battle/effects/vfx.h"

namespace game::effects {

// Stops by itself once it has burnt for its lifetime, which begins anew at every hand-out.
class Fire final : public PlayablePoolVFX {
 public:
  float LifeTime = 30;

  void Activate() override;
  void Play() override;
  void Stop() override;
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  float _burntTime = 0;
  bool _isPlaying = false;
};

class Smoke final : public PlayablePoolVFX {
 public:
  // The one whose rate the vehicle drives; by default the first.
  Ref<ParticleSystem> SmokeMainParticleSystem() const { return _smokeMainParticleSystem; }
  void Visit(Fields& fields) override;

 protected:
  void Validate() override;

 private:
  Ref<ParticleSystem> _smokeMainParticleSystem;
};

// The fires on a wreck, one at each of its fire points.
class VehicleFire final : public Component {
 public:
  void CreateFires(bool isEnabled);
  void UpdateFires(bool isEnabled);
  void RemoveFires();

  void Visit(Fields& fields) override;

 private:
  Ref<PlayablePoolVFX> _fireReference;
  std::vector<Ref<Transform>> _firePoints;
  std::vector<Ref<PlayablePoolVFX>> _fires;
};

}  // namespace game::effects
