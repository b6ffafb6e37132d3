/*
 * Finds the battle modifiers of a mode by its key and lays them over the default ones.
 */
#include "battle/content/game_modes.h"

#include <algorithm>

#include "platform/core/fields.h"

namespace game::battle {

simulation::GlobalBattleModifiers GameModes::GetMode(std::string_view key) const {
  // Merging into a copy keeps _defaultMode unchanged for later calls. An unknown key gives the
  // defaults alone.
  auto modifiers = _defaultMode;
  if (const auto* const mode = FindMode(key)) modifiers.Merge(mode->Modifiers);
  return modifiers;
}

const BattleModifierCollections* GameModes::FindMode(std::string_view key) const {
  // The first entry with the key wins.
  const auto mode = std::ranges::find(_battleModes, key, &BattleModifierCollections::Key);
  return mode == _battleModes.end() ? nullptr : &*mode;
}

void BattleModifierCollections::Visit(Fields& fields) {
  fields("_modifiers", Modifiers);
  fields("_key", Key);
}

void GameModes::Visit(Fields& fields) {
  fields("_defaultMode", _defaultMode);
  fields("_battleModes", _battleModes);
}

}  // namespace game::battle
