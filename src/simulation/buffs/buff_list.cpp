/*
 * Keeps an entity's buffs in two lists and turns their effects into one number for each type.
 * Additions run from AddBuff, which picks the list, through AddNewBuff, which packs the effects
 * into slots, to AddWithCheck, which guards the size of the list. Reading goes the other way:
 * GetEffectValue folds the matching effects of the lists by the rule that CombinationOf gives.
 * Nothing here ends a buff; whoever owns the tick has to count down and remove.
 */
#include "simulation/buffs/buff_list.h"

#include <algorithm>
#include <atomic>

#include "platform/core/errors.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {
namespace {

// No list of buffs may grow to so many bytes.
constexpr std::size_t kPageSize = 1 << 16;

// One report will do, whatever the battle and however often it happens.
std::atomic<bool> s_capacityLogsSent = false;

// Walks over one list's effects of a type that count now.
class Values {
 public:
  // List and time are fetched once, so all folds of one object look at the same moment.
  Values(const Frame& frame, ListRef<Buff> buffs, EffectType type, std::optional<bool> isSkill)
      : _buffs(frame.Resolve(buffs)), _now(frame.GameTime()), _type(type), _isSkill(isSkill) {}

  // An empty list gives 1, which changes nothing when multiplied. Effects of 1.2 and 0.5 give 0.6.
  FP Product() const {
    return Fold(1, [](FP product, FP value) { return product * value; });
  }
  FP Sum() const {
    return Fold(0, [](FP sum, FP value) { return sum + value; });
  }
  // The fold starts at -1, so that is the answer when no effect counts.
  FP Greatest() const { return Fold(-1, Max); }
  // The starting value doubles as the sign that nothing was found, so an effect must stay below it
  // to be seen.
  std::optional<FP> Smallest() const {
    const auto smallest = Fold(FP::kUsableMax, Min);
    return smallest < FP::kUsableMax ? std::optional(smallest) : std::nullopt;
  }

 private:
  template <class Function>
  FP Fold(FP result, Function function) const {
    for (const auto& buff : _buffs)
      for (const auto& effect : buff.effects) {
        // Slots are filled from the first on, so the first empty one ends this buff; the outer
        // loop goes on with the next.
        if (effect.type == EffectType::None) break;
        if (effect.type == _type && Counts(buff)) result = function(result, effect.value);
      }
    return result;
  }
  // The time left isn't asked: a buff that has run out counts until it is removed from the list.
  bool Counts(const Buff& buff) const { return buff.timeStart <= _now && (!_isSkill || *_isSkill == buff.IsSkill); }

  const List<const Buff> _buffs;
  const FP _now;
  const EffectType _type;
  const std::optional<bool> _isSkill;
};

std::string Dump(const List<Buff>& buffs) {
  std::string text;
  for (const auto& buff : buffs) {
    std::string effects;
    for (const auto& effect : buff.effects)
      if (effect.type != EffectType::None)
        effects += Format("{0}t={1} m={2}", effects.empty() ? "" : ",", effect.type, effect.value);
    text += Format("IsSkill:{0}, IsGeneralSkill{1} Effects:{2}", bool(buff.IsSkill), bool(buff.IsGeneralSkill),
                   effects + ", ");
  }
  return text;
}

// An invalid entity, or one without a list of buffs, simply has no effect.
bool HasEffect(const Frame& frame, EntityRef entity, EffectType type) {
  const auto* const buffs = frame.IsValid(entity) ? frame.Get<BuffList>(entity) : nullptr;
  return buffs &&
         (IsEffectApplied(frame, buffs->timedBuffs, type) || IsEffectApplied(frame, buffs->conditionalBuffs, type));
}

}  // namespace

// The pointer leads into this buff's own slots, so use it before the buff is moved or removed.
const Effect* Buff::Find(EffectType type) const {
  const auto found = std::ranges::find(effects, type, &Effect::type);
  return found == effects.end() ? nullptr : &*found;
}

// Neutral results depend on the rule: 1 for products, 0 for sums, -1 for the greatest and
// smallest. A type without a rule throws.
FP BuffList::GetEffectValue(const Frame& frame, EffectType type, std::optional<bool> isSkill) const {
  const Values timed(frame, timedBuffs, type, isSkill);
  const Values conditional(frame, conditionalBuffs, type, isSkill);
  switch (CombinationOf(type)) {
    case Combination::Refused: break;
    // Zero whether or not such a buff is there; IsEffectApplied tells that.
    case Combination::Presence: return 0;
    // Both lists multiply together: 1.5 from timed buffs and 1.2 from conditional ones give 1.8.
    case Combination::Product: return timed.Product() * conditional.Product();
    case Combination::Sum: return timed.Sum() + conditional.Sum();
    case Combination::Greatest: return timed.Greatest();
    case Combination::Smallest: return timed.Smallest().value_or(-1);
    case Combination::SmallestOfEither: {
      // A timed effect goes first, and the conditional ones are asked only if no timed one counts:
      // 5 timed and 3 conditional give 5.
      const auto smallest = timed.Smallest();
      return smallest ? *smallest : conditional.Smallest().value_or(-1);
    }
  }
  throw ArgumentOutOfRangeException("type");
}

// The fallback is only for entities without a list. With a list but no such effect, the neutral
// value of the type's rule comes back instead.
FP GetEffectValue(const Frame& frame, EntityRef entity, EffectType type, FP otherwise) {
  const auto* const buffs = frame.Get<BuffList>(entity);
  return buffs ? buffs->GetEffectValue(frame, type) : otherwise;
}

bool IsEffectApplied(const Frame& frame, ListRef<Buff> buffs, EffectType type) {
  return std::ranges::any_of(frame.Resolve(buffs), [&](const Buff& buff) { return buff.Find(type) != nullptr; });
}

bool IsTargetInvisible(const Frame& frame, EntityRef entity) {
  return HasEffect(frame, entity, EffectType::Invisibility);
}

bool IsTargetDetectingInvisibility(const Frame& frame, EntityRef entity) {
  return HasEffect(frame, entity, EffectType::InvisibilityDetection);
}

bool AddWithCheck(Frame& frame, ListRef<Buff> buffs, const Buff& buff) {
  const auto list = frame.Resolve(buffs);
  const auto count = list.Count();
  const auto capacity = list.Capacity();
  const auto newSize = static_cast<std::size_t>(capacity) * 2 * sizeof(Buff);
  // Adding is free while more than one slot stays open; after that it depends on the size of a
  // doubled list. If a Buff took 200 bytes, a capacity of 128 could double (51200 bytes), but one
  // of 256 could not (102400), and its list would stop at 255 buffs.
  if (count < capacity - 1 || newSize < kPageSize) {
    list.Add(buff);
    return true;
  }
  if (!s_capacityLogsSent.exchange(true))
    frame.Log(Severity::Error,
              Format("<color=#ff0000>Error on adding buff to buffList. Count {0} Capacity {1} NewCapacity {2} "
                     "StrSize {3} PageSize {4} NewSize {5}</color>. {6}",
                     count, capacity, capacity * 2, sizeof(Buff), kPageSize, newSize, Dump(list)));
  return false;
}

bool AddNewBuff(Frame& frame, ListRef<Buff> buffs, std::span<const Effect> effects, Buff buff) {
  std::size_t count = 0;
  // Counts all effects that aren't empty, but copies only as many as there are slots. Gaps close
  // up on the way, which reading relies on.
  for (const auto& effect : effects)
    if (effect.type != EffectType::None && count++ < buff.effects.size()) buff.effects[count - 1] = effect;
  if (count == 0) {
    frame.Log(Severity::Error, "Attempt to add buff with all empty effects.");
    return false;
  }
  // With seven effects and five slots, the first five are kept and the buff is still added.
  if (count > buff.effects.size())
    frame.Log(Severity::Error, Format("Not all effects were copied. Count {0} Index {1}", count, buff.effects.size()));
  return AddWithCheck(frame, buffs, buff);
}

bool AddBuff(Frame& frame, const BuffList& receiver, std::span<const Effect> effects, FP duration, FP activationTime,
             bool isGeneralSkill) {
  // Long enough to heal once, however the ticks fall.
  if (std::ranges::find(effects, EffectType::InstantHeal, &Effect::type) != effects.end())
    duration = frame.DeltaTime() * 2 - 0.01_fp;
  // Decided after the change above, so an instant heal is timed even if its data gives no
  // duration. With ticks of 0.05 it gets 0.09 seconds: 0.04 are left after one countdown, none
  // after two.
  const bool isTimed = duration > 0;
  if (!frame.Resolve(isTimed ? receiver.timedBuffs : receiver.conditionalBuffs)) {
    frame.Log(Severity::Error, isTimed ? "Can't resolve timed buffs list." : "Can't resolve conditional buffs list.");
    return false;
  }
  if (isTimed)
    return AddNewBuff(frame, receiver.timedBuffs, effects,
                      {.timeLeft = duration, .timeStart = activationTime, .IsGeneralSkill = isGeneralSkill});
  // Start time and the general's mark play no part here. The answer is no even when the buff went
  // in, so that callers don't wait for an end that a countdown would bring.
  AddNewBuff(frame, receiver.conditionalBuffs, effects);
  return false;
}

void Buff::Visit(Fields& fields) {
  fields("effects", effects);
  fields("timeLeft", timeLeft);
  fields("timeStart", timeStart);
  fields("IsSkill", IsSkill);
  fields("IsGeneralSkill", IsGeneralSkill);
}

void BuffList::Visit(Fields& fields) {
  fields("conditionalBuffs", conditionalBuffs);
  fields("timedBuffs", timedBuffs);
}

void BuffImmunityList::Visit(Fields& fields) { fields("secondsByBuffReferenceValue", secondsByBuffReferenceValue); }

void BuffList::Prepare(Frame& frame) {
  frame.Allocate(conditionalBuffs);
  frame.Allocate(timedBuffs);
}

void BuffImmunityList::Prepare(Frame& frame) { frame.Allocate(secondsByBuffReferenceValue); }

}  // namespace game::simulation
