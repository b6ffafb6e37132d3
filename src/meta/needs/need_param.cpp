/*
 * Converts the simulation's need parameters to the client's, and merges successive events of one
 * type into a single stored parameter.
 */
#include "meta/needs/need_param.h"

#include <algorithm>
#include <array>

namespace game {
namespace {

// For these types the first value is an amount that adds up over events.
constexpr auto kSummedTypes = [] {
  using enum simulation::NeedType;
  return std::to_array<simulation::NeedType>({SquadCreated, SquadDestroyed, BuildingBuilt, BuildingDestroyed, SpendAmmo,
                                              SpendSupply, ChangeSpecialization, CaptureResourcePack, CoverDestroyed,
                                              TookVictoryPoints, MakeDamage, FirstBloodAchieved, SkillActivated});
}();

// Summing touches only the first value: the other fields stay those of the first event. Amounts of
// 5 and 7 leave 12.
void Merge(simulation::NeedType needType, NeedParam& stored, const NeedParam& added) {
  if (needType == simulation::NeedType::ButtonClicked) {
    // The first click was stored whole by Add, so the set starts with the second one. Clicks on 5
    // and then 7 leave a value of 5 and a set of {7}, and a test has to look at both.
    if (!stored.valueHashSet) stored.valueHashSet.emplace();
    stored.valueHashSet->insert(added.value);
  } else if (std::ranges::count(kSummedTypes, needType) > 0) {
    stored.value += added.value;
  } else {
    stored = added;
  }
}

}  // namespace

std::optional<NeedParam> NeedParam::Convert(const simulation::SimNeedParam& param) {
  if (param.IsEmpty()) return std::nullopt;
  // Filled by position, so this order has to follow the fields of NeedParam; the view fields and
  // the set stay empty.
  return NeedParam{param.value,  param.value2,    param.value3,   param.value4,
                   param.value5, param.entityRef, param.playerRef};
}

void NeedEventsStorage::Add(simulation::NeedType needType, const NeedParam* needParam) {
  if (!needParam) return;
  const auto [stored, isFirst] = _collection.try_emplace(needType, *needParam);
  if (!isFirst) Merge(needType, stored->second, *needParam);
}

}  // namespace game
