// The row of icons for what helps and harms a squad.
#pragma once

#include <vector>

#include "battle/views/entity_events.h"
#include "framework/pools/local_pool.h"
#include "simulation/buffs/buff_list.h"
#include "ui/tooltips/tooltip_models.h"

namespace game {
class Animator;
class Image;
class Label;
}  // namespace game

namespace game::views {
class SquadView;
}

namespace game::plates {

// Its animator blinks in the state "Ending".
class UIBuffEffectIconSlot final : public Component {
 public:
  void Init(Ref<Sprite> icon, const Color& iconColor);
  void SetEnding(bool isEnding);

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;

 private:
  Ref<Image> _icon;
  Ref<Image> _coloringElement;
  Ref<Animator> _animation;

  bool _isEnding = false;
};

class UIBuffEffectIconSlotPool : public BaseLocalPool<UIBuffEffectIconSlot> {};
class ShieldsUIBuffEffectIconSlotPool final : public UIBuffEffectIconSlotPool {};
class TroopsUIBuffEffectIconSlotPool final : public UIBuffEffectIconSlotPool {};

// "+25.0%" for a multiplier of 1.25, or for an absolute bonus of 0.25.
std::string FormatEffectValue(const simulation::Effect& effect);

// Looks at the squad once a second. An effect counts once, however many units have it.
class UISquadEffectStatusUpdater final : public Component {
 public:
  std::vector<EffectModel> EffectModels;  // for the tooltip; also of squads whose icons aren't shown

  void Initialize(Ref<views::SquadView> squadView, Ref<UIBuffEffectIconSlotPool> pool);
  void Deinitialize();

  TimeSpan GetRemainingEffectTime(simulation::EffectType type) const;
  bool IsConditionalEffectApplied(simulation::EffectType type) const;

  void Visit(Fields& fields) override;

 protected:
  void OnDestroy() override { Deinitialize(); }

 private:
  struct Sighting {
    simulation::Effect effect;
    bool isPositive;
    lockstep::FP timeLeft;  // 0 for a buff without an end
    lockstep::EntityRef unit;
    lockstep::FP time;

    bool IsSameEffect(const Sighting& other) const {
      return effect.type == other.effect.type && isPositive == other.isPositive;
    }
  };
  struct BusySlot {
    Ref<UIBuffEffectIconSlot> icon;
    Sighting last;
  };

  void Update(lockstep::Session& game);
  bool Counts(const simulation::Buff& buff) const;
  std::vector<Sighting> FindEffects(const lockstep::Frame& frame) const;
  void AddEffects(const lockstep::Frame& frame, lockstep::EntityRef unit, std::vector<Sighting>& found) const;
  EffectModel ModelOf(const Sighting& sighting);
  void ReleaseSpentSlots(const lockstep::Frame& frame, const std::vector<Sighting>& found);
  void ShowIcon(const lockstep::Frame& frame, const Sighting& sighting);
  // The one that lasts longest.
  const simulation::Buff* FindLeadersBuff(lockstep::ListRef<simulation::Buff> simulation::BuffList::* list,
                                          simulation::EffectType type) const;

  int _maxEffectIcons = 8;
  Ref<Transform> _container;
  bool _showOnlySkillBuffs = false;  // of the leader, in place of the other buffs of all units
  Ref<GameObject> _counter;
  Ref<Label> _counterText;
  bool _useEffectIcons = false;  // in place of the arrows up and down

  Ref<views::SquadView> _squadView;
  Ref<UIBuffEffectIconSlotPool> _slotPool;
  std::vector<BusySlot> _busySlots;
  double _nextUpdateTime = 0;
  views::EntityEvents _events{this};
};

}  // namespace game::plates
