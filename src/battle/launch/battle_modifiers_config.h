// Modifiers, by which game modes change the rules of their battles, and how screens show them.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "battle/content/game_modes.h"
#include "platform/assets/asset_reference.h"
#include "platform/graphics/sprite.h"
#include "simulation/model/battle_modifiers.h"

namespace game::launch {

struct ModifierAsset {
  std::string Locale;  // the localisation term of its description
  AssetReference<Sprite> IconRef;
};

template <class T>
struct KeyedModifierAsset : ModifierAsset {
  T Key{};

  void Visit(Fields& fields) {
    fields("Locale", Locale);
    fields("IconRef", IconRef);
    fields("Key", Key);
  }
};
using NumericModifierAsset = KeyedModifierAsset<simulation::NumericModifierKey>;
using FlagModifierAsset = KeyedModifierAsset<simulation::FlagModifierKey>;

struct ModeAndAssets {
  simulation::GlobalBattleModifiers modifiers;
  std::map<simulation::NumericModifierKey, ModifierAsset> numericModifierAssets;
  std::map<simulation::FlagModifierKey, ModifierAsset> flagModifierAssets;
};

class BattleModifiersConfigFile : public battle::GameModes {
 public:
  ModeAndAssets GetModeAndAssets(std::string_view key) const;  // of two assets with one key the later counts
  void Visit(Fields& fields);

 private:
  std::vector<NumericModifierAsset> _numericModifierAssets;
  std::vector<FlagModifierAsset> _flagModifierAssets;
};

// Loads the file for each call. A key that it doesn't know gives the default modifiers.
class IBattleModifiersConfig : public virtual Object {
 public:
  virtual Task<simulation::GlobalBattleModifiers> GetMode(std::string gameMode) = 0;
  virtual Task<ModeAndAssets> GetModeAndAssets(std::string gameMode) = 0;
  virtual simulation::GlobalBattleModifiers GetModeSync(const std::string& gameMode) = 0;  // holds up the frame
};

class BattleModifiersConfig final : public Implements<IBattleModifiersConfig> {
 public:
  Task<simulation::GlobalBattleModifiers> GetMode(std::string gameMode) override;
  Task<ModeAndAssets> GetModeAndAssets(std::string gameMode) override;
  simulation::GlobalBattleModifiers GetModeSync(const std::string& gameMode) override;
};

}  // namespace game::launch
