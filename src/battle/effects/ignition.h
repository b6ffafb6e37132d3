// Glows that are laid over a model for a while: a burning soldier, a captured house.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "battle/effects/vfx.h"
#include "platform/core/event.h"
#include "simulation/buffs/effect.h"

namespace game {
class Material;
class MeshRenderer;
}  // namespace game

namespace game::effects {

// Appends a copy of its material to the meshes of a target, fades it in, holds it, fades it out and takes it off.
class ExtraMaterialDecorator final : public Component {
 public:
  void SetTarget(Ref<Transform> parent);
  // Returns the seconds until it has ended. One that is past its fade-in goes on at full strength.
  float Play();
  // Before the fade-out, `false` begins it in place of hiding at once.
  void SetActive(bool active);

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;
  void OnDisable() override;

 private:
  void AddMaterial();
  void RemoveMaterial();
  void AddEmitter();
  void Reset();

  std::vector<std::string> _excludeRenderersName;
  ParticleSystems _particleSystems;
  int _emitterMeshFromRenderers = 0;
  Ref<Material> _illuminatingMeshMaterial;
  float _fadeStartDuration = 0.5f;
  float _fadeFinishDuration = 0.5f;
  float _duration = 1;
  float _delay = 0;
  float _fadeStart = 1;
  float _fadeEnd = 0;

  Ref<Transform> _root;
  std::vector<Ref<MeshRenderer>> _renderers;
  std::shared_ptr<Material> _illuminatingMeshMaterialInstance;
  float _delayStep = 0;
  float _step = 0;      // seconds since the fade-in began
  float _fadeStep = 0;  // how far the fade-out has come, from 0 to 1
  bool _materialAdded = false;
};

class Ignition final : public PoolVFX {
 public:
  // Raised in every frame after the glow has ended, until the holder gives the effect back.
  Event<> IsFinished;

  void SetEffectType(simulation::EffectType type);
  void SetTarget(Ref<Transform> go) { Current().SetTarget(go); }
  void Play() override;

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  ExtraMaterialDecorator& Current();

  Ref<ExtraMaterialDecorator> _burningEffect;
  Ref<ExtraMaterialDecorator> _thermiteMixtureEffect;
  Ref<ExtraMaterialDecorator> _current;
  double _endTime = 0;
};

}  // namespace game::effects
