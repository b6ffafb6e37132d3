/*
 * Answers what an effect means from one table with a row for each type: how several values
 * combine, which values help, whether it heals and whether it is absolute. CombinationOf and the
 * methods of Effect all reach their row through TraitsOf, which uses the type's number as the
 * index. The order of rows is therefore part of the logic, and the compiler checks it. Whom an
 * effect may reach is decided apart from the table, by its target type.
 */
#include "simulation/buffs/effect.h"

#include <iterator>

#include "platform/core/errors.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {
namespace {

constexpr bool Never(FP) { return false; }
constexpr bool Always(FP) { return true; }
// A value of -1 is what a lookup gives when no such effect counts, so 0 is positive here.
constexpr bool AboveMinusOne(FP value) { return value > -1; }
constexpr bool AboveZero(FP value) { return value > 0; }
// For factors that help by growing: 1 changes nothing and so isn't positive.
constexpr bool AboveOne(FP value) { return value > 1; }
// For factors that help by shrinking: incoming damage of 0.8 is positive, 1 and 1.2 are not. Zero
// counts, negative numbers don't.
constexpr bool BelowOne(FP value) { return 0 <= value && value < 1; }

struct Traits {
  EffectType type;
  // Refused makes GetEffectValue throw for this type.
  Combination combination;
  bool (*isPositive)(FP value);  // null: asking is an error
  // Healing effects widen their zone, take the repair modifiers, and are held back from the zone's
  // own entity unless its data allows it.
  bool isHeal = false;
  bool isAbsolute = false;
};

// A new type needs its row at the position of its number. The two questions are independent:
// ThermiteMixture has no combined value but can be asked whether it is positive, while
// InsideCarrier refuses both.
constexpr Traits kTraits[] = {
    {EffectType::None, Combination::Refused, nullptr},
    {EffectType::MaxSpeed, Combination::Product, AboveOne},
    {EffectType::IncomingDamage, Combination::Product, BelowOne},
    {EffectType::RotationMaxSpeed, Combination::Product, AboveOne},
    {EffectType::RelativeHealPerSec, Combination::Sum, AboveZero, true, true},
    {EffectType::RelativeRepairPerSec, Combination::Sum, AboveZero, true, true},
    {EffectType::Spread, Combination::Product, BelowOne},
    {EffectType::ViewRange, Combination::Product, AboveOne},
    {EffectType::FireRange, Combination::Product, AboveOne},
    {EffectType::HpIncrease, Combination::Sum, AboveZero, false, true},
    {EffectType::DamageIncrease, Combination::Sum, AboveZero, false, true},
    {EffectType::Immortality, Combination::Greatest, AboveZero},
    {EffectType::IncreasedSupplyIncome, Combination::Product, AboveOne},
    {EffectType::ReducedRecruitCooldown, Combination::Smallest, AboveMinusOne},
    {EffectType::Invisibility, Combination::Presence, Never},
    {EffectType::DecreaseGreaterViewRange, Combination::SmallestOfEither, Never},
    {EffectType::InvisibilityDetection, Combination::Presence, Never},
    {EffectType::FireRate, Combination::Sum, AboveZero, false, true},
    {EffectType::FireReloadTime, Combination::SmallestOfEither, AboveZero, false, true},
    {EffectType::InsideCarrier, Combination::Refused, nullptr},
    {EffectType::InstantHeal, Combination::Sum, AboveZero, true, true},
    {EffectType::Lockdown, Combination::Presence, Never},
    {EffectType::AOERadiusIncrease, Combination::Product, AboveOne},
    {EffectType::ArmorIncrease, Combination::Product, AboveOne},
    {EffectType::PenetrationIncrease, Combination::Product, AboveOne},
    {EffectType::Uncapturable, Combination::Presence, Never},
    {EffectType::ResetToNeutralCapturePoint, Combination::Presence, Never},
    {EffectType::ImmediatelyDestroyInfrastructure, Combination::Presence, Never},
    {EffectType::LockHealAndRepair, Combination::Presence, Never},
    {EffectType::BlackMark, Combination::Presence, Never},
    {EffectType::ThermiteMixture, Combination::Refused, Never},
    {EffectType::VictoryHighway, Combination::Presence, Always},
    {EffectType::SwitchDeployment, Combination::Presence, Always},
};

// Compares each row's type with its position, so a swapped row or a gap in the middle stops the
// build. It looks at rows only: a type numbered after the last row passes and is treated as None.
consteval bool IsInOrder() {
  for (std::size_t i = 0; i < std::size(kTraits); ++i)
    if (static_cast<std::size_t>(kTraits[i].type) != i) return false;
  return true;
}
static_assert(IsInOrder());

// Data can hold any number: beyond the last type they are treated as None.
const Traits& TraitsOf(EffectType type) {
  // A negative number becomes a huge index here, so the one comparison below catches it as well.
  const auto index = static_cast<std::size_t>(type);
  return kTraits[index < std::size(kTraits) ? index : 0];
}

}  // namespace

Combination CombinationOf(EffectType type) { return TraitsOf(type).combination; }

// Both players must be set, even for effects meant for all. The caller works out the team; Player
// needs the very same player, so an ally doesn't do.
bool Effect::IsSuitableTarget(PlayerRef owner, PlayerRef target, bool isSameTeam) const {
  if (!owner || !target) return false;
  switch (targetType) {
    case TargetType::All: return true;
    case TargetType::Enemy: return !isSameTeam;
    case TargetType::Team: return isSameTeam;
    case TargetType::Player: return owner == target;
  }
  // Reached when the data holds a number that is no target type.
  return false;
}

bool Effect::IsHealEffect() const { return TraitsOf(type).isHeal; }

bool Effect::IsAbsolute() const { return TraitsOf(type).isAbsolute; }

bool Effect::IsEffectPositive() const {
  const auto isPositive = TraitsOf(type).isPositive;
  // Thrown for None and InsideCarrier, and for unknown numbers, since these share the row of None.
  if (!isPositive) throw ArgumentOutOfRangeException("type");
  return isPositive(value);
}

std::string Effect::ToString() const {
  return Format("type={0} target={1} value={2} time={3}", type, targetType, value, timeInOutInSec);
}

void Effect::Visit(Fields& fields) {
  fields("targetType", targetType);
  fields("timeInOutInSec", timeInOutInSec);
  fields("type", type);
  fields("value", value);
}

}  // namespace game::simulation
