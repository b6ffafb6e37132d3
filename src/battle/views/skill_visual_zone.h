// The marks on the ground where generals' skills act, in the colours of the skill's owner.
#pragma once

#include <string>
#include <vector>

#include "battle/contracts/owner_type.h"
#include "framework/pools/game_object_pool.h"
#include "platform/animation/animator.h"
#include "platform/core/event.h"
#include "simulation/skills/skill_input.h"

namespace game {
class GroundMark;
class ObjectRenderer;
class ParticleSystem;
class WorldLight;
}  // namespace game
namespace game::simulation {
struct SkillData;
}

namespace game::views {

// Stands beside a zone's animator, and tells when its state "Out" has ended.
class SkillVisualZoneAnimatorEventProcessor final : public Component, public IAnimationListener {
 public:
  Event<> onOut;

  void ProcessOutAnimation() const;
  void VisitAnimation(AnimationEvents& events) override;
};

class BaseSkillVisualZone : public PoolGameObject {
 public:
  const simulation::SkillInput& SkillZoneInput() const { return _skillZoneInput; }

  virtual void Show(const simulation::SkillInput& input, const simulation::SkillData& data,
                    battle::OwnerType ownerType);
  // Gives it back to the pool, after its closing animation if it has one.
  virtual void Hide();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

  virtual void SetSize(const simulation::SkillData& data);
  virtual Vector3 GetScaleFromSkillRadius(float radius) const { return {2 * radius, 2 * radius, 2 * radius}; }
  void SetRadius(float radius) { GetTransform()->SetLocalScale(GetScaleFromSkillRadius(radius)); }
  void SetRectRotation();
  void Release() { GameObjectPool::Release(this, true); }

 private:
  Ref<SkillVisualZoneAnimatorEventProcessor> _animatorEventProcessor;
  simulation::SkillInput _skillZoneInput;
};

struct SkillVisualSettings {
  Color Tint{0, 0, 0, 0};
  Color FadeColor{0, 0, 0, 0};
  Color PulsationColor{0, 0, 0, 0};
  void Visit(Fields& fields);
};

class AttackSkillVisualZone : public BaseSkillVisualZone {
 public:
  void Show(const simulation::SkillInput& input, const simulation::SkillData& data,
            battle::OwnerType ownerType) override;

  void Visit(Fields& fields) override;

 protected:
  SkillVisualSettings GetSkillVisualSettingsByOwnerType(battle::OwnerType ownerType) const;
  void Paint(battle::OwnerType ownerType);

 private:
  SkillVisualSettings _mySkillVisualSettings, _enemySkillVisualSettings, _allySkillVisualSettings;
  std::vector<Ref<ObjectRenderer>> _renderers;  // when empty, all below it
};

class MissileStrikeSkillVisualZone final : public AttackSkillVisualZone {};
class OneRocketAttackSkillVisualZone final : public AttackSkillVisualZone {};
class ScorchedEarthSkillVisualZone final : public AttackSkillVisualZone {};

class DefensiveShellingSkillVisualZone final : public AttackSkillVisualZone {
 public:
  void Hide() override { Release(); }
};

class BlackMarkSkillVisualZone final : public AttackSkillVisualZone {
 public:
  void Show(const simulation::SkillInput& input, const simulation::SkillData& data,
            battle::OwnerType ownerType) override;
  void Hide() override;

  void Visit(Fields& fields) override;

 protected:
  Vector3 GetScaleFromSkillRadius(float radius) const override { return {2 * radius, 1, 2 * radius}; }

 private:
  Ref<GameObject> _effect;
};

// A corridor that begins at the aimed place. It is resized rather than scaled, so that its border keeps its width.
class RectAttackSkillVisualZone : public AttackSkillVisualZone {
 public:
  void Visit(Fields& fields) override;

 protected:
  void SetSize(const simulation::SkillData& data) override;

 private:
  Ref<GroundMark> _mesh;
};

class VictoryHighwayRectSkillVisualZone final : public RectAttackSkillVisualZone {
 public:
  void Visit(Fields& fields) override;

 protected:
  void SetSize(const simulation::SkillData& data) override;

 private:
  float _effectScaleMultiplier = 0.1f;
  Ref<Transform> _effectTransform;
};

// A flare with signal smoke.
class IncreaseVisibilitySkillVisualZone final : public AttackSkillVisualZone {
 public:
  void Show(const simulation::SkillInput& input, const simulation::SkillData& data,
            battle::OwnerType ownerType) override;

  void Visit(Fields& fields) override;

 private:
  Ref<ParticleSystem> _signalParticle;
  Ref<ParticleSystem> _flareParticle;
  Ref<WorldLight> _light;
};

// Stands in the view of a void zone's entity, and takes the colours of that entity's owner.
class SpawnVoidZoneVisualZone final : public AttackSkillVisualZone {
 protected:
  void OnWake() override;

 private:
  void OnBound(lockstep::Session& game);
};

// Has one colour for the enemy and one for all others.
class DeadMenAttackVisualZone final : public BaseSkillVisualZone {
 public:
  void Show(const simulation::SkillInput& input, const simulation::SkillData& data,
            battle::OwnerType ownerType) override;

  void Visit(Fields& fields) override;

 private:
  std::string _shaderColorParam = "_Color";
  Color _myColor;
  Color _enemyColor;
};

}  // namespace game::views
