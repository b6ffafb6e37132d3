// The view of one weapon entity: it turns the turret, flashes at the muzzle and plays the weapon's sounds.
#pragma once

#include <vector>

#include "battle/views/entity_events.h"
#include "platform/scene/math.h"
#include "simulation/combat/events.h"
#include "simulation/weapons/turret.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"

namespace game {
class ParticleSystem;
class WeaponAudioComposition;
}  // namespace game
namespace game::effects {
class Muzzle;
}

namespace game::views {

class GameplayObjectView;
class TankAnimationController;
class UnitFireRange;

// Is told the turret's own yaw, in [0, 360), in each frame.
class BaseWeaponViewDepender : public Component {
 public:
  virtual void UpdateView(float angle) = 0;
};

// A weapon whose owner the local player's team doesn't see shows nothing.
class WeaponView : public Component {
 public:
  int Index = 0;  // in the weapon list of a building

  void Set(Session& game, EntityRef weapon);
  virtual void UnSet();

  EntityRef Entity() const { return _entityRef; }
  const simulation::WeaponData* Conf() const { return _conf; }
  simulation::WeaponStats Stats() const;

  void Visit(Fields& fields) override;

 protected:
  virtual void Initialize();  // listens to the weapon's events
  virtual void OnFire() {}
  virtual void UpdateInternal(const Frame& /*frame*/, const simulation::Weapon& /*weapon*/) {}

  void OnLateFrame() final;

  bool IsSeen() const;
  // A flash at the next fire point, for the caller to play; null when there is none to be seen.
  Ref<effects::Muzzle> GetMuzzle();
  float GetTurretOrientation() const;

  Ref<WeaponAudioComposition> _audio;
  EntityEvents _events{this};

 private:
  bool ReadState(const Frame& frame);  // false while the weapon has none
  void TurnTurret();
  void OnFireSim(const simulation::EventOnWeaponFire& event);
  void OnReloadStart(const simulation::EventOnWeaponReloadStart& event);
  void OnReloadFinish(const simulation::EventOnWeaponReloadFinish& event);

  float _defaultYAngle = 0;
  Ref<Transform> _turretBase;
  Ref<Transform> _turretBarrels;
  std::vector<Ref<Transform>> _firePoints;  // used in turn
  Ref<effects::Muzzle> _muzzle;
  bool _spawnMuzzleGlobal = false;
  std::vector<Ref<BaseWeaponViewDepender>> _viewDependers;

  // The turret's yaw on its parent, and the barrel's pitch.
  struct Aim {
    Quaternion turret;
    float barrel = 0;
  };

  Session* _game = nullptr;
  EntityRef _entityRef;
  Ref<GameplayObjectView> _owner;
  Ref<Transform> _hull;  // the owner's
  const simulation::WeaponData* _conf = nullptr;
  std::size_t _nextFirePoint = 0;
  std::int32_t _tick = -1;
  Aim _aimBefore, _aimNow;  // at the last two ticks
};

class CannonView final : public WeaponView {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnFire() override;

 private:
  Ref<TankAnimationController> _animator;
};

// Flashes and sends a tracer for each bullet that lands.
class SmallArmsView : public WeaponView {
 protected:
  void Initialize() override;

 private:
  void OnHit(const simulation::EventOnSmallArmsHit& event);
};

class MachinegunView final : public SmallArmsView {};
class RifleView final : public SmallArmsView {};
class Grw34View final : public WeaponView {};

class FlamethrowerView final : public WeaponView {
 public:
  void UnSet() override;

  void Visit(Fields& fields) override;

 protected:
  void Initialize() override { SetFiring(false); }
  void UpdateInternal(const Frame& frame, const simulation::Weapon& weapon) override;

 private:
  void SetFiring(bool isFiring);

  Ref<ParticleSystem> _fireEffect;
  bool _lastFiringStatus = false;
};

// Binds the weapon views of a building's model to the building's weapons, and shows their range.
class WeaponOwnerView final : public Component {
 public:
  void Initialize(Session& game, EntityRef owner);
  void DeinitWeaponsViews();
  void SetActiveFireRangeView(bool isVisible);

  void Visit(Fields& fields) override;

 private:
  void OnWeaponsChanged(const simulation::EventOnDamagerWeaponsChanged& event);
  void BindWeapons(Session& game, EntityRef owner);

  Ref<UnitFireRange> _unitFireRange;
  EntityEvents _events{this};
  std::vector<Ref<WeaponView>> _views;
};

}  // namespace game::views
