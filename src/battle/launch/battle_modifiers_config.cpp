#include "battle/launch/battle_modifiers_config.h"

#include <algorithm>

namespace game::launch {
namespace {

using simulation::GlobalBattleModifiers;

auto LoadFile() { return Assets::Load<BattleModifiersConfigFile>(BattleModifiersConfigFile::AddressedKey); }

}  // namespace

GlobalBattleModifiers BattleModifiersConfigFile::GetMode(std::string_view key) const {
  auto modifiers = _defaultMode;
  const auto mode = std::ranges::find(_battleModes, key, &BattleModifierCollections::Key);
  if (mode != _battleModes.end()) modifiers.Merge(mode->Modifiers);
  return modifiers;
}

ModeAndAssets BattleModifiersConfigFile::GetModeAndAssets(std::string_view key) const {
  ModeAndAssets mode{GetMode(key)};
  for (const auto& asset : _numericModifierAssets) mode.numericModifierAssets[asset.Key] = asset;
  for (const auto& asset : _flagModifierAssets) mode.flagModifierAssets[asset.Key] = asset;
  return mode;
}

Task<GlobalBattleModifiers> BattleModifiersConfig::GetMode(std::string gameMode) {
  const auto file = LoadFile();
  co_return (co_await file)->GetMode(gameMode);
}

Task<ModeAndAssets> BattleModifiersConfig::GetModeAndAssets(std::string gameMode) {
  const auto file = LoadFile();
  co_return (co_await file)->GetModeAndAssets(gameMode);
}

GlobalBattleModifiers BattleModifiersConfig::GetModeSync(const std::string& gameMode) {
  const auto file = LoadFile();
  file.Wait();
  return file.Result()->GetMode(gameMode);
}

void BattleModifierCollections::Visit(Fields& fields) {
  fields("_modifiers", Modifiers);
  fields("_key", Key);
}

void BattleModifiersConfigFile::Visit(Fields& fields) {
  fields("_defaultMode", _defaultMode);
  fields("_battleModes", _battleModes);
  fields("_numericModifierAssets", _numericModifierAssets);
  fields("_flagModifierAssets", _flagModifierAssets);
}

}  // namespace game::launch
