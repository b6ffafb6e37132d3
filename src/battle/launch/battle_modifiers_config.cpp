/*
 * Looks up a game mode's battle modifiers by key in a file that is requested from Assets on each
 * call; GetMode and GetModeAndAssets await that load, while GetModeSync blocks the calling thread
 * until it is done.
 */
#include "battle/launch/battle_modifiers_config.h"

namespace game::launch {
namespace {

using simulation::GlobalBattleModifiers;

auto LoadFile() { return Assets::Load<BattleModifiersConfigFile>(BattleModifiersConfigFile::AddressedKey); }

}  // namespace

ModeAndAssets BattleModifiersConfigFile::GetModeAndAssets(std::string_view key) const {
  ModeAndAssets mode{GetMode(key)};
  // If two assets share a key, the later one in the list replaces the earlier.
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
  // The result is read without co_await below, so the load has to be complete first.
  file.Wait();
  return file.Result()->GetMode(gameMode);
}

void BattleModifiersConfigFile::Visit(Fields& fields) {
  GameModes::Visit(fields);
  fields("_numericModifierAssets", _numericModifierAssets);
  fields("_flagModifierAssets", _flagModifierAssets);
}

}  // namespace game::launch
