// Explosions, and how one is chosen: by what was hit, or at random from tagged variants.
#pragma once

#include <string_view>
#include <vector>

#include "battle/effects/vfx.h"
#include "framework/scene/scene_extensions.h"
#include "platform/lockstep/values.h"
#include "platform/scene/math.h"
#include "simulation/combat/damageable.h"

namespace game {
class SoundEmitter;
}

namespace game::effects {

struct HitInfo {
  simulation::ColliderTag ColliderTag{};
  Vector3 Target;
  lockstep::EntityRef Entity;
};

struct ProjectileHitInfo {
  bool showAOE = false;
  float radius = 0;  // of the damage
};

class Explosion : public PlayableParticlesVFX {
 public:
  // Takes one of the template from the pool and sets it off at the position. Null without a template or a pool.
  static Ref<Explosion> Spawn(Ref<Explosion> original, const Vector3& position, const ProjectileHitInfo& info = {});

  // Restarts the clock and places the crater. Shake and sound follow once, later in the frame and at the place where it
  // stands then, since the pool activates it before it is placed.
  void Activate() override;
  void SetAOE(const ProjectileHitInfo& info);
  void UpdateCrater();

  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  Ref<ParticleSystem> _crater;
  bool _shake = true;
  Ref<SoundEmitter> _emitter;
  Ref<Transform> _aoeIndicator;
  bool _isJustActivated = false;
};

// Any of the templates may be missing.
class CollisionExplosion {
 public:
  void Show(const HitInfo& hitInfo, const ProjectileHitInfo& projectileHitInfo, bool isRicochet) const;
  void Visit(Fields& fields);

 private:
  Ref<Explosion> TemplateFor(simulation::ColliderTag tag) const;

  Ref<Explosion> _terrainExplosion;
  Ref<Explosion> _buildingExplosion;
  Ref<Explosion> _humanExplosion;
  Ref<Explosion> _vehicleExplosion;
  Ref<Explosion> _ricochetExplosion;
};

struct VFXReference {
  TagName tag;
  std::vector<Ref<Explosion>> effectList;
  bool isDefault = true;

  Ref<Explosion> GetEffect() const;  // any one of the list
  void Visit(Fields& fields);
};

// An asset of variants.
class VFXContainer {
 public:
  float chanceToSpawn = 1;

  // Null when there is none.
  const VFXReference* GetVfxDefaultReference() const;
  const VFXReference* GetVfxReference(std::string_view tag) const;  // the default one for a tag that none has
  Ref<Explosion> GetEffect(std::string_view tag) const;

  // Sets off a variant with its up axis along the normal.
  static void SpawnEffect(const VFXContainer& container, std::string_view tag, const Vector3& position,
                          const Vector3& normal);

  void Visit(Fields& fields);

 private:
  std::vector<VFXReference> _vfxReferences;
};

}  // namespace game::effects
