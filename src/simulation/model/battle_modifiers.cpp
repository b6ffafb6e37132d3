/*
 * Looks up, applies and merges the modifiers of a battle. Both lists are searched by key through
 * the same Find, which Merge also uses to keep one entry a key. Numeric modifiers change a value,
 * flags answer yes or no, and an absent key leaves the rule as it was.
 */
#include "simulation/model/battle_modifiers.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/core/format.h"

namespace game::simulation {
namespace {

// The return type follows data(), so a const list gives a pointer to const and MergeInto gets one
// it can write through. The pointer holds only until the list grows.
template <class Modifiers, class Key>
auto Find(Modifiers& modifiers, Key key) -> decltype(modifiers.data()) {
  const auto found =
      std::find_if(modifiers.begin(), modifiers.end(), [&](const auto& modifier) { return modifier.Key == key; });
  return found == modifiers.end() ? nullptr : &*found;
}

template <class Modifiers>
void MergeInto(Modifiers& modifiers, const Modifiers& incoming) {
  // An entry is replaced whole, not combined: addend 1 and multiplier 2 met by addend 0 and
  // multiplier 3 become 0 and 3. If a key comes twice, the later one wins, because the search also
  // covers entries just added.
  for (const auto& modifier : incoming) {
    if (auto* const present = Find(modifiers, modifier.Key))
      *present = modifier;
    else
      modifiers.push_back(modifier);
  }
}

}  // namespace

std::string NumericModifier::ToString() const {
  return Format("{0} - Addend: {1} Multiplier: {2}", Key, Addend, Multiplier);
}

std::string FlagModifier::ToString() const { return Format("{0} - Enabled: {1}", Key, Enabled); }

const NumericModifier* GlobalBattleModifiers::TryFind(NumericModifierKey key) const {
  return Find(NumericModifiers, key);
}

FP GlobalBattleModifiers::ApplyModifier(NumericModifierKey key, FP value) const {
  const auto* const modifier = TryFind(key);
  // The addend comes before the multiplier: 10 with addend 2 and multiplier 3 gives 36, not 32.
  return modifier ? modifier->ApplyModifier(value) : value;
}

bool GlobalBattleModifiers::IsFlagEnabled(FlagModifierKey key) const {
  const auto* const modifier = Find(FlagModifiers, key);
  // A missing flag and a disabled one read the same here, but in Merge a disabled one switches off
  // an enabled one.
  return modifier && modifier->Enabled;
}

void GlobalBattleModifiers::Merge(const GlobalBattleModifiers& mode) {
  MergeInto(NumericModifiers, mode.NumericModifiers);
  MergeInto(FlagModifiers, mode.FlagModifiers);
}

std::string GlobalBattleModifiers::Print() const {
  std::string text = "Global modifiers\nNumericModifiers:\n";
  for (const auto& modifier : NumericModifiers) text += modifier.ToString() + "\n";
  text += "FlagModifiers:\n";
  for (const auto& modifier : FlagModifiers) text += modifier.ToString() + "\n";
  return text;
}

// A visitor sees only the fields named here, so a new member has to be added as well.
void NumericModifier::Visit(Fields& fields) {
  fields("Key", Key);
  fields("Addend", Addend);
  fields("Multiplier", Multiplier);
}

void FlagModifier::Visit(Fields& fields) {
  fields("Key", Key);
  fields("Enabled", Enabled);
}

void GlobalBattleModifiers::Visit(Fields& fields) {
  fields("NumericModifiers", NumericModifiers);
  fields("FlagModifiers", FlagModifiers);
}

}  // namespace game::simulation
