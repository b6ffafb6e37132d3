// The choice among targets, which is the same for weapons and for repairers.
#pragma once

#include <algorithm>
#include <span>

#include "simulation/weapons/damager.h"

namespace game::simulation {

// Looks at one target after another. The highest priority comes first, and then the nearest one. Where that is out of
// range, the nearest of all is taken, if it is within. Distances are squared.
class TargetChoice {
 public:
  TargetChoice(std::span<const TargetPriorityData::PriorityData> priorities, FP range)
      : _priorities(priorities), _range(range * range) {
    for (const auto& row : priorities) _topPriority = std::max(_topPriority, row.Priority);
  }

  struct Candidate {
    EntityRef entity;
    FP distance = FP::kMax;
    std::int32_t priority = 0;  // below 0 where none is given: then only its distance speaks for it
  };
  Candidate Rate(EntityRef entity, TargetPriorityData::TargetType type, FP distance) const {
    const auto row = std::ranges::find(_priorities, type, &TargetPriorityData::PriorityData::TargetType);
    return {entity, distance, row == _priorities.end() ? -1 : row->Priority};
  }

  // Whether it would change anything.
  bool IsWanted(const Candidate& one) const { return IsLast(one) || IsBetter(one) || one.distance < _nearest.distance; }

  // Says whether the choice is made.
  bool Take(const Candidate& one) {
    const bool isLast = IsLast(one);
    if (one.distance < _nearest.distance) _nearest = one;
    if (isLast || IsBetter(one)) _best = one;
    return isLast;
  }

  EntityRef Result() const {  // empty when there was no target
    if (_best.distance <= _range) return _best.entity;
    return _nearest.distance <= _range || !_best.entity ? _nearest.entity : _best.entity;
  }

 private:
  // Of the highest priority one more is enough, once something is within range.
  bool IsLast(const Candidate& one) const { return one.priority == _topPriority && _best.distance <= _range; }
  bool IsBetter(const Candidate& one) const {
    return one.priority >= _best.priority &&
           (one.distance < _best.distance || (one.priority > _best.priority && one.distance <= _range));
  }

  const std::span<const TargetPriorityData::PriorityData> _priorities;
  const FP _range;
  std::int32_t _topPriority = 0;
  Candidate _best;
  Candidate _nearest;
};

}  // namespace game::simulation
