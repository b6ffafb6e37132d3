// Small things that bring the scenes behind the menus to life. They run by themselves.
#pragma once

#include <string>
#include <vector>

#include "battle/effects/vfx.h"
#include "platform/animation/animator.h"
#include "platform/world/ground_mark.h"
#include "platform/world/model.h"
#include "protomodel/cards/common.proto.h"
#include "ui/screens/screen_events.h"

namespace game::hangar {

// Has the look of the player's nation.
class HangarNationLook : public Component {
 public:
  virtual void Init(protomodel::cards::Nation nation) = 0;  // An unknown nation changes nothing.

 protected:
  void OnWake() override;
  void OnEnable() override;

 private:
  Subscription _profileChanges;
};

// Paints a model in the nation's colours.
class HangarNationMaterial final : public HangarNationLook {
 public:
  using Needs = Components<Model>;

  void Init(protomodel::cards::Nation nation) override;
  void Visit(Fields& fields) override { fields("_nationMaterial", _nationMaterial); }

 private:
  struct NationMaterialData {
    protomodel::cards::Nation nation{};
    Color color;
    void Visit(Fields& fields);
  };

  std::vector<NationMaterialData> _nationMaterial;
};

// Paints the nation's sign.
class HangarNationSprite final : public HangarNationLook {
 public:
  using Needs = Components<GroundMark>;

  void Init(protomodel::cards::Nation nation) override;
  void Visit(Fields& fields) override { fields("_nationSprite", _nationSprite); }

 private:
  struct NationSpriteData {
    protomodel::cards::Nation nation{};
    WorldSprite sprite{};
    void Visit(Fields& fields);
  };

  std::vector<NationSpriteData> _nationSprite;
};

// Shows its target from the opening of a unit's screen until the troops' screen opens or closes.
class HangarToggleObjects final : public Component {
 public:
  void Visit(Fields& fields) override { fields("_target", _target); }

 protected:
  void OnWake() override;

 private:
  void Hide() { _target->SetActive(false); }
  void OnUnitInfoOpened(const UnitInfoOpened&) { _target->SetActive(true); }
  void OnMetaCardsOpened(const MetaCardsOpened&) { Hide(); }
  void OnCardCollectionExited(const CardCollectionExited&) { Hide(); }

  Ref<GameObject> _target;
};

// A soldier in the background who fires burst after burst. His animation calls Shoot.
class ShootingActor final : public Component, public Implements<IAnimationListener> {
 public:
  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  enum class State : std::uint8_t { DelayedStart, Shooting, Recharge };

  void Shoot();

  float _startDelay = 0;  // seconds, as the next two
  float _shootTime = 0;
  float _reloadTime = 2;
  Ref<Animator> _animator;  // has the parameter "shoot"
  Ref<effects::VFX> _muzzle;
  bool _disableAutoShooting = false;

  State _currentState = State::DelayedStart;
  float _currentTime = 0;  // in that state
};

// Lets a model's animation take the cameras along: "JumpCut0" cuts to the first place that it offers, "ReturnCamera"
// glides back.
class HangarAnimationEvents final : public Component, public Implements<IAnimationListener> {
 public:
  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override { fields("_vfx", _vfx, ""); }

 private:
  void JumpCut(int cameraIndex);

  Ref<effects::VFX> _vfx;
};

}  // namespace game::hangar
