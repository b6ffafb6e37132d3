/*
 * Finds the test that belongs to a need's type in one table and runs it, for a single need or for
 * a list joined by "all" or "any". The public overloads differ in what they accept and in whether
 * they prefer the progress test, and they end in the same internal check. The table is filled from
 * the three families on first use, and Register writes to it afterwards, so a need type from
 * elsewhere has to be registered before it is checked.
 */
#include "meta/needs/need_checker.h"

#include <algorithm>
#include <unordered_map>

#include "meta/needs/checkable_needs.h"
#include "platform/core/fields.h"
#include "platform/logging/console.h"

namespace game {
namespace {

using simulation::Need;

// The local static is built on the first call, so the families' tables are not read during static
// initialization. It is returned by non-const reference because Register changes it.
std::unordered_map<simulation::NeedType, CheckableNeed>& Implementations() {
  static auto implementations = [] {
    std::unordered_map<simulation::NeedType, CheckableNeed> all;
    for (const auto family : {BattleEventNeeds(), BattleStateNeeds(), ProfileNeeds()})
      for (const auto& checkable : family) all.emplace(checkable.needType, checkable);
    return all;
  }();
  return implementations;
}

bool CheckNeedInternal(const Need& need, const NeedParam* param, bool checkProgression) {
  const auto found = Implementations().find(need.needType);
  if (found == Implementations().end()) {
    Console::Error("Failed to find need checker of type: {0}", ToString(need.needType));
    return false;
  }
  const auto& checkable = found->second;
  // Stops here so that a test of an instant need can rely on its parameter not being null.
  if (checkable.IsInstantNeed && !param) return false;
  return (checkProgression && checkable.CheckProgress ? checkable.CheckProgress : checkable.Check)(need, param);
}

const Need& NeedOf(const Need& need) { return need; }
const Need& NeedOf(const Ref<NeedAsset>& asset) { return asset->Settings; }

// Gives null both without a collection and when the collection has no event of this type. The test
// then judges the current state, or fails at once if the need is instant.
const NeedParam* ParamOf(const Need& need, const NeedParamsCollection* params) {
  if (!params) return nullptr;
  const auto found = params->find(need.needType);
  return found == params->end() ? nullptr : &found->second;
}

template <class T>
bool CheckNeedsInternal(std::span<const T> needs, const NeedParamsCollection* params, bool all, bool checkProgression) {
  const auto holds = [&](const T& entry) {
    return CheckNeedInternal(NeedOf(entry), ParamOf(NeedOf(entry), params), checkProgression);
  };
  // The empty list is handled first because any_of gives false for an empty range. Both algorithms
  // stop at the need that decides the result, so later needs may not be tested, nor unknown types
  // among them logged.
  return needs.empty() || (all ? std::ranges::all_of(needs, holds) : std::ranges::any_of(needs, holds));
}

}  // namespace

void NeedAsset::Visit(Fields& fields) { fields("Settings", Settings); }

bool EngineNeedChecker::CheckNeed(std::span<const Need> needs, const NeedParamsCollection* needParams, bool all) {
  return CheckNeedsInternal(needs, needParams, all, false);
}

bool EngineNeedChecker::CheckNeed(std::span<const Ref<NeedAsset>> needs, const NeedParamsCollection* needParams,
                                  bool all) {
  return CheckNeedsInternal(needs, needParams, all, false);
}

bool EngineNeedChecker::CheckNeed(const Need& need, const NeedParam* needParam) {
  return CheckNeedInternal(need, needParam, false);
}

bool EngineNeedChecker::CheckNeedProgression(std::span<const Need> needs, const NeedParamsCollection* needParams,
                                             bool all) {
  return CheckNeedsInternal(needs, needParams, all, true);
}

bool EngineNeedChecker::CheckNeedProgression(std::span<const Ref<NeedAsset>> needs,
                                             const NeedParamsCollection* needParams, bool all) {
  return CheckNeedsInternal(needs, needParams, all, true);
}

bool EngineNeedChecker::CheckNeedProgression(const Need& need, const NeedParam* needParam) {
  return CheckNeedInternal(need, needParam, true);
}

// Unlike the first filling, this replaces an entry that is already there, so the latest
// registration of a type wins, even over a test from the families.
void EngineNeedChecker::Register(std::initializer_list<CheckableNeed> checkableNeeds) {
  for (const auto& checkable : checkableNeeds) Implementations().insert_or_assign(checkable.needType, checkable);
}

}  // namespace game
