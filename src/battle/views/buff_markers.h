// The small signs beside a squad that say which buffs act on it, and helpers of effects.
#pragma once

#include <vector>

#include "battle/effects/effect_view.h"
#include "battle/views/battle_entity_view.h"
#include "platform/animation/animator.h"

namespace game::views {

class GameplayObjectView;

class DefenceView final : public effects::EffectView {
 public:
  void Init(EntityRef squad) override { _squadEntity = squad; }
  void Toggle(bool value) override { _isActive = value; }
  bool IsShowing() const override { return _isActive; }

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  Ref<Animator> _animator;
  bool _isActive = false;
  bool _currentValue = false;  // what the animator shows
};

// Shows only on a damaged squad, and only on one of its own kind.
class MendingView : public effects::EffectView {
 public:
  void Init(EntityRef squad) final;
  void Toggle(bool value) final;
  bool IsShowing() const final { return _isActive; }

  void Visit(Fields& fields) override;

 protected:
  explicit MendingView(bool isForHumans) : _isForHumans(isForHumans) {}

  void OnEnable() override { UpdateStatus(); }
  void OnFrame() override;

 private:
  void UpdateStatus();

  const bool _isForHumans;
  Ref<Animator> _animator;
  bool _suitsSquad = false;
  bool _isActive = false;
  bool _currentValue = false;
};

class HealView final : public MendingView {
 public:
  HealView() : MendingView(true) {}
};

class RepairView final : public MendingView {
 public:
  RepairView() : MendingView(false) {}
};

// Switches its markers by the buffs of the squad's first unit that has any.
class UIBuffView final : public Component {
 public:
  void Init(EntityRef squad);
  void UpdateWith(const GameplayObjectView& view) const;

  void Visit(Fields& fields) override;

 private:
  std::vector<effects::EffectItem> _effects;
  bool _isInit = false;
};

// Plays its state "End" when its entity has gone, and removes itself after that.
class PropagandaSkillView final : public BattleEntityView, public IAnimationListener {
 public:
  PropagandaSkillView() : BattleEntityView(Disposal::Manual) {}

  void DestroyManually() { Destroy(GetGameObject()); }

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefDestroyed(Session& /*game*/) override { _animator->SetTrigger("End"); }

 private:
  Ref<Animator> _animator;
};

// For an animator that stands below the object that is to go.
class PropagandaBoxView final : public Component, public IAnimationListener {
 public:
  void DestroyParent() { Destroy(_parent); }

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _parent;
};

// For trying effects out: each mouse button sets one off where the pointer meets the scene.
class RTSClickSpawn final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override { _presses.End(); }

 private:
  void Spawn(std::size_t button) const;

  std::vector<Ref<GameObject>> _clickEffects;  // by button, without the fourth, which has none
  Subscription _presses;
};

}  // namespace game::views
